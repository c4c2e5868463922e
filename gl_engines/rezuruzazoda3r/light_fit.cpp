/*
 * Decides how much of the wanted light and shadow a face can take. fitLight turns the landmarks
 * and their confidences into factors for how far the face is turned and how sure it is, lets
 * suitableOn judge the skin if there are a luma and a mask, and multiplies the wanted levels by
 * these. darkLevelFactor stands apart and looks at the dark end of a histogram of the skin.
 */
#include "gl_engines/rezuruzazoda3r/light_fit.h"

#include <cmath>

#include "face_model/skin_luma.h"
#include "imagelib/base/histogram.h"
#include "imagelib/base/level_curve.h"

namespace kelo {
namespace {

PointF at(const Face& face, int i) { return placeOf(face.points[i]); }
PointF middle(PointF a, PointF b) { return (a + b) * 0.5f; }

// 1 straight ahead, 0 in profile: how the narrower half of the face compares to the other one, in squares.
float frontalness(const Face& face) {
  // Halves 50 and 100 wide give a ratio of 0.5 and so 0.25. If neither has any width, the face
  // counts as one in profile.
  const float left = length(at(face, 1) - at(face, 64)), right = length(at(face, 17) - at(face, 73));
  const float wider = std::max(left, right), ratio = wider > 0 ? std::min(left, right) / wider : 0;
  return ratio * ratio;
}

float sureness(const Face& face) {
  if (face.confidences.empty()) return 1;
  return rising(std::min(face.confidence(), face.confidence(kNosePart)), 0.6f, 16);
}

// Of each level, the share that suits the skin.
LightLevels suitableOn(const Face& face, const SkinLuma& skin, float frontal) {
  const auto around = [&](PointF centre, PointF from, PointF to, float share) {
    return skin.meanAround(centre, length(to - from) * share);
  };
  const PointF upperLeft = at(face, 64), lowerLeft = at(face, 65), lowerRight = at(face, 72), upperRight = at(face, 73);
  const PointF left = middle(upperLeft, lowerLeft), right = middle(upperRight, lowerRight);
  const PointF aboveTip = middle(lowerLeft, lowerRight),
               belowTip = middle(at(face, kNoseWings[0]), at(face, kNoseWings[1]));
  const auto onCheek = [&](PointF nose, PointF contour) { return nose + (contour - nose) * 0.6f; };
  const float leftSide = around(upperLeft, upperLeft, lowerLeft, 1.0f / 3);
  const float rightSide = around(upperRight, upperRight, lowerRight, 1.0f / 3);
  const float ridge = around(middle(left, right), left, right, 0.25f);
  const float tip = around(middle(aboveTip, belowTip), aboveTip, belowTip, 0.5f);
  const float leftCheek = around(onCheek(lowerLeft, at(face, 2)), lowerLeft, at(face, 2), 1.0f / 6);
  const float rightCheek = around(onCheek(lowerRight, at(face, 16)), lowerRight, at(face, 16), 1.0f / 8);

  float darkerSide = 255, sum = 0, parts = 0;
  // A mean of 0 counts as not measured; it would otherwise win as the darker side.
  for (const float side : {leftSide, rightSide})
    if (side > 0) darkerSide = std::min(darkerSide, side);
  for (const float part : {leftSide, rightSide, ridge, tip, leftCheek, rightCheek})
    if (part > 0) sum += part, ++parts;
  // A cheek that nobody sees says nothing about the light.
  const float mean = leftCheek > 0 && rightCheek > 0 ? sum / parts : sum;
  const float darkest = std::min(leftSide > rightSide ? leftCheek : rightCheek, darkerSide);
  const float contrast = std::max(ridge, tip) - darkerSide;

  // Luma 161 lies halfway from 152 to 170 and gives 0.5. The divisor is close to 1 for a frontal
  // face but about 164 in profile, where brightness thus hardly counts.
  const float bright = along({{152, 0}, {170, 1}}, darkest) / (1 + 60 * std::exp(1 - 20 * frontal));
  // A nose that stands out by 12 or more cancels the cut. At luma 161 without contrast, flat is
  // 0.25, which leaves 0.75 of the light and 0.8 of the shadow.
  const float flat = 0.5f * bright * along({{8, 1}, {12, 0}}, contrast);
  const float lit = 0.6f + 0.4f * rising(mean, 90, 1.0f / 8);  // dark skin is no dark photo
  return {lit * (1 - flat), (0.25f + 0.75f * lit) * (1 - 0.8f * flat)};
}

}  // namespace

LightLevels fitLight(LightLevels wanted, const Face& face, ConstPlane luma, const Mask& skin) {
  if (!face.hasOutline() || !wanted.any()) return {};
  const float frontal = frontalness(face), sure = sureness(face);
  // About 0.405 in profile; the limit of 1 is reached at a frontalness of about 0.1.
  const float ahead = std::min(0.4f + 0.8f / (1 + 60 * std::exp(1 - 62 * frontal)), 1.0f);
  const float aside = 0.26f * rising(frontal, 11.0f / 45, -45);
  LightLevels suitable = {1, 1};
  if (luma.data && skin) suitable = suitableOn(face, SkinLuma(luma, skin), frontal);
  // The extra is added, so the light may exceed 1, but a face for which none is wanted must not
  // get any.
  const float light = wanted.light > 0 ? wanted.light + aside : 0;
  suitable.light *= light * sure;
  suitable.shadow *= wanted.shadow * sure * ahead;
  return suitable;
}

std::optional<float> darkLevelFactor(const Face& face, ConstPlane luma, const Mask& skin) {
  if (!face.hasOutline() || !luma.data || !skin) return {};
  Histogram lumas;
  SkinLuma(luma, skin).forSkin(boxOf(face.outline()), 256, [&](uint8_t value) { lumas.add(value); });
  if (lumas.count() == 0) return 0;
  constexpr int kLashes = 200;  // one in so many pixels may belong to them
  if (lumas.count() < kLashes) return {};
  // Leaves out the darkest half percent, which is less than one pixel if there are fewer than 200.
  const int darkest = lumas.fromBelow(1.0 / kLashes);
  constexpr int kDark = 60;
  constexpr float kOpen = 0.07f;  // height by width, in squares
  const auto opening = [&](int first) {
    const float height = length(at(face, first + 3) - at(face, first + 9));
    const float width = length(at(face, first) - at(face, first + 6));
    return width > 0 ? height * height / (width * width) : 0;
  };
  // One narrow eye is enough. An eye 40 wide has to be more than about 10.6 high, as 0.07 * 1600
  // is 112.
  if (darkest <= kDark || std::min(opening(kLeftEye.first), opening(kRightEye.first)) <= kOpen) return {};
  return along({{65, 1}, {78, 0.45f}, {88, 0}}, static_cast<float>(darkest));
}

}  // namespace kelo
