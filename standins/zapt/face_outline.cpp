#include "standins/zapt/face_outline.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

namespace kelo::zapt {
namespace {

// Where the landmarks lie on the standard face. The inner lips are left out, as they have points of their own there.
constexpr std::array<PointF, 60> kLandmarksOnStandardFace = {
    {{89, 195},  {90, 222},  {93, 249},  {98, 276},  {108, 301}, {123, 325}, {145, 348}, {171, 365}, {199, 372},
     {228, 365}, {254, 348}, {276, 325}, {292, 301}, {301, 276}, {306, 249}, {309, 222}, {310, 195}, {104, 185},
     {116, 174}, {134, 169}, {156, 171}, {177, 183}, {226, 183}, {245, 172}, {266, 169}, {284, 174}, {297, 185},
     {200, 203}, {200, 224}, {200, 245}, {200, 266}, {185, 271}, {192, 274}, {200, 276}, {208, 274}, {215, 271},
     {133, 208}, {144, 202}, {160, 202}, {170, 210}, {158, 213}, {144, 212}, {230, 210}, {242, 203}, {258, 204},
     {268, 210}, {256, 214}, {242, 214}, {162, 302}, {179, 303}, {191, 301}, {200, 305}, {208, 302}, {223, 303},
     {237, 302}, {226, 312}, {215, 318}, {201, 322}, {185, 317}, {174, 312}}};

// The head's top above the standard face: half ellipses around the middle of the temples, in the canvas's pixels.
constexpr PointF kHeadCentre = {199.5f, 195};
constexpr PointF kSkullAxes = {114, 142};
constexpr PointF kHairAxes = {132, 168};

// Element i of `count` along a half ellipse from left to right; `skip` steps are left free at both ends.
PointF onHalfEllipse(PointF axes, int i, int count, int skip) {
  const float angle =
      std::numbers::pi_v<float> * static_cast<float>(i + skip) / static_cast<float>(count - 1 + 2 * skip);
  return kHeadCentre - PointF{axes.x * std::cos(angle), axes.y * std::sin(angle)};
}

OutlinePoints standardOutline() {
  OutlinePoints outline;
  std::copy(kStandardFace.begin(), kStandardFace.end(), outline.begin());
  for (int i = kSkull.first; i < kSkull.end; ++i)
    outline[i] = onHalfEllipse(kSkullAxes, i - kSkull.first, kSkull.end - kSkull.first, 1);
  for (int i = kHairEdge.first; i < kHairEdge.end; ++i)
    outline[i] = onHalfEllipse(kHairAxes, i - kHairEdge.first, kHairEdge.end - kHairEdge.first, 0);
  return outline;
}

}  // namespace

OutlinePoints outlineThrough(const Landmarks& landmarks) {
  const auto fixed = std::span(landmarks).first(kLandmarksOnStandardFace.size());
  const auto innerLips = std::span(landmarks).subspan(fixed.size());
  OutlinePoints outline = standardOutline();
  const auto headTop = outline.begin() + kFacePoints;
  std::transform(outline.begin(), headTop, outline.begin(), ThinPlate(kLandmarksOnStandardFace, fixed));
  std::ranges::copy(innerLips, outline.begin() + kInnerLip.first);
  // Far from the landmarks the plate bends at will.
  std::transform(headTop, outline.end(), headTop, Similarity(kLandmarksOnStandardFace, fixed));
  return outline;
}

OutlinePoints outlineIn(const VRECT& box) {
  const auto [left, right] = std::ranges::minmax(kStandardFace, {}, &PointF::x);
  const auto [top, bottom] = std::ranges::minmax(kStandardFace, {}, &PointF::y);
  const PointF scale = {static_cast<float>(widthOf(box)) / (right.x - left.x),
                        static_cast<float>(heightOf(box)) / (bottom.y - top.y)};
  OutlinePoints outline = standardOutline();
  for (PointF& point : outline)
    point = {static_cast<float>(box.left) + (point.x - left.x) * scale.x,
             static_cast<float>(box.top) + (point.y - top.y) * scale.y};
  return outline;
}

Similarity toStandardFace(const OutlinePoints& outline) {
  // Features that don't move with the jaw or the brows.
  constexpr std::array<int, 5> kFixed = {kLeftPupil, kRightPupil, kNoseTip, kMouthCorners[0], kMouthCorners[1]};
  std::array<PointF, kFixed.size()> here, standard;
  for (size_t i = 0; i < kFixed.size(); ++i) {
    here[i] = outline[kFixed[i]];
    standard[i] = kStandardFace[kFixed[i]];
  }
  return Similarity(here, standard);
}

Pose poseOf(const OutlinePoints& outline) {
  const PointF left = outline[kLeftPupil], right = outline[kRightPupil];
  const PointF eyes = (left + right) * 0.5f;
  const PointF across = (right - left) * (1 / std::max(length(right - left), 1.0f));
  // In eye distances from the middle between the eyes, along the face's own axes.
  const auto onFace = [&](PointF point) {
    const PointF p = (point - eyes) * (1 / std::max(length(right - left), 1.0f));
    return PointF{p.x * across.x + p.y * across.y, p.y * across.x - p.x * across.y};
  };
  const PointF nose = onFace(outline[kNoseTip]);
  const PointF mouth = onFace((outline[kMouthCorners[0]] + outline[kMouthCorners[1]]) * 0.5f);

  // The nose's tip lies 0.6 of the way to the mouth, and stands out before that line by 0.4 eye distances.
  const float down = nose.y / std::max(mouth.y, 0.1f);
  constexpr float kDegrees = 180 / std::numbers::pi_v<float>;
  return {-std::atan2(across.y, across.x) * kDegrees, std::atan2(nose.x - mouth.x * down, 0.4f) * kDegrees,
          std::atan2(0.6f - down, 0.4f) * kDegrees};
}

}  // namespace kelo::zapt
