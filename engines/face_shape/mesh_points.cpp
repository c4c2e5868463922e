#include "engines/face_shape/mesh_points.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engines/face_shape/smooth_line.h"

namespace kelo {
namespace {

// Moves the contour outward where it cuts through a feature, as outlines of faces turned aside do: triangles would fold
// over there.
void encloseFeatures(MeshPoints& points) {
  constexpr float kMargin = 2;
  for (int feature = kContour.end; feature < kInnerLip.end; ++feature) {
    const auto [x, y] = points[feature];
    for (const int side : {-1, 1}) {
      const int temple = side < 0 ? kContour.first : kContour.end - 1;
      for (int i = temple; i != kChin; i -= side) {
        PointF &above = points[i], &below = points[i - side];
        if (y >= below.y || (y < above.y && i != temple)) continue;
        const float share = std::clamp((y - above.y) / std::max(below.y - above.y, 1.0f), 0.0f, 1.0f);
        const float line = above.x + (below.x - above.x) * share;
        const float beyond = std::max(side * (x - line) + kMargin, 0.0f) * static_cast<float>(side);
        above.x += beyond;
        below.x += beyond;
        break;
      }
    }
  }
}

// Outlines of closed mouths may have the lips' edges crossed.
void closeLips(MeshPoints& points) {
  for (const auto& [upper, lower] : {std::pair(88, 94), {89, 93}, {90, 92}}) {
    if (points[upper].y <= points[lower].y) continue;
    points[upper] = points[lower] = (points[upper] + points[lower]) * 0.5f;
  }
}

// The line over the forehead, from temple to temple, as high as the face's other parts suggest.
void addForehead(MeshPoints& points, bool isVideo) {
  const PointF left = points[kContour.first], right = points[kContour.end - 1];
  std::array<PointF, kForehead.end - kForehead.first + 1> line;
  if (isVideo) {
    // The chin and the jaw mirrored at the line between the temples: they are steadier than brows.
    const PointF middle = (left + right) * 0.5f;
    const auto mirrored = [&](int i, float share) { return points[i] + (middle - points[i]) * share; };
    sampleLine({left, mirrored(13, 1.85f), mirrored(kChin, 1.7f), mirrored(5, 1.85f), right}, line);
  } else {
    const float brow = points[21].y, nose = points[68].y;
    const float ofLeft = std::abs(nose - brow), ofBoth = std::abs(nose - (brow + points[32].y) / 2);
    const float middle = (points[45].x + points[51].x + points[24].x + points[29].x) / 4;
    sampleLine({left,
                {(2 * left.x + middle) / 3, brow - 0.65f * ofLeft},
                {middle, brow - 0.8f * ofBoth},
                {(2 * right.x + middle) / 3, brow - 0.65f * ofBoth},
                right},
               line);
  }
  std::copy(line.begin() + 1, line.end(), points.begin() + kForehead.first);
  // It leaves the temples upright.
  points[kForehead.first].x = (2 * left.x + line[2].x) / 3;
  points[kForehead.end - 1].x = (2 * right.x + line[14].x) / 3;
}

}  // namespace

MeshPoints meshPointsOf(std::span<const PointF> outline, bool isVideo, bool amongOthers) {
  MeshPoints points;
  std::copy_n(outline.begin(), kFacePoints, points.begin());
  closeLips(points);
  encloseFeatures(points);
  addForehead(points, isVideo);

  std::array<PointF, kInnerRing.end - kInnerRing.first> line;
  const auto forehead = std::copy_n(points.begin(), kContour.end, line.begin());
  std::copy(points.begin() + kForehead.first, points.begin() + kForehead.end, forehead);
  PointF centre;
  for (const PointF& point : line) centre = centre + point * (1 / static_cast<float>(line.size()));

  const float width = amongOthers && !isVideo ? 0.7f : 1.0f;
  for (size_t i = 0; i < line.size(); ++i) {
    const PointF way = (line[i] - centre) * width;
    // Hair lies over the forehead.
    const float overHair = i < kContour.end ? 0.4f : 0.68f;
    points[kInnerRing.first + i] = line[i] + PointF{0.4f * way.x, overHair * way.y};
    points[kOuterRing.first + i] = centre + way * 2.4f;
  }
  return points;
}

}  // namespace kelo
