/*
 * Turns the landmarks of a face into ordered lists of points, one list for each kind of makeup.
 * Landmarks are mostly taken over as they are; boxes, rings and in-between points are worked out
 * in the upright view and brought back by inPicture, so they tilt with the head. Artwork and photo
 * are matched by position in the list, and the anchor names in the header are such positions, so a
 * point added, dropped or moved in one method shifts what follows it. Both sides must be built
 * with the same isVideo, which changes the length of the whole face's list.
 */
#include "engines/face_makeup/anchors.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "engines/face_makeup/levels/hairline.h"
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
void appendBetween(AnchorPoints& anchors, Pixel a, Pixel b, int count) {
  // Splits the way into count + 1 equal steps and leaves out both ends: from 0 to 30 with a count
  // of 2 gives 10 and 20. The division drops fractions.
  for (int i = 1; i <= count; ++i)
    anchors.push_back(
        {(a.x * (count + 1 - i) + b.x * i) / (count + 1), (a.y * (count + 1 - i) + b.y * i) / (count + 1)});
}

// Without the mouth's corners.
void appendInnerLip(AnchorPoints& anchors, OutlinePoints landmarks) {
  // These six follow the twelve points of the outer edge, so landmark 88 lands at 12, which is
  // LipAnchor::kGapTopLeft.
  for (const int point : {88, 89, 90, 92, 93, 94}) anchors.push_back(landmarks[point]);
}

// The corners of the box around some places, which is wider by these shares of its larger side.
std::array<PointF, 4> boxAround(std::span<const PointF> places, float aside, float above) {
  // There must be at least one place, as minmax needs one.
  const auto [left, right] = std::ranges::minmax(places, {}, &PointF::x);
  const auto [top, bottom] = std::ranges::minmax(places, {}, &PointF::y);
  // The added 1 keeps a margin even around a single point. Places from 10 to 49 across and 0 to 9
  // down give a size of 40; with shares of 0.2 the box runs from 2 to 57 and from -8 to 17.
  const float size = std::max(right.x - left.x, bottom.y - top.y) + 1;
  const float l = std::floor(left.x - aside * size), r = std::floor(right.x + aside * size);
  const float t = std::floor(top.y - above * size), b = std::floor(bottom.y + above * size);
  return {{{l, t}, {l, b}, {r, b}, {r, t}}};
}

// An iris as its left edge, its centre and its right edge, its lower and its upper edge, and the box around them.
AnchorPoints irisCross(Pixel left, Pixel centre, Pixel right, float radius) {
  const PointF way = placeOf(right) - placeOf(left);
  // The lower bound avoids a division by zero when both edges fall on one pixel; the upper and
  // lower edge then coincide with the centre.
  const float width = std::max(length(way), 1e-3f);
  // A quarter turn of the way from left to right, scaled to the radius. With y growing downwards,
  // a way of (10, 0) and a radius of 5 give (0, 5), which points down.
  const PointF down = PointF{-way.y, way.x} * (radius / width);
  // The order is that of IrisAnchor: left, centre, right, bottom, top.
  AnchorPoints cross = {left, centre, right, pixelOf(placeOf(centre) + down), pixelOf(placeOf(centre) - down)};
  append(cross, boxAlong(cross, left, right, {}));
  return cross;
}

}  // namespace

FaceAnchors::FaceAnchors(OutlinePoints landmarks, const Setting& setting, const Upright& view)
    : landmarks_(landmarks), setting_(setting), view_(view) {}
FaceAnchors::FaceAnchors(OutlinePoints landmarks, const Setting& setting)
    : FaceAnchors(landmarks, setting, Upright::fromCorner(landmarks)) {}
// Passes a default view instead of one measured from the landmarks, so a slight tilt in the drawn
// face doesn't turn its boxes.
FaceAnchors FaceAnchors::ofStandardFace(OutlinePoints landmarks, bool isVideo) {
  return {landmarks, {.isVideo = isVideo}, Upright()};
}

Pixel FaceAnchors::middle(int a, int b) const {
  // Halves are rounded up: 3 and 4 give 4, and -3 and -4 give -3.
  return {(landmarks_[a].x + landmarks_[b].x + 1) >> 1, (landmarks_[a].y + landmarks_[b].y + 1) >> 1};
}

AnchorPoints FaceAnchors::brow(int side) const {
  const PointRange range = kBrows[side];
  std::vector<PointF> places;
  for (int i = range.first; i < range.end; ++i) places.push_back(upright(i));
  // The box is measured before the outer end is lowered, so that correction doesn't change its
  // size.
  const Corners box = boxAround(places, 0.2f, 0.2f);
  AnchorPoints anchors;
  append(anchors, partOf(landmarks_, range));
  // The outer end doesn't rise above the middle, so that no triangle beside it folds over.
  const int end = side == 0 ? 0 : 5;
  // A larger y is lower. In a box from 10 to 30 an end at 14 is lowered to 20, while one at 25
  // stays.
  places[end].y = std::max(places[end].y, (box[0].y + box[1].y) / 2);
  anchors[end] = inPicture(places[end]);

  AnchorPoints corners;
  for (const PointF corner : box) corners.push_back(inPicture(corner));
  // Left to right along the bottom, then right to left along the top. The corners themselves
  // follow after these.
  appendBetween(anchors, corners[1], corners[2], 2);
  appendBetween(anchors, corners[3], corners[0], 2);
  append(anchors, corners);
  return anchors;
}

// Pushes the twelve points of an eye's edge outwards. Sideways each moves in proportion to its
// distance from the eye's middle, up or down all move by the same amount. The reach is measured on
// this face, so narrow gaps to the nose or the brow give a tighter ring.
EyeRing FaceAnchors::ringAround(int side, Reach reach) const {
  constexpr float kNone = 1e-6f;
  constexpr int kBrowEdges[2][6] = {{19, 24, 25, 26, 27, 28}, {29, 34, 35, 36, 37, 38}};  // the lower ones
  const PointRange eye = kEyes[side];
  std::array<PointF, 12> places;
  float middleX = 0, browEdge = INFINITY;
  for (int i = 0; i < 12; ++i) {
    places[i] = upright(eye.first + i);
    middleX += places[i].x / 12;
  }
  // The smallest y, thus the highest of these six points.
  for (const int point : kBrowEdges[side]) browEdge = std::min(browEdge, upright(point).y);
  // How far it may reach, in half widths of the eye: up to the bridge of the nose, and up to the brow.
  const PointF corner = upright(kInnerEyeCorners[side]), other = upright(kInnerEyeCorners[1 - side]);
  const float half = std::abs(corner.x - middleX) + kNone;
  // With a half width of 30 and inner corners 60 apart this is 60 * 2 / 3 / 30 = 1.33. The limit
  // of 10 keeps an eye of almost no width from flinging its ring far away.
  const float toNose = std::min(std::abs(other.x - corner.x) * 2 / 3 / half, 10.0f);
  const float toBrow = std::min(std::abs(1.4f * (upright(kUpperLids[side]).y - browEdge)) / half, 10.0f);
  float across = toNose, up = toBrow;
  if (reach != kWidest) {
    // Either the fixed limit or nine tenths of the room, so this ring stays inside the widest one.
    // A toNose of 1.33 gives 1.1, and one of 1.0 gives 0.9.
    across = toNose > 1.1f ? 1.1f : 0.9f * toNose;
    up = toBrow > 0.55f ? 0.55f : 0.9f * toBrow;
  }
  // Three tenths of the wide ring, not of the widest: 1.1 becomes 0.33.
  if (reach == kClose) across *= 0.3f, up *= 0.3f;

  EyeRing ring;
  for (int i = 0; i < 12; ++i) {
    // Points 0 to 6 are the upper lid with both corners, so the corners rise along with it. The
    // remaining five go down.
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

// Of the close ring just six points are used, the outer corner and the five of the lower lid;
// above the eye the next ring is the wide one.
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

// Puts the cross of the catch light in front, which fixes the later positions: nine points of
// cross and box, then the twelve of the eye's edge from 9 on, then the landmarks of the iris from
// 21 on, whose centre is kPupil at 22.
AnchorPoints FaceAnchors::eyelight(int side) const {
  const OutlinePoints iris = landmarks_.subspan(kIrises[side], 3);
  PointF centre = placeOf(iris[1]);
  if (setting_.isVideo) {
    const auto [upper, lower] = std::minmax({view_(placeOf(iris[0])).y, view_(placeOf(iris[2])).y});
    const PointF place = view_(centre);
    // Goes halfway from the centre to a height one third down between the iris's two side points.
    // With these at 100 and 106 that height is 102, and a centre at 104 rises to 103.
    centre = placeOf(inPicture({place.x, (place.y + (2 * upper + lower) / 3) / 2}));
  }
  const PointF way = placeOf(iris[2]) - placeOf(iris[0]);
  // The smaller distance, so that the circle doesn't pass the nearer edge of the iris. For the
  // iris itself the larger one is taken, to cover all of it.
  const float radius = std::min(length(centre - placeOf(iris[0])), length(placeOf(iris[2]) - centre));
  const PointF aside = way * (radius / std::max(length(way), 1e-3f));
  AnchorPoints anchors = irisCross(pixelOf(centre - aside), pixelOf(centre), pixelOf(centre + aside), radius);
  append(anchors, partOf(landmarks_, kEyes[side]));
  append(anchors, iris);
  return anchors;
}

AnchorPoints FaceAnchors::iris(int side) const {
  const OutlinePoints iris = landmarks_.subspan(kIrises[side], 3);
  const PointF centre = placeOf(iris[1]);
  const float radius = std::max(length(centre - placeOf(iris[0])), length(placeOf(iris[2]) - centre));
  AnchorPoints anchors = irisCross(iris[0], iris[1], iris[2], radius);
  // Just the five points of the cross are measured, without the corners of the first box;
  // otherwise the margins would be added to that box.
  append(anchors, boxAlong(std::span(anchors).first(5), iris[0], iris[2], {0.2f, 0.2f, 0.2f, 0.2f}));
  append(anchors, partOf(landmarks_, kEyes[side]));
  append(anchors, ringAround(side, kClose));
  return anchors;
}

AnchorPoints FaceAnchors::cheeks(int) const {
  AnchorPoints anchors;
  append(anchors, landmarks_.subspan(0, 7));
  // The contour's points 7 to 11 are left out, so the chin plays no part here or in the box below.
  append(anchors, landmarks_.subspan(12, 7));
  anchors.push_back(middle(kMouthCorners[0], kGapCorners[0]));
  // The wing of the nose, around the eye, and the brow.
  for (const int point : {66, 39, 48, 45, 42, 22}) anchors.push_back(landmarks_[point]);
  anchors.push_back(middle(kMouthCorners[1], kGapCorners[1]));
  for (const int point : {71, 51, 60, 57, 54, 31, 29, 24}) anchors.push_back(landmarks_[point]);

  std::vector<PointF> places = {upright(kBrowMiddles[0]), upright(kBrowMiddles[1])};
  // Counts 0 to 6 and then 12 to 18, the same contour points as above. The middles of the brows
  // give the box its upper reach.
  for (int i = 0; i < 14; ++i) places.push_back(upright(i < 7 ? i : i + 5));
  AnchorPoints corners;
  for (const PointF corner : boxAround(places, 0.1f, 0.1f)) corners.push_back(inPicture(corner));
  // Five points down the left side, then five up the right one.
  appendBetween(anchors, corners[0], corners[1], 5);
  appendBetween(anchors, corners[2], corners[3], 5);
  append(anchors, corners);
  return anchors;
}

// Unless the mouth is at the border, the landmarks pass unchanged. Otherwise points are shifted
// sideways in the upright view, keeping their height, until none beside a corner lies farther out
// than it.
AnchorPoints FaceAnchors::outerLip() const {
  AnchorPoints lip;
  append(lip, partOf(landmarks_, kOuterLip));
  if (!setting_.isMouthAtBorder) return lip;
  constexpr int kFirst = kOuterLip.first, kLeft = kMouthCorners[0], kRight = kMouthCorners[1];
  // Reads the landmarks and not the shifted points, so the order of the moves doesn't matter. If
  // 76 is at 50 and 77 at 47, point 76 moves to 47, and so does a corner at 49.
  const auto x = [&](int point) { return upright(point).x; };
  const auto move = [&](int point, float to) { lip[point - kFirst] = inPicture({to, upright(point).y}); };
  const float left = std::min({x(76), x(77), x(85), x(86)}), right = std::max({x(79), x(80), x(82), x(83)});
  move(76, std::min(x(76), x(77)));
  move(86, std::min(x(85), x(86)));
  move(80, std::max(x(79), x(80)));
  move(82, std::max(x(82), x(83)));
  move(kLeft, std::min(x(kLeft), left));
  move(kRight, std::max(x(kRight), right));
  return lip;
}

AnchorPoints FaceAnchors::mouth(int) const {
  AnchorPoints anchors;
  append(anchors, partOf(landmarks_, kOuterLip));
  appendInnerLip(anchors, landmarks_);
  return anchors;
}

AnchorPoints FaceAnchors::lips(int) const {
  AnchorPoints anchors = outerLip();
  // Keeps its own copy of the outer edge, after any shifting, so the points above and below stand
  // in line with the lip as it is used.
  const auto column = [&, lip = anchors](int landmark) { return view_(placeOf(lip[landmark - kOuterLip.first])).x; };
  appendInnerLip(anchors, landmarks_);
  std::vector<PointF> places;
  for (int i = kOuterLip.first; i < kInnerLip.end; ++i) places.push_back(upright(i));
  const Corners box = boxAround(places, 0.2f, 0.2f);
  // Three along the bottom from left to right, then three along the top from right to left.
  for (const int below : {86, 84, 82}) anchors.push_back(inPicture({column(below), box[1].y}));
  for (const int above : {80, 78, 76}) anchors.push_back(inPicture({column(above), box[0].y}));
  for (const PointF corner : box) anchors.push_back(inPicture(corner));
  return anchors;
}

AnchorPoints FaceAnchors::hairline() const {
  const HairlineScale forehead = hairlineScale(landmarks_, view_);
  // The curve peaks at the set height, and its two neighbours take their height from a share that
  // is smaller by 0.05.
  const PointF top = view_(forehead.at(setting_.hairline)), aside = view_(forehead.at(setting_.hairline - 0.05f));
  const auto between = [&](int end) { return inPicture({(upright(end).x + top.x) / 2, aside.y}); };
  const std::array<Pixel, 5> line = {landmarks_[kTemples[0]], between(kTemples[0]), inPicture(top),
                                     between(kTemples[1]), landmarks_[kTemples[1]]};
  std::array<Pixel, 16> samples;
  // A failure is thrown as std::bad_alloc and passes through wholeFace to its caller.
  if (!sampleCurve(nullptr, line, std::span<Pixel>(samples)).ok()) throw std::bad_alloc();
  // Fifteen points, whatever the face, as the first of the sixteen samples is dropped.
  return {samples.begin() + 1, samples.end()};
}

// Along the bridge of the nose, which lies nearer to the side that is turned away.
AnchorPoints FaceAnchors::noseLine() const {
  constexpr float kNone = 1e-6f;
  const float left = std::max(upright(kNoseBase[0]).x - upright(kNoseWings[0]).x, 0.0f);
  const float right = std::max(upright(kNoseWings[1]).x - upright(kNoseBase[1]).x, 0.0f);
  // Compares how wide the nose shows on either side of its base. The tiny addend keeps a hidden
  // right side from dividing by zero; the share then becomes huge and the line moves to the right
  // points.
  const float share = left / (right + kNone);
  const auto between = [&](const int(&sides)[2]) {
    const PointF l = upright(sides[0]), r = upright(sides[1]);
    // A weighted mean across. Widths of 6 and 12 give a share of 0.5, and between 40 and 70 the
    // line lies at (40 + 35) / 1.5 = 50, nearer to the narrower side.
    return inPicture({(l.x + share * r.x) / (1 + share + kNone), (l.y + r.y) / 2});
  };
  return {between(kUpperNose), between(kNoseRootSides), landmarks_[kNoseRoot], between(kLowerNose)};
}

AnchorPoints FaceAnchors::wholeFace(int) const {
  const AnchorPoints hairline = this->hairline();
  AnchorPoints anchors = hairline;
  append(anchors, partOf(landmarks_, kContour));
  anchors.push_back(landmarks_[kOuterBrows[0]]);
  // The lower edges of the brows, from their inner ends, which are joined to the nose; then the eyes.
  constexpr PointRange kUnderLeftBrow = {kInnerBrows[0] + 1, kLeftBrow.end},
                       kUnderRightBrow = {kOuterBrows[1], kRightBrow.end};
  anchors.push_back(middle(kUnderLeftBrow.first, kNoseRootSides[0]));
  append(anchors, partOf(landmarks_, kUnderLeftBrow));
  anchors.push_back(middle(kUnderRightBrow.end - 1, kNoseRootSides[1]));
  append(anchors, partOf(landmarks_, kUnderRightBrow));
  for (const int point : {39, 42, 45, 46, 47, 48, 49, 50, 51, 54, 57, 58, 59, 60, 61, 62})
    anchors.push_back(landmarks_[point]);
  append(anchors, partOf(landmarks_, kNose));
  // The edge of the lips, without its smaller bends.
  for (const int point : {75, 77, 78, 79, 81, 84}) anchors.push_back(landmarks_[point]);
  // Four points more for a photo than for a video, so the two lists can't be matched with each
  // other.
  if (!setting_.isVideo) append(anchors, noseLine());

  std::vector<PointF> places;
  // The hairline goes into the box as well, since it may lie above every contour point.
  for (const Pixel point : hairline) places.push_back(view_(placeOf(point)));
  for (int i = 0; i < kContour.end; ++i) places.push_back(upright(i));
  AnchorPoints corners;
  for (const PointF corner : boxAround(places, 0.1f, 0.25f)) corners.push_back(inPicture(corner));
  // The corners run from left top downwards, so sides 0 and 2 are the upright ones and get six
  // points, the others four. That makes 20, and the corners come last.
  for (int i = 0; i < 4; ++i) appendBetween(anchors, corners[i], corners[(i + 1) % 4], i % 2 == 0 ? 6 : 4);
  append(anchors, corners);
  return anchors;
}

}  // namespace kelo
