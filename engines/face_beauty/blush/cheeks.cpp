/*
 * Fits a soft ellipse, drawn for each cheek on a template face, to the outline of a real face and
 * lays it as a mask. pointsAround chooses the anchors that tie the two together, and their order
 * matters: layBlush relies on the contour's points coming first. Large cheeks are laid at a
 * reduced scale, which is handed back with the mask.
 */
#include "engines/face_beauty/blush/cheeks.h"

#include <algorithm>
#include <array>

#include "face_model/face_template.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

constexpr int kSide = 7;  // points of the contour that a cheek reaches to

// Outline points around a cheek.
struct CheekPoints {
  // Index of the first of kSide consecutive contour points. The right cheek takes the last ones of
  // the contour.
  int firstOfSide;
  int lipCorner, innerLipCorner;
  int nose, innerEyeCorner, outerEyeCorner;
};
constexpr CheekPoints kCheeks[] = {
    {kContour.first, kMouthCorners[0], kGapCorners[0], kNoseWings[0], kInnerEyeCorners[0], kOuterEyeCorners[0]},
    {kContour.end - kSide, kMouthCorners[1], kGapCorners[1], kNoseWings[1], kInnerEyeCorners[1], kOuterEyeCorners[1]}};

// The contour's points are moved outwards, so that no edge of the mesh runs over the cheek.
std::vector<Pixel> pointsAround(OutlinePoints outline, Cheek cheek) {
  const auto& [firstOfSide, lipCorner, innerLipCorner, nose, innerEyeCorner, outerEyeCorner] = kCheeks[cheek];
  // Starts at half the divisor, so that the division by 4 below rounds to the nearest: a sum of
  // 402 gives 101, not 100. The four points are the nose wings and inner eye corners of both
  // sides, so both cheeks share one centre.
  Pixel centre = {2, 2};
  for (const CheekPoints& points : kCheeks)
    for (const int i : {points.nose, points.innerEyeCorner})
      centre = {centre.x + outline[i].x, centre.y + outline[i].y};
  centre = {centre.x / 4, centre.y / 4};

  std::vector<Pixel> points;
  // Each point moves away from the centre by an eighth of its distance. With the centre at x =
  // 200, a point at 120 goes to 110. This can carry it out of the frame.
  for (const auto& [x, y] : outline.subspan(firstOfSide, kSide))
    points.push_back({x + (x - centre.x) / 8, y + (y - centre.y) / 8});
  const Pixel outer = outline[lipCorner], inner = outline[innerLipCorner];
  points.push_back({(outer.x + inner.x + 1) / 2, (outer.y + inner.y + 1) / 2});
  for (const int i : {nose, innerEyeCorner, outerEyeCorner}) points.push_back(outline[i]);
  return points;
}

FaceTemplate blushOn(Cheek cheek) {
  const auto anchors = [=](OutlinePoints outline) { return pointsAround(outline, cheek); };
  return FaceTemplate({.anchors = anchors}, [=](Plane canvas) {
    constexpr PointF kCentre = {132, 258}, kTowardsTemple = {-34, -36};
    // The right cheek mirrors the left one about column 199.5: its centre lies at 399 - 132 = 267,
    // and its axis points to the other side.
    constexpr float kHalfAcross = 34, kMiddle = 399;  // twice the column of the nose
    const bool isLeft = cheek == kLeftCheek;
    fillSoftEllipse(canvas, isLeft ? kCentre : PointF{kMiddle - kCentre.x, kCentre.y},
                    isLeft ? kTowardsTemple : PointF{-kTowardsTemple.x, kTowardsTemple.y}, kHalfAcross);
  });
}

}  // namespace

bool isInPicture(OutlinePoints outline, Cheek cheek, int width, int height) {
  const auto isOutside = [=](const Pixel& point) {
    // The outermost pixels count as outside too: at a width of 100, x has to be from 1 to 98.
    return point.x < 1 || point.y < 1 || point.x >= width - 1 || point.y >= height - 1;
  };
  // One stray point of the seven is tolerated, two are not.
  return std::ranges::count_if(outline.subspan(kCheeks[cheek].firstOfSide, kSide), isOutside) < 2;
}

Status layBlush(void* pool, OutlinePoints outline, Cheek cheek, int width, int height, CheekMask& mask) {
  KELO_TIME_STAGE(imageLog, "    FaceBlush_new CreateWarpedImgByTriSeries1()");
  // Made on the first call and kept. The order has to follow the values of Cheek, which index the
  // array.
  static const std::array templates = {blushOn(kLeftCheek), blushOn(kRightCheek)};
  constexpr int64_t kLargest = 40000;  // pixels, since a blush has no detail
  std::vector<Pixel> points = templates[cheek].pointsOn(outline);
  // Only the contour's points are brought back into the frame, as they were moved outwards; the
  // others stay where the outline has them.
  for (Pixel& point : std::span(points).first(kSide))
    point = {std::clamp(point.x, 0, width - 1), std::clamp(point.y, 0, height - 1)};
  const VRECT box = boxOf(points);
  // The scale doubles until the box is small enough. A box of 600 x 400 has 240000 pixels, 60000
  // at scale 2 and 15000 at scale 4, where it stops. The product is taken in 64 bits, so that a
  // large frame can't overflow it.
  const int64_t area = int64_t{box.right - box.left + 1} * (box.bottom - box.top + 1);
  while (area / (mask.scale * mask.scale) > kLargest) mask.scale *= 2;
  for (Pixel& point : points) point = {point.x / mask.scale, point.y / mask.scale};
  return templates[cheek].lay(pool, points, mask.placed);
}

}  // namespace kelo
