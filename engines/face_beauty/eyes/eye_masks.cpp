/*
 * Finds an eye's rectangle in the frame and builds the masks for its open part, its pupil and its
 * sharpening. A template with both eyes is drawn from fixed outlines, and findEye lays the wanted
 * eye over the twelve outline points of the face. findIris derives the other two masks from that
 * open mask and the iris points, so it must run after findEye has succeeded, with the same outline
 * and eye.
 */
#include "engines/face_beauty/eyes/eye_masks.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engines/face_beauty/common/beauty_log.h"
#include "engines/face_beauty/common/placed_part.h"
#include "imagelib/base/point.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/box_smooth.h"

namespace kelo {
namespace {

constexpr int kEyePoints = 12;

using Triangles = std::array<uint32_t, 3 * 26>;

// The template holds both eyes of one face.
constexpr int kTemplateWidth = 320, kTemplateHeight = 60;
constexpr float kFade = 6;  // pixels around an open eye
// Both lists go from the left corner over the upper lid to the right corner, index 6, and back
// along the lower lid. Point i must match point i of the face's eye, as the meshes name points by
// index.
constexpr Pixel kTemplateEyes[2][kEyePoints] = {{{24, 32},
                                                 {34, 25},
                                                 {46, 20},
                                                 {61, 18},
                                                 {77, 20},
                                                 {90, 26},
                                                 {98, 38},
                                                 {87, 41},
                                                 {74, 43},
                                                 {60, 44},
                                                 {46, 42},
                                                 {34, 38}},
                                                {{219, 38},
                                                 {228, 28},
                                                 {242, 23},
                                                 {258, 22},
                                                 {273, 24},
                                                 {286, 29},
                                                 {295, 37},
                                                 {284, 42},
                                                 {271, 45},
                                                 {257, 46},
                                                 {243, 45},
                                                 {230, 42}}};

// They differ in how they split the open eye.
constexpr Triangles kMeshes[2] = {
    {13, 9,  14, 9,  8,  14, 8, 7,  14, 7,  6,  14, 0,  1,  11, 1, 10, 11, 1,  2,  10, 2,  9,  10, 2,  3,
     9,  3,  8,  9,  3,  4,  8, 4,  7,  8,  4,  5,  7,  5,  6,  7, 14, 6,  15, 6,  5,  15, 5,  4,  15, 4,
     3,  15, 3,  12, 15, 12, 0, 13, 0,  11, 13, 11, 10, 13, 10, 9, 13, 3,  2,  12, 2,  1,  12, 1,  0,  12},
    {13, 9,  14, 9,  8,  14, 8, 7,  14, 7,  6,  14, 0,  1,  11, 1, 2,  11, 2,  10, 11, 2,  3,  10, 3,  9,
     10, 3,  8,  9,  3,  4,  8, 4,  7,  8,  4,  5,  7,  5,  6,  7, 14, 6,  15, 6,  5,  15, 5,  4,  15, 4,
     3,  15, 3,  12, 15, 12, 0, 13, 0,  11, 13, 11, 10, 13, 10, 9, 13, 3,  2,  12, 2,  1,  12, 1,  0,  12}};

float distanceToLine(PointF point, PointF from, PointF to) {
  const PointF way = to - from, offset = point - from;
  // Clamping the share measures to the stretch between the ends and not to the endless line: from
  // (0, 0) to (10, 0), the point (13, 4) has a share of 1.3, is held at 1 and is 5 away, not 4.
  const float share = (offset.x * way.x + offset.y * way.y) / (way.x * way.x + way.y * way.y);
  return length(offset - way * std::clamp(share, 0.0f, 1.0f));
}

// How much of the eye mask a point gets: 1 inside the eye's outline, 0 further than the fade outside it.
float openness(PointF point, OutlinePoints eye) {
  float distance = kFade;
  bool inside = false;
  for (int i = 0, before = kEyePoints - 1; i < kEyePoints; before = i++) {
    const PointF a = placeOf(eye[before]), b = placeOf(eye[i]);
    distance = std::min(distance, distanceToLine(point, a, b));
    // Each edge crossed to the right of the point flips the side, so an odd number means inside.
    // The comparison also leaves out level edges, for which b.y - a.y would be 0.
    if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
      inside = !inside;
  }
  // 3 pixels outside gives 0.5. The distance started at the fade, so this can't fall below 0, and
  // on the outline both cases meet at 1.
  return inside ? 1 : 1 - distance / kFade;
}

void drawEyes(Plane canvas) {
  for (int y = 0; y < canvas.height; ++y)
    for (int x = 0; x < canvas.width; ++x) {
      const PointF point = {static_cast<float>(x), static_cast<float>(y)};
      // The left eye with its fade ends at column 104 and the right one begins at 213, so a split
      // at 160 cuts neither.
      const float open = openness(point, kTemplateEyes[x > kTemplateWidth / 2]);
      canvas.row(y)[x] = saturate<uint8_t>(255 * open + 0.5f);
    }
}

// Mesh indices 0 to 11 are the eye's own points, 12 to 15 the anchors around them.
FaceTemplate templateOf(Eye eye) {
  return FaceTemplate({.width = kTemplateWidth,
                       .height = kTemplateHeight,
                       .face = kTemplateEyes[eye],
                       .anchors = inPartBox,
                       .triangles = kMeshes[eye]},
                      drawEyes);
}

float distance(int dx, int dy) { return length({static_cast<float>(dx), static_cast<float>(dy)}); }

// The pupil's centre inside the eye's rectangle and half the width of the iris.
struct Iris {
  int x, y, radius;

  Iris(OutlinePoints outline, Eye eye, const VRECT& rect) {
    // An iris point outside the rectangle moves to the nearest border pixel, so the centre is a
    // valid place in the masks.
    const auto inside = [&](const Pixel& point) {
      return Pixel{std::clamp(point.x - rect.left, 0, widthOf(rect) - 1),
                   std::clamp(point.y - rect.top, 0, heightOf(rect) - 1)};
    };
    const int first = eye == kLeftOfPicture ? kLeftIris.first : kRightIris.first;
    const Pixel edge = inside(outline[first]), centre = inside(outline[first + 1]),
                otherEdge = inside(outline[first + 2]);
    x = centre.x;
    y = centre.y;
    // Cut to whole pixels before the sum: sides of 10.7 and 9.6 make 19.6, then 19, and a radius
    // of 9.
    const float oneSide = std::trunc(distance(edge.x - x, edge.y - y));
    radius = static_cast<int>(oneSide + distance(otherEdge.x - x, otherEdge.y - y)) / 2;
  }
  int distanceTo(int column, int row) const { return static_cast<int>(distance(column - x, row - y)); }
};

}  // namespace

Status findEye(void* pool, OutlinePoints outline, Eye eye, int frameWidth, int frameHeight, EyeMask& mask) {
  KELO_TIME_STAGE(beautyLog, "get Cur Face mask");
  // Built on the first call and shared by later ones; the language lets only one of several
  // threads build them.
  static const std::array templates = {templateOf(kLeftOfPicture), templateOf(kRightOfPicture)};
  const int first = eye == kLeftOfPicture ? kLeftEye.first : kRightEye.first;
  const PlacedPart placed(outline.subspan(first, kEyePoints), frameWidth, frameHeight);
  mask.rect = placed.rect();
  return placed.isTooSmall() ? Cause::kInvalid : placed.lay(pool, templates[eye], mask.open);
}

Status findIris(void* pool, OutlinePoints outline, Eye eye, const EyeMask& mask, IrisMasks& iris) {
  KELO_TIME_STAGE(beautyLog, "get pupil and sharpen mask");
  constexpr int kSurelyOpen = 250, kOpen = 201, kHalf = 128;
  constexpr int64_t kSoftness = 3;
  const ConstPlane open = plane(*mask.open);
  for (OwnedBlock* part : {&iris.pupil, &iris.sharpen})
    KELO_RETURN_IF_ERROR(part->create(pool, open.width, open.height));

  const Iris place(outline, eye, mask.rect);
  const auto radius = static_cast<float>(place.radius);
  // A radius of 10 makes an edge of the distances 9, 10 and 11. With a radius of 0 there is
  // neither edge nor iris, so the division by it below isn't reached.
  const int edgeFrom = static_cast<int>(0.8f * radius), edgeTo = static_cast<int>(1.2f * radius);
  for (int y = 0; y < open.height; ++y) {
    const uint8_t* covered = open.row(y);
    uint8_t *pupil = plane(*iris.pupil).row(y), *sharpen = plane(*iris.sharpen).row(y);
    for (int x = 0; x < open.width; ++x) {
      const int away = place.distanceTo(x, y);
      const bool inIris = away < place.radius && covered[x] >= kSurelyOpen;
      // At a radius of 10 the centre gets 255 and a pixel 5 away 127.
      pupil[x] = inIris ? static_cast<uint8_t>((1 - static_cast<float>(away) / radius) * 255) : 0;
      // Half strength replaces only covers of 201 and more, so it never raises a weaker one in the
      // fade.
      const bool onEdge = covered[x] >= kOpen && edgeFrom < away && away < edgeTo;
      sharpen[x] = onEdge ? kHalf : covered[x];
    }
  }
  // Smoothed in place, and only once both masks are full, to soften the steps at the iris's rim
  // and the edge band.
  for (OwnedBlock* part : {&iris.pupil, &iris.sharpen})
    KELO_RETURN_IF_ERROR(smoothBox(pool, {}, plane(**part), plane(**part), kSoftness, Quotient::kStepped));
  return {};
}

}  // namespace kelo
