#include "engines/face_beauty/pouches/pouch_repair.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "face_model/face_luma.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/filters/coarse_level.h"
#include "imagelib/filters/guided_filter.h"

namespace kelo {
namespace {

constexpr int kChannels = 3;
enum Channel { kBlue, kGreen, kRed };

using Planes = std::array<Plane, kChannels>;
using Blocks = std::array<OwnedBlock, kChannels>;
using Color = std::array<float, kChannels>;
using ToneCurve = std::array<uint8_t, 256>;
using ToneCurves = std::array<ToneCurve, kChannels>;

constexpr int kInPouch = 30;  // the weight from which on a pixel counts
constexpr int kGlare = 240;

Planes planesOf(Blocks& blocks) { return {plane(*blocks[0]), plane(*blocks[1]), plane(*blocks[2])}; }

Status createLike(void* pool, ConstPlane source, Blocks& blocks) {
  Status status;
  for (OwnedBlock& block : blocks)
    if (status.ok()) status = block.create(pool, source.width, source.height);
  return status;
}

// All further numbers are those of light skin, so dark skin is shown to them as light as that would be in the same
// light. What they change is taken back to its own tone.
class Exposure {
 public:
  Exposure(const Bgr& skin, float light) {
    constexpr float kRedOfSkin = 180, kLeast = 1, kMost = 4;
    const float expected = kRedOfSkin * std::min(light / kLightSkinLuma, 1.0f);
    gain_ = std::clamp(expected / std::max(skin.r, 1.0f), kLeast, kMost);
  }

  void expose(const YuvPlanes& pixels, const Planes& planes) const {
    for (int y = 0; y < pixels.y.height; ++y)
      for (int x = 0; x < pixels.y.width; ++x) {
        const Bgr color = toBgr({static_cast<float>(pixels.y.row(y)[x]), static_cast<float>(pixels.u.row(y)[x]),
                                 static_cast<float>(pixels.v.row(y)[x])});
        planes[kBlue].row(y)[x] = toByte(color.b * gain_);
        planes[kGreen].row(y)[x] = toByte(color.g * gain_);
        planes[kRed].row(y)[x] = toByte(color.r * gain_);
      }
  }

  float original(float value) const { return value / gain_; }

  // Coarser levels spread a change beyond the pouch, so less of it is taken where the mask `reach` is weak. The three
  // channels change each by its own rules, so of the colour only what brings it nearer to the cheek's is taken.
  void addChange(const Planes& before, const Planes& after, ConstPlane reach, const Yuv& cheek,
                 const YuvPlanes& pixels) const {
    constexpr float kWhole = 128;
    for (int y = 0; y < pixels.y.height; ++y)
      for (int x = 0; x < pixels.y.width; ++x) {
        const float share = std::min(reach.row(y)[x] / kWhole, 1.0f) / gain_;
        const auto change = [&](Channel i) {
          return static_cast<float>(after[i].row(y)[x] - before[i].row(y)[x]) * share;
        };
        const Yuv added = toYuv({change(kBlue), change(kGreen), change(kRed)});
        const auto add = [&](Plane samples, float value) {
          samples.row(y)[x] = toByte(static_cast<float>(samples.row(y)[x]) + value);
        };
        const auto addTowards = [&](float aim, Plane samples, float value) {
          const float way = aim - static_cast<float>(samples.row(y)[x]);
          add(samples, std::clamp(value, std::min(way, 0.0f), std::max(way, 0.0f)));
        };
        add(pixels.y, added.y);
        addTowards(cheek.u, pixels.u, added.u - 128);
        addTowards(cheek.v, pixels.v, added.v - 128);
      }
  }

 private:
  float gain_;
};

// Calls visit(x, y, weight) for each pixel of the pouch.
template <class Visit>
void forPouch(ConstPlane mask, Visit&& visit) {
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x)
      if (mask.row(y)[x] >= kInPouch) visit(x, y, mask.row(y)[x]);
}

Color meanOf(ConstPlane mask, const Planes& planes) {
  Color sum = {};
  float count = 0;
  forPouch(mask, [&](int x, int y, int) {
    ++count;
    for (int i = 0; i < kChannels; ++i) sum[i] += planes[i].row(y)[x];
  });
  for (float& value : sum) value /= std::max(count, 1.0f);
  return sum;
}

// Lifts what isn't black or white towards more light.
ToneCurve liftingCurve(double exponent) {
  ToneCurve curve;
  for (int x = 0; x < 256; ++x) curve[x] = static_cast<uint8_t>(255 * std::pow(x / 255.0, exponent) + 0.5);
  return curve;
}

constexpr double kMildest = 0.92;

// The brighter a channel is on average, the more it is lifted.
ToneCurve toneCurveFor(float mean) {
  // Up to this mean, between two curves.
  struct Step {
    float end;
    ToneCurve from, to;
  };
  static const Step kSteps[] = {{105, liftingCurve(1), liftingCurve(kMildest)},
                                {160, liftingCurve(kMildest), liftingCurve(0.88)},
                                {255, liftingCurve(0.88), liftingCurve(0.8)}};
  const Step& step = *std::ranges::find_if(kSteps, [&](const Step& each) { return mean <= each.end; });
  ToneCurve curve;
  for (int x = 0; x < 256; ++x)
    curve[x] = static_cast<uint8_t>(((step.end - mean) * step.from[x] + mean * step.to[x]) / step.end);
  return curve;
}

// Less where the light falls from one side, or hardly at all.
float lightUnder(ConstPlane mask, const Planes& planes, Pixel alongEye) {
  constexpr int kCore = 81;
  float sums[2] = {}, counts[2] = {};
  forPouch(mask, [&](int x, int y, int weight) {
    if (weight < kCore) return;
    const auto at = [&](Channel i) { return static_cast<float>(planes[i].row(y)[x]); };
    const bool isSecond = (x - mask.width / 2) * alongEye.x + (y - mask.height / 2) * alongEye.y >= 0;
    sums[isSecond] += toYuv({at(kBlue), at(kGreen), at(kRed)}).y;
    ++counts[isSecond];
  });
  if (counts[0] == 0 || counts[1] == 0) return 0;
  const float mean = (sums[0] + sums[1]) / (counts[0] + counts[1]);
  const float contrast = std::abs(sums[0] / counts[0] - sums[1] / counts[1]) / std::max(mean, 1.0f);
  return along({{50, 0.1f}, {110, 1}}, mean) * (contrast <= 0.2f ? 1 : std::max(0.9f - contrast, 0.0f));
}

// Leaves out of the mask what is no plain skin: lashes, hair, moles and glare.
Status coverSkinOnly(void* pool, const Planes& planes, Plane mask) {
  constexpr int kRadius = 6;
  constexpr float kRedAsLight = 0.72f;  // skin has more of it in any light
  OwnedBlock around;
  Status status = around.create(pool, mask.width, mask.height);
  if (status.ok()) status = smoothBox(pool, {}, planes[kGreen], plane(*around), kRadius, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x) {
      const uint8_t blue = planes[kBlue].row(y)[x], green = planes[kGreen].row(y)[x], red = planes[kRed].row(y)[x];
      const float light = std::max(static_cast<float>(std::max(blue, green)), kRedAsLight * red);
      const auto contrast = static_cast<float>(std::abs(green - plane(*around).row(y)[x]));
      const float share = along({{60, 0}, {100, 1}}, light) * along({{20, 1}, {45, 0}}, contrast);
      mask.row(y)[x] = toByte(share * mask.row(y)[x]);
    }
  return {};
}

// Lifts what is darker than its surroundings should be.
Status lightenDarkRing(void* pool, ConstPlane mask, const Planes& planes, const ToneCurves& curves, int threshold,
                       float strength) {
  constexpr int kRadius = 6;
  Blocks around;
  Status status = createLike(pool, mask, around);
  for (int i = 0; i < kChannels && status.ok(); ++i)
    status = smoothBox(pool, {}, planes[i], plane(*around[i]), kRadius, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  forPouch(mask, [&](int x, int y, int weight) {
    if (std::ranges::any_of(planes, [&](const Plane& channel) { return channel.row(y)[x] > kGlare; })) return;
    for (int i = 0; i < kChannels; ++i) {
      uint8_t& value = planes[i].row(y)[x];
      const int wanted = curves[i][plane(*around[i]).row(y)[x]];
      if (value + threshold < wanted)
        value = toByte(value + strength * static_cast<float>((wanted - value) * weight) / 256);
    }
  });
  return {};
}

// The mean of the skin that has its full light, and how many pixels have it.
struct BrightSkin {
  Color mean = {};
  std::array<int, kChannels> count = {};

  bool isEverywhere() const { return hasMoreThan(0); }
  bool hasMoreThan(int pixels) const {
    return std::ranges::all_of(count, [=](int each) { return each > pixels; });
  }
};

BrightSkin findBrightSkin(ConstPlane mask, const Planes& planes, const Blocks& around, int threshold) {
  constexpr int kShiny = 220;
  static const ToneCurve expected = toneCurveFor(60);
  BrightSkin bright;
  forPouch(mask, [&](int x, int y, int) {
    if (planes[kRed].row(y)[x] >= kShiny) return;
    for (int i = 0; i < kChannels; ++i) {
      const int value = planes[i].row(y)[x];
      if (value + threshold <= expected[plane(*around[i]).row(y)[x]]) continue;
      bright.mean[i] += static_cast<float>(value);
      ++bright.count[i];
    }
  });
  for (int i = 0; i < kChannels; ++i) bright.mean[i] /= std::max(static_cast<float>(bright.count[i]), 1.0f);
  return bright;
}

// Where a channel is darker than its wider surroundings would have it.
Status addShadow(void* pool, ConstPlane mask, ConstPlane channel, const ToneCurve& curve, Plane shadow) {
  constexpr int kGain = 13;
  OwnedBlock around;
  Status status = around.create(pool, mask.width, mask.height);
  if (status.ok())
    status = smoothBox(pool, {}, channel, plane(*around), (mask.width + mask.height) / 20, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x) {
      const int missing = curve[plane(*around).row(y)[x]] - channel.row(y)[x];
      const int found = std::clamp(kGain * missing, 0, int{mask.row(y)[x]});
      shadow.row(y)[x] = std::max(shadow.row(y)[x], static_cast<uint8_t>(found));
    }
  return {};
}

// The colour that a shadow is filled with, from three means that should be much the same. What one channel decides goes
// for all, or the colour would turn.
Color referenceFrom(const Color& untouched, const Color& lightened, const BrightSkin& bright) {
  float spread = 0;
  for (int i = 0; i < kChannels; ++i) {
    const auto [low, high] = std::minmax({untouched[i], lightened[i], bright.mean[i]});
    spread = std::max(spread, high - low);
  }
  Color reference;
  for (int i = 0; i < kChannels; ++i) {
    const float mean = (untouched[i] + lightened[i] + bright.mean[i]) / 3;
    reference[i] = spread > 20 ? (untouched[i] + lightened[i]) / 2 : spread > 5 ? mean : (1.05f - spread / 100) * mean;
  }
  return reference;
}

void fillShadow(ConstPlane shadow, float reference, float strength, Plane channel) {
  for (int y = 0; y < channel.height; ++y)
    for (int x = 0; x < channel.width; ++x) {
      const float missing = reference - channel.row(y)[x];
      if (missing > 0) channel.row(y)[x] = toByte(channel.row(y)[x] + strength * shadow.row(y)[x] / 255 * missing);
    }
}

// Lightens the dark ring on pixels of half the size, where surroundings reach further.
Status lightenCoarsely(void* pool, ConstPlane mask, const Planes& planes, const ToneCurves& curves, int threshold,
                       float strength) {
  OwnedBlock coarseMask;
  std::array<CoarseLevel, kChannels> coarse;
  Status status = halvePlane(pool, {}, mask, coarseMask);
  for (int i = 0; i < kChannels && status.ok(); ++i) status = coarse[i].create(pool, planes[i]);
  if (status.ok())
    status = lightenDarkRing(pool, plane(*coarseMask), {coarse[0].pixels(), coarse[1].pixels(), coarse[2].pixels()},
                             curves, threshold, strength);
  KELO_RETURN_IF_ERROR(status);
  for (int i = 0; i < kChannels; ++i) coarse[i].applyTo(planes[i]);
  return {};
}

// Redder than the face's own skin: that is no shadow, but make-up or sore skin, which light would only show more.
bool isReddish(const Color& color, const Bgr& skin) {
  constexpr float kOfGreen = 1.4f, kOfBlue = 1.8f;           // on light skin
  constexpr float kSkinOfGreen = 1.25f, kSkinOfBlue = 1.5f;  // its own
  const float brown =
      std::max({1.0f, skin.r / std::max(skin.g, 1.0f) / kSkinOfGreen, skin.r / std::max(skin.b, 1.0f) / kSkinOfBlue});
  return color[kRed] > kOfGreen * brown * color[kGreen] || color[kRed] > kOfBlue * brown * color[kBlue];
}

// What a pouch looks like before anything is painted.
struct PouchSkin {
  Color mean;
  ToneCurves wanted;   // how light a pixel would be in full light, by its surroundings
  ToneCurves lifted;   // the same with a rosy skin's warmth
  bool isRed = false;  // by more than a shadow
  float light = 1;     // how much the light on it allows

  PouchSkin(ConstPlane mask, const Planes& planes, const PouchRepair& repair, const Exposure& exposure)
      : mean(meanOf(mask, planes)),
        wanted{toneCurveFor(mean[kBlue]), toneCurveFor(mean[kGreen]), toneCurveFor(mean[kRed])},
        lifted(wanted),
        isRed(isReddish(mean, repair.skin)),
        light(lightUnder(mask, planes, repair.alongEye)) {
    constexpr float kLight = 125, kRosy = 1.3f;
    if (exposure.original(mean[kBlue]) < kLight || mean[kRed] < kRosy * mean[kBlue]) return;
    static const ToneCurve warm = liftingCurve(kMildest);
    for (uint8_t& value : lifted[kRed]) value = warm[value];
  }
};

// What is left to do once its wide shadows are lighter.
struct ShadedSkin {
  OwnedBlock shadow;  // where it is still darker than wanted
  Color reference;    // what the shadow is filled with
  BrightSkin bright;

  Status measure(void* pool, ConstPlane mask, const Planes& planes, const PouchSkin& before, int threshold) {
    constexpr int kRadius = 12;
    Blocks around;
    Status status = createLike(pool, mask, around);
    if (status.ok()) status = shadow.create(pool, mask.width, mask.height);
    KELO_RETURN_IF_ERROR(status);
    fillPlane(plane(*shadow), 0);
    for (int i = 0; i < kChannels; ++i) {
      KELO_RETURN_IF_ERROR(smoothBox(pool, {}, planes[i], plane(*around[i]), kRadius, Quotient::kRounded));
      KELO_RETURN_IF_ERROR(addShadow(pool, mask, planes[i], before.wanted[i], plane(*shadow)));
    }
    bright = findBrightSkin(mask, planes, around, threshold);
    reference = referenceFrom(before.mean, meanOf(mask, planes), bright);
    return {};
  }
};

// How strongly each pass works, 0 to 1: less where its result would show as a repair.
class PassStrength {
 public:
  PassStrength(float wanted, const PouchSkin& skin) : skin_(skin), most_(wanted * skin.light / (skin.isRed ? 10 : 1)) {}

  float forWideShadows() const { return skin_.mean[kRed] < 180 ? most_ / 2 : most_; }
  float forNarrowShadows(const ShadedSkin& shaded) const { return shaded.bright.isEverywhere() ? most_ : most_ / 2; }
  float forFilling(const ShadedSkin& shaded) const {
    constexpr float kLit = 140;
    if (skin_.isRed || !shaded.bright.isEverywhere() || shaded.reference[kRed] < kLit) return 0;
    const int64_t pixels = int64_t{shaded.shadow->i32Width} * shaded.shadow->i32Height;
    return shaded.bright.count[kRed] * int64_t{100} < pixels ? most_ / 10 : most_;
  }

 private:
  const PouchSkin& skin_;
  const float most_;
};

// Wide shadows go first, since they would hide what else there is.
Status repair(void* pool, Plane mask, const PouchRepair& repair, const Exposure& exposure, int threshold,
              const Planes& planes) {
  KELO_RETURN_IF_ERROR(coverSkinOnly(pool, planes, mask));
  const PouchSkin skin(mask, planes, repair, exposure);
  const PassStrength strength(repair.strength, skin);
  KELO_RETURN_IF_ERROR(lightenCoarsely(pool, mask, planes, skin.lifted, threshold, strength.forWideShadows()));

  ShadedSkin shaded;
  KELO_RETURN_IF_ERROR(shaded.measure(pool, mask, planes, skin, threshold));
  KELO_RETURN_IF_ERROR(lightenDarkRing(pool, mask, planes, skin.lifted, threshold, strength.forNarrowShadows(shaded)));
  const float trust = shaded.bright.hasMoreThan(30) ? 1 : 0.9f;  // in the reference
  for (int i = 0; i < kChannels && repair.fillsShadows; ++i)
    fillShadow(plane(*shaded.shadow), trust * shaded.reference[i], strength.forFilling(shaded), planes[i]);
  return {};
}

// Evens out what is left between the repaired and the untouched skin.
Status soften(void* pool, ConstPlane mask, float strength, const Planes& planes) {
  constexpr GuidedFilter kSoft = {.radius = 5, .eps = 0.01f};
  OwnedBlock soft;
  KELO_RETURN_IF_ERROR(soft.create(pool, mask.width, mask.height));
  for (const Plane& channel : planes) {
    KELO_RETURN_IF_ERROR(filterGuided({}, channel, plane(*soft), kSoft));
    forPouch(mask, [&](int x, int y, int weight) {
      uint8_t& value = channel.row(y)[x];
      const int share = static_cast<int>(strength * static_cast<float>(weight) / 2);
      value = static_cast<uint8_t>(((255 - share) * value + share * plane(*soft).row(y)[x] + 127) / 255);
    });
  }
  return {};
}

}  // namespace

Status repairPouch(void* pool, Plane mask, const PouchRepair& wanted, const DepouchParam& param,
                   const YuvPlanes& pixels) {
  KELO_TIME_STAGE(imageLog, "depouch PouchRepair_BGR is end");
  Blocks before, after;
  OwnedBlock reach;
  Status status = createLike(pool, mask, before);
  if (status.ok()) status = createLike(pool, mask, after);
  if (status.ok()) status = reach.create(pool, mask.width, mask.height);
  KELO_RETURN_IF_ERROR(status);
  copyPlane<uint8_t>(mask, plane(*reach));
  const Planes old = planesOf(before), planes = planesOf(after);
  const Exposure exposure(wanted.skin, wanted.light);
  exposure.expose(pixels, old);
  for (int i = 0; i < kChannels; ++i) copyPlane<uint8_t>(old[i], planes[i]);
  status = repair(pool, mask, wanted, exposure, param.iDiffthrehold, planes);
  if (status.ok()) status = soften(pool, mask, wanted.strength, planes);
  if (status.ok()) exposure.addChange(old, planes, plane(*reach), wanted.cheek, pixels);
  return status;
}

}  // namespace kelo
