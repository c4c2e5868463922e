/*
 * Makes the masks of a mouth by laying small drawn templates over the face's outline. Each
 * template is drawn and feathered once, in the pixels of a MouthShape, and keeps a mesh of
 * triangles that ties it to the twenty points of the mouth. findMouth takes those points from the
 * outline, places the mouth's rectangle around them and lays the templates into it one by one.
 * Only the mask of the whole lips has a shape of its own for a closed mouth.
 */
#include "engines/face_beauty/lips/mouth.h"

#include <algorithm>
#include <array>

#include "engines/face_beauty/common/placed_part.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

// One run of the outline, which needs the inner lip to follow right after the outer one: 12 + 8 =
// 20 points.
constexpr int kFirstPoint = kOuterLip.first, kPoints = kInnerLip.end - kOuterLip.first;
constexpr int kFade = 3;  // pixels of a template to both sides of a lip's edge

// Twelve points around the lips, from the left corner over the upper lip, and eight around what lies between them.
struct MouthShape {
  // The size is in the template's own pixels, and the points are in the same ones.
  int width, height;
  std::array<Pixel, kPoints> points;
  std::span<const uint32_t> triangles;
};

// Three indices make a triangle. 0 to 19 are points of the MouthShape; 20 to 23 go past them and
// stand around the mouth, 20 at the upper left, 21 at the lower left, 22 at the lower right and 23
// at the upper right. The triangles between points 13 to 15 and 17 to 19 cover the gap, so it
// stretches with the mouth.
constexpr std::array<uint32_t, 3 * 42> kOpenMesh = {
    22, 6,  23, 6,  5,  23, 5,  4,  23, 4,  20, 23, 0,  1,  12, 11, 0,  12, 1,  2,  13, 6,  7,  16, 15, 5,
    16, 5,  6,  16, 14, 15, 17, 15, 16, 17, 16, 7,  17, 7,  8,  17, 14, 3,  15, 3,  4,  15, 4,  5,  15, 9,
    10, 18, 11, 12, 19, 12, 13, 19, 13, 14, 19, 14, 18, 19, 18, 10, 19, 10, 11, 19, 14, 17, 18, 17, 8,  18,
    8,  9,  18, 13, 2,  14, 2,  3,  14, 12, 1,  13, 21, 9,  22, 9,  8,  22, 8,  7,  22, 7,  6,  22, 3,  2,
    4,  11, 10, 21, 10, 9,  21, 20, 0,  21, 0,  11, 21, 4,  2,  20, 2,  1,  20, 1,  0,  20};
// It leaves out the lower inner edge, which lies on the upper one.
constexpr std::array<uint32_t, 3 * 36> kClosedMesh = {
    2,  1, 20, 1, 12, 20, 12, 0,  20, 11, 10, 21, 10, 9, 21, 20, 0, 21, 0,  11, 21, 22, 6, 23, 6, 5,  23,
    5,  4, 23, 4, 2,  23, 2,  20, 23, 1,  11, 12, 11, 0, 12, 1,  2, 13, 10, 11, 13, 11, 1, 13, 3, 4,  14,
    8,  9, 14, 9, 10, 14, 10, 13, 14, 13, 2,  14, 2,  3, 14, 4,  5, 15, 5,  7,  15, 7,  8, 15, 8, 14, 15,
    14, 4, 15, 5, 6,  16, 7,  5,  16, 21, 9,  22, 9,  8, 22, 8,  7, 22, 7,  16, 22, 16, 6, 22, 3, 2,  4};

constexpr MouthShape kOpen = {
    144,
    113,
    {{{23, 44}, {39, 34}, {57, 26}, {71, 31}, {85, 25}, {105, 37}, {122, 47}, {113, 65}, {100, 83}, {74, 91},
      {47, 85}, {30, 66}, {25, 46}, {42, 44}, {68, 45}, {98, 44},  {118, 48}, {95, 58},  {70, 66},  {42, 57}}},
    kOpenMesh};
// Points 17, 18 and 19 repeat 15, 14 and 13, so the gap has no area and the two lips are drawn up
// to a common edge.
constexpr MouthShape kClosed = {
    247,
    87,
    {{{42, 25}, {80, 26}, {106, 22}, {125, 31}, {141, 23}, {174, 26}, {205, 24}, {180, 46}, {157, 58}, {126, 66},
      {92, 57}, {68, 45}, {48, 26},  {86, 39},  {124, 45}, {163, 37}, {197, 28}, {163, 37}, {124, 45}, {86, 39}}},
    kClosedMesh};

// A lip between its outer and its inner edge, both from the left corner of the mouth to the right one: points of a
// MouthShape.
struct Lip {
  // The outer edge has a point more at each end: outer[i + 1] lies across from inner[i], which
  // drawBand relies on.
  std::array<int, 7> outer;
  std::array<int, 5> inner;
};
constexpr Lip kUpper = {{0, 1, 2, 3, 4, 5, 6}, {12, 13, 14, 15, 16}};
// The lower lip's points are numbered from right to left, so they are listed backwards here to
// start at the left corner like the upper ones.
constexpr Lip kLower = {{0, 11, 10, 9, 8, 7, 6}, {12, 19, 18, 17, 16}};

PointF pointOf(const MouthShape& shape, int i) {
  return {static_cast<float>(shape.points[i].x), static_cast<float>(shape.points[i].y)};
}

void drawLips(Plane mask, const MouthShape& shape) {
  // Each lip is filled as an outline of its own, which leaves the gap between them empty.
  for (const Lip& lip : {kUpper, kLower}) {
    Path path;
    for (const int i : lip.outer) path.push_back(pointOf(shape, i));
    // Back from right to left, so that the outline closes without crossing itself.
    for (auto i = lip.inner.rbegin(); i != lip.inner.rend(); ++i) path.push_back(pointOf(shape, *i));
    fill(mask, path);
  }
}

// Along a lip, over a part of its height; the inner edge is at 0.
void drawBand(Plane mask, const MouthShape& shape, const Lip& lip, float from, float to, uint8_t strength) {
  Path band, outerEdge;
  for (size_t i = 0; i < lip.inner.size(); ++i) {
    // From the inner edge to the outer one, so from and to are shares of the lip's height. In the
    // middle of the open lower lip, {70, 66} and {74, 91}, the gloss reaches from 66 + 0.1 * 25 =
    // 68.5 down to 66 + 0.65 * 25 = 82.25.
    const PointF inner = pointOf(shape, lip.inner[i]), across = pointOf(shape, lip.outer[i + 1]) - inner;
    band.push_back(inner + across * from);
    outerEdge.push_back(inner + across * to);
  }
  band.insert(band.end(), outerEdge.rbegin(), outerEdge.rend());
  fill(mask, band, strength);
}

// Wrinkles end before the dark line between the lips.
constexpr float kWrinklesFrom = 0.25f;
void drawUpperWrinkles(Plane mask, const MouthShape& shape) { drawBand(mask, shape, kUpper, kWrinklesFrom, 1, 206); }
void drawLowerWrinkles(Plane mask, const MouthShape& shape) { drawBand(mask, shape, kLower, kWrinklesFrom, 1, 239); }
void drawGloss(Plane mask, const MouthShape& shape) { drawBand(mask, shape, kLower, 0.1f, 0.65f, 255); }

FaceTemplate lipTemplate(const MouthShape& shape, void (*draw)(Plane mask, const MouthShape& shape)) {
  // The template gets views of the shape's points and triangles, which last because the shapes are
  // constants. The callback refers to the parameter draw, so it has to run before this function
  // returns.
  return FaceTemplate({.width = shape.width,
                       .height = shape.height,
                       .face = shape.points,
                       .anchors = inPartBox,
                       .triangles = shape.triangles},
                      [&](Plane canvas) {
                        draw(canvas, shape);
                        feather(canvas, kFade);
                      });
}

float distance(Pixel a, Pixel b) { return length(placeOf(a) - placeOf(b)); }

// Whether something shows between the lips.
bool isOpen(OutlinePoints outline, float width) {
  // Wide mouths have a fixed limit, narrow ones a share of their width: at 75 pixels a gap of
  // about 4.7 is enough, and from 13 * 16 = 208 pixels on it takes 13.
  return distance(outline[kGapTop], outline[kGapBottom]) >= std::min(13.0f, width / 16);
}

}  // namespace

Status findMouth(void* pool, OutlinePoints outline, int frameWidth, int frameHeight, Mouth& mouth) {
  KELO_TIME_STAGE(imageLog, "get lip warp mask");
  // Drawn at the first call and shared by all later ones. The bands for wrinkles and gloss use the
  // open shape for closed mouths, too.
  static const FaceTemplate open = lipTemplate(kOpen, drawLips), closed = lipTemplate(kClosed, drawLips),
                            upper = lipTemplate(kOpen, drawUpperWrinkles),
                            lower = lipTemplate(kOpen, drawLowerWrinkles), gloss = lipTemplate(kOpen, drawGloss);
  // Counted from 0, as the points of a MouthShape are. The corners and the gap below are still
  // looked up in the whole outline.
  const OutlinePoints points = outline.subspan(kFirstPoint, kPoints);
  const PlacedPart placed(points, frameWidth, frameHeight);
  mouth.rect = placed.rect();
  mouth.width = distance(outline[kMouthCorners[0]], outline[kMouthCorners[1]]);
  // This is a success, too, with the rectangle and the width already set, so callers have to look
  // whether there are masks.
  if (placed.isTooSmall()) return {};
  // The first failure ends the work; masks laid before it stay in the mouth.
  Status status = placed.lay(pool, isOpen(outline, mouth.width) ? open : closed, mouth.lips);
  if (status.ok()) status = placed.lay(pool, upper, mouth.upper);
  if (status.ok()) status = placed.lay(pool, lower, mouth.lower);
  if (status.ok()) status = placed.lay(pool, gloss, mouth.gloss);
  return status;
}

}  // namespace kelo
