/*
 * Decides what becomes of a region by thresholds on its size, shape, contrast and zone. The path
 * runs through fateOf: protected zones drop out first, a painted mark is recognised before the
 * blemish tests could reject it, and the beard, nevus and freckle tests see what is left. The
 * order matters, as the first test with an answer ends the chain. No state is kept between calls.
 */
#include "engines/face_beauty/despot/spot_filters.h"

#include "engines/face_beauty/despot/face_zones.h"

namespace kelo {
namespace {

// Larger and darker than a blemish gets.
bool isLargeNevus(const SpotRegion& region, const DespotParam& param) {
  // Being darker makes up for a smaller size: with a size of 100 and a darkness of 20, an area of
  // 90 needs a mean above 30, an area of 101 one above 20.
  const auto area = static_cast<float>(region.area), size = static_cast<float>(param.nevusMinSize);
  const auto darkness = static_cast<float>(param.nevusMeanDifTh);
  return (area > size && region.mean() > darkness) || (area > 0.8f * size && region.mean() > 1.5f * darkness);
}

// The wider a spot, the more it has to stand out.
bool hasContrast(const SpotRegion& region, int threshold) {
  // An area of 180 asks for 1.27 times the threshold, one of 400 for twice as much.
  const float factor = region.area <= 100 ? 1 : 1 + static_cast<float>(region.area - 100) / 300;
  return region.mean() >= factor * static_cast<float>(threshold);
}

bool hasShape(const SpotRegion& region, int spotClass, const DespotParam& param) {
  if (region.area > param.spotMaxSize[spotClass] || region.area < param.spotMinSize[spotClass]) return false;
  if (region.roundness() < param.spotWHRatio[spotClass]) return false;
  // Sides are distances between the outermost pixels, one less than their number, so a full 3 by 3
  // region gives 9 / 4. A side of 0 would divide by zero; isBlemish answers for such regions
  // before it gets here.
  const auto box = static_cast<float>(region.width() * region.height());
  return static_cast<float>(region.area) / box >= param.spotAreaRatio[spotClass];
}

}  // namespace

bool isTilak(const SpotRegion& region) {
  const int width = region.width(), height = region.height();
  const float roundness = region.roundness(), mean = region.mean();
  // Size makes up for contrast: from 16 on the mean isn't asked for at all.
  return region.zone == kBetweenBrows && ((height >= 10 && width >= 9 && roundness >= 0.56f && mean >= 7) ||
                                          (height >= 6 && width >= 6 && roundness > 0.63f && mean > 15) ||
                                          (height >= 16 && width >= 16 && roundness > 0.7f));
}

bool isBlemish(const SpotRegion& region, int spotClass, const DespotParam& param, bool glasses) {
  if (region.isHair) return false;
  // Comes before the contrast test, so a single row passes however faint it is.
  if (region.shorter() == 0) return true;  // a speck has no shape to judge
  if (isLargeNevus(region, param)) return false;
  if (spotClass == 0 && maybeBeard(region.zone) && region.mean() > 15) return false;
  if (glasses && region.zone == kNoseSide && region.mean() > 10 && region.area >= 21) return false;
  if (maybeDimple(region.zone) && region.area > param.dimpleMinSize) return false;
  return hasContrast(region, param.spotMeanDifTh[spotClass]) && hasShape(region, spotClass, param);
}

SpotFate fateInBeard(const SpotRegion& region, int spotClass) {
  const auto isTexturedUpTo = [&](float share) {
    return static_cast<float>(region.texture) < share * static_cast<float>(region.area);
  };
  if (region.texture == 0) return SpotFate::kRepair;
  if (spotClass == 0) return SpotFate::kLeave;
  const bool isSmooth = isTexturedUpTo(0.25f), isLarge = region.shorter() >= 20;
  if (spotClass == 1) {
    const bool isWide = region.longer() > 3 && region.roundness() > 0.7f;
    if (!isSmooth && (!isWide || isLarge)) return SpotFate::kLeave;
    // Of 80 pixels, fewer than 20 textured ones count as smooth. A wide region that isn't large
    // falls through to the zone's answer with 20 to 35 of them, and is repaired gently from 36 on.
    if (isSmooth ? !isWide || isLarge || region.roughAround > 0.03f : !isTexturedUpTo(0.45f))
      return SpotFate::kRepairGently;
  } else if (!isSmooth) {
    const bool isPimple = region.longer() >= 4 && region.shorter() <= 12 && region.roundness() > 0.7f;
    if (!isPimple || !isTexturedUpTo(0.45f)) return SpotFate::kLeave;
  }
  return region.zone == kJaw ? SpotFate::kRepair : SpotFate::kRepairGently;
}

bool isNevus(const SpotRegion& region, int spotClass) {
  if (region.zone == kTemple) return false;
  const int width = region.width(), height = region.height();
  if (spotClass == 0) return region.longer() > 10 || region.mean() > 9.65f;

  const float roundness = region.roundness();
  // Compares totals instead of dividing: 4 dark pixels at 15.3 need a darkness of 61.2 together.
  const auto has = [&](int pixels, float darkness) {
    return region.dark >= pixels &&
           static_cast<float>(region.darkness) >= darkness * static_cast<float>(std::max(region.dark, 1));
  };
  const bool isMiddling = region.longer() <= 20;
  if (isMiddling && region.shorter() >= 2 && region.longer() <= 10 && roundness >= 0.45f && has(4, 15.3f)) return true;
  if (isMiddling && (height >= 10 || (width > 9 && roundness >= 0.45f)) && (has(9, 16.6f) || has(30, 16))) return true;
  if (isMiddling && (height > 9 || (width > 9 && roundness >= 0.65f)) && has(12, 12.65f)) return true;
  return region.shorter() >= 12 && region.longer() <= 30 && roundness >= 0.6f && (has(2, 15) || has(6, 12.65f));
}

bool isFreckle(const SpotRegion& region, int spotClass) {
  // Relies on the order of the zones, as fateOf does with protectValue.
  if (spotClass == 0) return region.zone < kForehead && region.shorter() >= 2;
  return region.longer() <= 20 && region.mean() <= 5.4f && region.roundness() >= 0.53f;
}

SpotFate fateOf(const SpotRegion& region, int spotClass, const DespotParam& param, bool glasses) {
  if (region.zone <= param.protectValue[spotClass]) return SpotFate::kLeave;
  if (param.bDespotProtectTilak && isTilak(region)) return SpotFate::kKeepTilak;
  if (!isBlemish(region, spotClass, param, glasses)) return SpotFate::kLeave;
  SpotFate fate = SpotFate::kRepair;
  if (param.bDespotProtectMustache && maybeBeard(region.zone)) fate = fateInBeard(region, spotClass);
  // A region left alone in the beard must not become a kept nevus or freckle below.
  if (!isRepaired(fate)) return fate;
  // In the finest class a nevus is merely left, not kept from other retouching.
  if (!param.bDespotDeBlacknevus && isNevus(region, spotClass))
    return spotClass == 0 ? SpotFate::kLeave : SpotFate::kKeepNevus;
  if (param.bDespotProtectfreckle && isFreckle(region, spotClass)) return SpotFate::kKeepFreckle;
  return fate;
}

}  // namespace kelo
