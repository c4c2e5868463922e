#include "engines/face_makeup/anchors.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <new>

#include "engines/face_makeup/frame.h"
#include "face_model/face_outline.h"
#include "imagelib/warp/curve.h"

namespace kelo {
namespace {

constexpr PointRange kBrows[] = {kLeftBrow, kRightBrow}, kEyes[] = {kLeftEye, kRightEye};
constexpr int kIrises[] = {kLeftIris.first, kRightIris.first};

void append(AnchorPoints& anchors, OutlinePoints points) {
  anchors.insert(anchors.end(), points.begin(), points.end());
}

// Evenly spread between two points, without them.
void appendBetween(AnchorPoints& anchors, OutlinePoint a, OutlinePoint b, int count) {
  for (int i = 1; i <= count; ++i)
    anchors.push_back(
        {(a.x * (count + 1 - i) + b.x * i) / (count + 1), (a.y * (count + 1 - i) + b.y * i) / (count + 1)});
}

// The corners of the box around some places, which is wider by these shares of its larger side.
std::array<PointF, 4> boxAround(std::span<const PointF> places, float aside, float above) {
  const auto [left, right] = std::ranges::minmax(places, {}, &PointF::x);
  const auto [top, bottom] = std::ranges::minmax(places, {}, &PointF::y);
  const float size = std::max(right.x - left.x, bottom.y - top.y) + 1;
  const float l = std::floor(left.x - aside * size), r = std::floor(right.x + aside * size);
  const float t = std::floor(top.y - above * size), b = std::floor(bottom.y + above * size);
  return {{{l, t}, {l, b}, {r, b}, {r, t}}};
}

// An iris as its middle, its left and right edge, its upper and lower edge, and the box around them.
AnchorPoints irisCross(OutlinePoint left, OutlinePoint centre, OutlinePoint right, float radius) {
  const PointF way = placeOf(right) - placeOf(left);
  const float width = std::max(length(way), 1e-3f);
  const PointF down = PointF{-way.y, way.x} * (radius / width);
  AnchorPoints cross = {left, centre, right, pixelOf(placeOf(centre) + down), pixelOf(placeOf(centre) - down)};
  append(cross, boxAlong(cross, left, right, {}));
  return cross;
}

}  // namespace

FaceAnchors::FaceAnchors(OutlinePoints landmarks, float hairline) : FaceAnchors(landmarks, PointF{0, -1}) {
  const auto sum = [&](std::initializer_list<int> points) {
    PointF total;
    for (const int point : points) total = total + placeOf(landmarks_[point]);
    return total;
  };
  const PointF up = sum({39, 45, 51, 57}) - sum({75, 78, 81, 84});
  if (const float size = length(up); size > 0) up_ = up * (1 / size);
  hairline_ = hairlineAt(hairline);
}

FaceAnchors FaceAnchors::ofStandardFace(OutlinePoints landmarks) {
  FaceAnchors anchors(landmarks, PointF{0, -1});
  anchors.hairline_ = anchors.hairlineAt(kUsualHairline);
  return anchors;
}

OutlinePoint FaceAnchors::middle(int a, int b) const {
  return {(landmarks_[a].x + landmarks_[b].x + 1) >> 1, (landmarks_[a].y + landmarks_[b].y + 1) >> 1};
}
PointF FaceAnchors::upright(int landmark) const { return upright(landmarks_[landmark]); }
PointF FaceAnchors::upright(OutlinePoint point) const {
  const PointF p = placeOf(point);
  return {-up_.y * p.x + up_.x * p.y, -up_.x * p.x - up_.y * p.y};
}
OutlinePoint FaceAnchors::inPicture(PointF p) const {
  return pixelOf({-up_.y * p.x - up_.x * p.y, up_.x * p.x - up_.y * p.y});
}

AnchorPoints FaceAnchors::brow(int side) const {
  const PointRange range = kBrows[side];
  std::vector<PointF> places;
  for (int i = range.first; i < range.end; ++i) places.push_back(upright(i));
  const Corners box = boxAround(places, 0.2f, 0.2f);
  AnchorPoints anchors;
  append(anchors, partOf(landmarks_, range));
  // The outer end doesn't rise above the middle, so that no triangle beside it folds over.
  const int end = side == 0 ? 0 : 5;
  places[end].y = std::max(places[end].y, (box[0].y + box[1].y) / 2);
  anchors[end] = inPicture(places[end]);

  AnchorPoints corners;
  for (const PointF corner : box) corners.push_back(inPicture(corner));
  appendBetween(anchors, corners[1], corners[2], 2);
  appendBetween(anchors, corners[3], corners[0], 2);
  append(anchors, corners);
  return anchors;
}

EyeRing FaceAnchors::ringAround(int side, Reach reach) const {
  constexpr int kInnerCorners[] = {45, 51}, kUpperLids[] = {42, 54};
  constexpr float kNone = 1e-6f;
  const PointRange eye = kEyes[side], brow = kBrows[side];
  std::array<PointF, 12> places;
  float middleX = 0, browTop = INFINITY;
  for (int i = 0; i < 12; ++i) {
    places[i] = upright(eye.first + i);
    middleX += places[i].x / 12;
  }
  for (int i = brow.first; i < brow.end; ++i) browTop = std::min(browTop, upright(i).y);
  // How far it may reach, in half widths of the eye: up to the bridge of the nose, and up to the brow.
  const PointF corner = upright(kInnerCorners[side]), other = upright(kInnerCorners[1 - side]);
  const float half = std::abs(corner.x - middleX) + kNone;
  const float toNose = std::min(std::abs(other.x - corner.x) * 2 / 3 / half, 10.0f);
  const float toBrow = std::min(std::abs(1.4f * (upright(kUpperLids[side]).y - browTop)) / half, 10.0f);
  float across = toNose, up = toBrow;
  if (reach != kWidest) {
    across = toNose > 1.1f ? 1.1f : 0.9f * toNose;
    up = toBrow > 0.55f ? 0.55f : 0.9f * toBrow;
  }
  if (reach == kClose) across *= 0.3f, up *= 0.3f;

  EyeRing ring;
  for (int i = 0; i < 12; ++i) {
    const PointF move = {across * (places[i].x - middleX), i < 7 ? -up * half : up * half};
    ring[i] = inPicture(places[i] + move);
  }
  return ring;
}

AnchorPoints FaceAnchors::eyeRings(int side) const {
  AnchorPoints anchors;
  append(anchors, partOf(landmarks_, kEyes[side]));
  append(anchors, ringAround(side, kWide));
  return anchors;
}

AnchorPoints FaceAnchors::eyelid(int side) const {
  AnchorPoints anchors;
  append(anchors, partOf(landmarks_, kEyes[side]));
  const EyeRing close = ringAround(side, kClose);
  anchors.push_back(close[side == 0 ? 0 : 6]);  // the outer corner, then the lower lid
  append(anchors, std::span(close).subspan(7));
  append(anchors, ringAround(side, kWide));
  append(anchors, ringAround(side, kWidest));
  return anchors;
}

AnchorPoints FaceAnchors::eyelight(int side) const {
  const OutlinePoints iris = landmarks_.subspan(kIrises[side], 3);
  const PointF centre = placeOf(iris[1]), way = placeOf(iris[2]) - placeOf(iris[0]);
  const float radius = std::min(length(centre - placeOf(iris[0])), length(placeOf(iris[2]) - centre));
  const PointF aside = way * (radius / std::max(length(way), 1e-3f));
  AnchorPoints anchors = irisCross(pixelOf(centre - aside), iris[1], pixelOf(centre + aside), radius);
  append(anchors, partOf(landmarks_, kEyes[side]));
  append(anchors, iris);
  return anchors;
}

AnchorPoints FaceAnchors::iris(int side) const {
  const OutlinePoints iris = landmarks_.subspan(kIrises[side], 3);
  const PointF centre = placeOf(iris[1]);
  const float radius = std::max(length(centre - placeOf(iris[0])), length(placeOf(iris[2]) - centre));
  AnchorPoints anchors = irisCross(iris[0], iris[1], iris[2], radius);
  append(anchors, boxAlong(std::span(anchors).first(5), iris[0], iris[2], {0.2f, 0.2f, 0.2f, 0.2f}));
  append(anchors, partOf(landmarks_, kEyes[side]));
  append(anchors, ringAround(side, kClose));
  return anchors;
}

AnchorPoints FaceAnchors::cheeks(int) const {
  AnchorPoints anchors;
  append(anchors, landmarks_.subspan(0, 7));
  append(anchors, landmarks_.subspan(12, 7));
  anchors.push_back(middle(75, 87));
  for (const int point : {66, 39, 48, 45, 42, 22}) anchors.push_back(landmarks_[point]);
  anchors.push_back(middle(81, 91));
  for (const int point : {71, 51, 60, 57, 54, 31, 29, 24}) anchors.push_back(landmarks_[point]);

  std::vector<PointF> places = {upright(22), upright(31)};
  for (int i = 0; i < 14; ++i) places.push_back(upright(i < 7 ? i : i + 5));
  AnchorPoints corners;
  for (const PointF corner : boxAround(places, 0.1f, 0.1f)) corners.push_back(inPicture(corner));
  appendBetween(anchors, corners[0], corners[1], 5);
  appendBetween(anchors, corners[2], corners[3], 5);
  append(anchors, corners);
  return anchors;
}

AnchorPoints FaceAnchors::mouth(int) const {
  AnchorPoints anchors;
  append(anchors, partOf(landmarks_, kOuterLip));
  for (const int point : {88, 89, 90, 92, 93, 94}) anchors.push_back(landmarks_[point]);
  return anchors;
}

AnchorPoints FaceAnchors::lips(int) const {
  AnchorPoints anchors = mouth();
  std::vector<PointF> places;
  for (int i = kOuterLip.first; i < kInnerLip.end; ++i) places.push_back(upright(i));
  const Corners box = boxAround(places, 0.2f, 0.2f);
  for (const int below : {86, 84, 82}) anchors.push_back(inPicture({upright(below).x, box[1].y}));
  for (const int above : {80, 78, 76}) anchors.push_back(inPicture({upright(above).x, box[0].y}));
  for (const PointF corner : box) anchors.push_back(inPicture(corner));
  return anchors;
}

AnchorPoints FaceAnchors::hairlineAt(float share) const {
  const float brows = upright(21).y, height = std::abs(upright(68).y - brows);
  const float middleX = (upright(24).x + upright(29).x) / 2;
  const PointF left = upright(0), right = upright(18);
  const float top = brows - share * height, aside = top + 0.05f * height;
  const std::array<OutlinePoint, 5> line = {landmarks_[0], inPicture({(left.x + middleX) / 2, aside}),
                                            inPicture({middleX, top}), inPicture({(middleX + right.x) / 2, aside}),
                                            landmarks_[18]};
  std::array<OutlinePoint, 16> samples;
  if (!sampleCurve(nullptr, line, std::span<OutlinePoint>(samples)).ok()) throw std::bad_alloc();
  return {samples.begin() + 1, samples.end()};
}

AnchorPoints FaceAnchors::wholeFace(int) const {
  AnchorPoints anchors = hairline_;
  append(anchors, partOf(landmarks_, kContour));
  anchors.push_back(landmarks_[19]);
  anchors.push_back(middle(25, 63));
  append(anchors, landmarks_.subspan(25, 4));
  anchors.push_back(middle(38, 74));
  append(anchors, landmarks_.subspan(34, 5));
  for (const int point : {39, 42, 45, 46, 47, 48, 49, 50, 51, 54, 57, 58, 59, 60, 61, 62})
    anchors.push_back(landmarks_[point]);
  append(anchors, partOf(landmarks_, kNose));
  for (const int point : {75, 77, 78, 79, 81, 84}) anchors.push_back(landmarks_[point]);
  // Along the bridge of the nose.
  for (const auto& [a, b] : {std::pair(64, 73), std::pair(63, 74), std::pair(101, 101), std::pair(65, 72)})
    anchors.push_back(middle(a, b));

  std::vector<PointF> places;
  for (const OutlinePoint point : hairline_) places.push_back(upright(point));
  for (int i = 0; i < kContour.end; ++i) places.push_back(upright(i));
  AnchorPoints corners;
  for (const PointF corner : boxAround(places, 0.1f, 0.25f)) corners.push_back(inPicture(corner));
  for (int i = 0; i < 4; ++i) appendBetween(anchors, corners[i], corners[(i + 1) % 4], i % 2 == 0 ? 6 : 4);
  append(anchors, corners);
  return anchors;
}

}  // namespace kelo
