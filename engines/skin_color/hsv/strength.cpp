/*
 * Turns the distance between measured skin and target into factors for hue, saturation and value,
 * and judges how far faces and light can be relied on. correctionStrength starts with the hue's
 * distance, then lowers the factors by the direction in which hue and saturation have to move, and
 * last by blotches, hard light and darkness. trustInFaces and backLightZoom give separate factors,
 * for the caller to multiply in.
 */
#include "engines/skin_color/hsv/strength.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "engines/skin_color/common/face_size.h"

namespace kelo {
namespace {

// Falls from a value at one place, by a constant ratio.
float decay(float value, float rate, float distance) { return value * std::exp(-rate * distance); }

// `over` is how much more saturated the skin is than the target.
float hueGuard(float over) {
  // The curve goes on from the 0.85 where the table ends, so there is no jump. At 0.33 it has come
  // down to 0.2.
  if (over > 0.21f) return decay(0.85f, 1.446919f / 0.12f, over - 0.21f);
  return along({{0.10f, 1}, {0.15f, 0.95f}, {0.21f, 0.85f}}, over);
}

float valueGuard(float over) {
  // Joins the table at 0.87 and reaches 0.5 at 0.35.
  if (over > 0.23f) return decay(0.87f, 0.5538851f / 0.12f, over - 0.23f);
  return along({{0.03f, 1}, {0.14f, 0.95f}, {0.23f, 0.87f}}, over);
}

// Hues a few degrees away are corrected in full, those of another thing than skin not at all.
float byHueDistance(int degrees) {
  constexpr int kFull = 14;
  constexpr float kFactors[] = {0.98f, 0.95f, 0.92f, 0.88f, 0.84f, 0.80f, 0.76f, 0.72f, 0.68f,
                                0.63f, 0.58f, 0.51f, 0.44f, 0.37f, 0.30f, 0.23f, 0.16f};
  if (degrees <= kFull) return 1;
  // 15 degrees take the first entry, 0.98, and 31 the last, 0.16. From 32 on the factor is 0.
  const size_t further = degrees - kFull - 1;
  return further < std::size(kFactors) ? kFactors[further] : 0;
}

// Skin of the target's saturation, or nearly, may change hue as far as it has to; any other only a little.
float towardsLowerBoth(float over, float degrees) {
  const float place =
      along({{0.05f, 1}, {0.08f, 1.01f}, {0.10f, 1.05f}, {0.16f, 1.05f}, {0.19f, 1}, {0.28f, 0.64f}, {0.45f, 0}}, over);
  if (degrees <= 22) return place;
  // The pieces meet: four degrees past 22 the first has fallen to 0.3, where the second begins.
  // The table rises above 1 in places, which is why the caller limits the saturation's strength
  // afterwards.
  return place * (degrees <= 26 ? decay(1, 0.3009932f, degrees - 22) : decay(0.3f, 0.48588535f, degrees - 26));
}

float towardsHigherBoth(float under, float degrees) {
  if (under <= 0.05f || degrees <= 8) return 1;
  if (degrees <= 23) return along({{0.05f, 1}, {0.075f, 0.8f}, {0.10f, 0.5f}}, under);
  // At 0.10 under and 32 degrees off: 0.6 * 0.55 = 0.33.
  return along({{0.05f, 1}, {0.075f, 0.9f}, {0.10f, 0.6f}}, under) * along({{23, 1}, {32, 0.55f}}, degrees);
}

float towardsHigherSaturation(float under, float degrees) {
  if (under <= 0.03f || degrees <= 14) return 1;
  // At 0.06 under and 18 degrees off: 0.5 * 0.5 = 0.25.
  return along({{0.03f, 1}, {0.06f, 0.5f}}, under) * along({{14, 1}, {18, 0.5f}, {28, 0.4f}}, degrees);
}

// `missing` is how many hundredths of value the skin lacks.
float byValueDistance(float missing) {
  if (missing <= 17) return 1;
  // Each piece starts at the value where the one before ends: 0.78 at 22, 0.2 at 40. What is left
  // at 55 is below 0.01, so the step to 0 doesn't show.
  if (missing <= 22) return decay(1, 0.04969228f, missing - 17);
  if (missing <= 40) return decay(0.78f, 0.0756098f, missing - 22);
  return missing <= 55 ? decay(0.2f, 0.24964435f, missing - 40) : 0;
}

}  // namespace

Hsv correctionStrength(const Hsv& skin, const Hsv& target, const HsvTune& tune) {
  const float seenValue = skin.v - tune.offsetV;
  // Positive means that the skin has to gain. A hue of 0.45 against 0.52 is 25.2 degrees away, cut
  // to 25, and starts with a strength of 0.58.
  const Hsv way = {target.h - skin.h, target.s - skin.s, target.v - seenValue};
  const float over = -way.s;
  const int degrees = static_cast<int>(std::abs(way.h) * 360);
  const auto turn = static_cast<float>(degrees);

  Hsv strength = {byHueDistance(degrees), along({{0.06f, 0}, {0.10f, 1}}, skin.s), 0};
  strength.s *= along({{0.60f, 1}, {0.65f, 0}}, skin.s);
  if (way.s < 0 && way.h < 0) {
    strength.h *= hueGuard(over);
    strength.s *= towardsLowerBoth(over, turn);
  } else if (way.s > 0 && way.h > 0) {
    strength.s *= towardsHigherBoth(way.s, turn);
  } else if (way.s > 0 && way.h < 0) {
    const float factor = towardsHigherSaturation(way.s, turn);
    strength.h *= factor;
    strength.s *= factor;
  }
  strength.s = std::min(strength.s, 1.0f);
  // Value is only ever raised; skin brighter than the target keeps a strength of 0.
  if (way.v > 0) strength.v = (way.s < 0 ? valueGuard(over) : 1) * byValueDistance(100 * way.v);

  if (way.s > 0) {
    // Skin with saturated blotches would get more of them.
    const float pale = along({{0.02f, 0}, {0.06f, 0.25f}, {0.10f, 0.65f}, {0.14f, 1}}, way.s);
    // With 0.14 of saturation missing, pale is 1, and a share of 0.12 blotched skin stops the gain
    // altogether. With 0.02 missing, blotches don't matter.
    strength.s *=
        along({{0.02f, 1}, {0.04f, 1 - 0.55f * pale}, {0.07f, 1 - 0.8f * pale}, {0.12f, 1 - pale}}, tune.ratioHighS);
  } else if (way.s < 0) {
    // Hard light keeps some of its warmth.
    const float warm =
        std::min(along({{0, 0}, {0.02f, 0.3f}, {0.06f, 1}}, over), along({{0.02f, 0}, {0.025f, 1}}, tune.skinRatio));
    // With warm at 1 and a luma range of 0.5, 0.6 of the strength is left. Where skin fills less
    // than 0.02 of the mask, warm is 0 and nothing is taken off.
    const float kept = along({{0.3f, 1}, {0.35f, 1 - 0.3f * warm}, {0.5f, 1 - 0.4f * warm}}, tune.lumaRange);
    strength = {strength.h * kept, strength.s * kept, strength.v * kept};
  }
  // A hue too far off means that this isn't skin, so saturation and value stay as well.
  if (strength.h == 0) return {};
  strength.s *= along({{0.26f, 0}, {0.35f, 1}}, seenValue);
  return strength;
}

float trustInFaces(Faces faces, int frameWidth, int frameHeight) {
  constexpr int kCounted = 3;
  constexpr FacePart kParts[] = {kWholeFace, kNosePart, kLipsPart};
  auto counted = faces | std::views::filter(&Face::hasOutline) | std::views::take(kCounted);
  float largest = 0;
  // The largest must be known before the second pass, which passes over faces of half its size or
  // less.
  for (const Face& face : counted) largest = std::max(largest, shareOfFrame(face, frameWidth, frameHeight));
  float least = 1;
  for (const Face& face : counted) {
    if (face.confidences.count <= kParts[2]) continue;
    if (shareOfFrame(face, frameWidth, frameHeight) <= largest / 2) continue;
    float confidence = 0;
    for (const FacePart part : kParts) confidence += 0.33f * face.confidences[part];
    // The least certain face decides for all. If none carries enough confidences, 1 remains and
    // the trust is full.
    least = std::min(least, confidence);
  }
  return along({{0.2f, 0}, {0.35f, 0.45f}, {0.62f, 1}}, least);
}

float backLightZoom(const SkinLight& light, float missingValue) {
  if (!light.measured) return 1;
  const float missing = 100 * missingValue;
  const float byValue = along({{6, 1}, {25, 0.9f}, {34, 0.8f}}, missing);
  // An entropy between 1.6 and 1.74 lowers the zoom only together with glare and a lack of value
  // of at least 8 hundredths.
  if (light.glare >= 13 && missing >= 8 && light.entropy < 1.74f)
    return light.clearnessByGlare() * byValue * light.clearnessByEntropy();
  return light.entropy <= 1.6f ? byValue * light.clearnessByEntropy() : 1;
}

}  // namespace kelo
