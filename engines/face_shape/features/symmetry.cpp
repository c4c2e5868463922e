// Features that make both halves of a face alike.
#include <cmath>
#include <tuple>

#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

// What keeps the middle of contour, forehead and lips where it is. Noses and eyes move in ways of their own.
constexpr PointRange kLeftHalf[] = {
    {kContour.first, kChin},    {kForehead.first, kForeheadTop}, kLeftBrow,
    {kOuterLip.first, kLipTop}, {kLipBottom + 1, kGapTop},       {kGapBottom + 1, kInnerLip.end}};
constexpr PointRange kRightHalf[] = {{kChin + 1, kContour.end},
                                     {kForeheadTop + 1, kForehead.end},
                                     kRightBrow,
                                     {kLipTop + 1, kLipBottom + 1},
                                     {kGapTop + 1, kGapBottom}};

// Halves of a face that is turned aside or nods look different although they are alike.
float evenness(const UprightFace& face) {
  const float brows =
      (face.middle(kInnerBrows[0] - 1, kInnerBrows[0]).y + face.middle(kInnerBrows[1], kInnerBrows[1] + 1).y) / 2;
  const float nose = face.middle(kNostrils).y;
  const float above = std::max(nose - brows, 1e-3f);
  const float below = std::max(face.middle({kChin - 1, kChin + 2}).y - nose, 1e-3f);
  return (1 - rising(face.turn.aside(), 1.55, 6)) * (1 - rising(std::max(above / below, below / above), 1.6, 6));
}

// 1 before the middle, a tenth after it.
float fading(double value, double middle, double steepness) {
  return std::min(1.1f - rising(value, middle, steepness), 1.0f);
}

// How far two places are from being each other's mirror image.
PointF difference(PointF left, PointF right, float axis) { return {left.x + right.x - 2 * axis, left.y - right.y}; }

// The contour and the line over the forehead.
void evenOutLines(const UprightFace& face, float axis, float strength, ShapePoints& moved) {
  const Face& found = face.found;
  const float certainty = std::min({found.confidence(kWholeFace), found.confidence(kContourPart),
                                    found.confidence(kNosePart), found.confidence(kLipsPart)});
  const float share = strength * rising(certainty, 0.7, 10) * fading(face.turn.aside(), 1.2, 10);
  for (const PointRange& line : {kContour, kForehead}) {
    for (int i = line.first, j = line.end - 1; i < j; ++i, --j) {
      const PointF way = difference(face[i], face[j], axis) * share;
      // The point that lies further out gives way more.
      const PointF outer = {way.x / 3, way.y / 4}, inner = way * 0.2f;
      const PointF left = way.x > 0 ? inner : outer, right = way.x > 0 ? outer : inner;
      moved[i] = face[i] - left;
      moved[j] = face[j] + PointF{-right.x, right.y};
    }
  }
}

float certaintyOfParts(const Face& found) {
  const auto mean = [&](FacePart left, FacePart right) {
    return (found.confidence(left) + found.confidence(right)) / 2;
  };
  float sum = 0;
  for (const float part : {mean(kLeftBrowPart, kRightBrowPart), mean(kLeftEyePart, kRightEyePart),
                           found.confidence(kNosePart), found.confidence(kLipsPart)})
    sum += rising(std::min(found.confidence(kContourPart), part), 0.6, 10);
  return sum / 4;
}

// Brows, eyes, nose and mouth, each as a whole.
void evenOutParts(const UprightFace& face, float axis, float strength, ShapePoints& moved) {
  const PointF brows = difference(face.middle(kLeftBrow), face.middle(kRightBrow), axis);
  const PointF eyes = difference(face.middle(kLeftEye), face.middle(kRightEye), axis);
  // A difference is rather a mistake in the outline when it is large beside the way from brow to temple, or beside the
  // height of a brow.
  const auto likely = [&](float PointF::*along, const int(&from)[2], const int(&to)[2]) {
    const auto way = [&](int side) { return std::abs(face[from[side]].*along - face[to[side]].*along); };
    const float most = std::max(std::abs(brows.*along), std::abs(eyes.*along));
    return fading(2 * most / std::max(way(0) + way(1), 1e-3f), 0.3, 20);
  };
  const float sideways = strength * certaintyOfParts(face.found) * fading(face.turn.aside(), 1.35, 8) *
                         likely(&PointF::x, kOuterBrows, kTemples);
  const float upwards = sideways * likely(&PointF::y, kBrowMiddles, kBrowUndersides);
  for (const auto& [left, right, way] : {std::tuple(kLeftBrow, kRightBrow, brows), {kLeftEye, kRightEye, eyes}}) {
    const float x = -way.x * sideways / 2, y = way.y * upwards / 2;
    shift(face, left, {x, -y}, moved);
    shift(face, right, {x, y}, moved);
  }
  for (const PointRange& part : {kNose, kMouth}) shift(face, part, {(axis - face.middle(part).x) * sideways, 0}, moved);
}

}  // namespace

void evenOutHalves(const UprightFace& face, float strength, ShapePoints& moved) {
  const float chin = face[kChin].x, middle = face.chin().x;
  const float left = middle - face.middle({2, 6}).x, right = face.middle({13, 17}).x - middle;
  if (left <= 0 || right <= 0) return;
  // By which share of its width a half changes: both may go on differing a little, and none changes much.
  const float uneven = (left - right) / (left + right);
  const float most = along({{0, 0}, {0.005f, 0.009f}, {0.0185f, 0.009f}, {0.0665f, 0.057f}}, std::abs(uneven));
  const float share = std::copysign(most * evenness(face) * strength, uneven);

  // The wider half comes closer to the chin, and the other one goes away from it. Eyes keep their size.
  const auto narrow = [&](PointRange range, float by) {
    for (int i = range.first; i < range.end; ++i) moved[i].x = face[i].x + by * (chin - face[i].x);
  };
  for (const PointRange& range : kLeftHalf) narrow(range, share);
  for (const PointRange& range : kRightHalf) narrow(range, -share);
  narrow({kNose.first, kNoseBase[1]}, share * 4 / 3);
  narrow({kNoseBase[1], kNose.end}, -share * 4 / 3);
  for (const auto& [eye, by] : {std::pair(kLeftEye, share), {kRightEye, -share}})
    shift(face, eye, {by * (chin - face.middle(eye).x), 0}, moved);
}

void evenOutFeatures(const UprightFace& face, float strength, ShapePoints& moved) {
  // From the side, from above or from below, halves that are alike look different.
  const float nose = face[kNoseBase[0]].y;
  const auto [shorter, longer] = std::minmax({std::abs(face[kBrowTops[0]].y - nose), std::abs(face[kChin].y - nose)});
  if (face.turn.aside() >= 1.5f || longer >= 1.7f * shorter) return;

  const float axis = face.middle(kInsideRings).x;
  evenOutLines(face, axis, strength, moved);
  evenOutParts(face, axis, strength, moved);
}

}  // namespace kelo
