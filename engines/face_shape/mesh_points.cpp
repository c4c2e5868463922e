#include "engines/face_shape/mesh_points.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engines/face_shape/outline.h"
#include "engines/face_shape/smooth_line.h"
#include "face_model/face_turn.h"
#include "imagelib/base/level_curve.h"

namespace kelo {
namespace {

void shift(MeshPoints& points, PointRange part, float way) {
  for (int i = part.first; i < part.end; ++i) points[i].x += way;
}

// From the side, the half that is turned away is seen so narrow that it needs more room to move in.
void widenFarHalf(MeshPoints& points) {
  const std::span outline(points.data(), kFacePoints);
  const FaceTurn turn(outline);
  if (turn.cheeks == 1) return;
  PointF centre;
  for (const PointF& point : outline) centre = centre + point * (1.0f / kFacePoints);
  const float share = 0.15f * rising(turn.aside(), 5, 1.2);
  const int temple = kTemples[turn.cheeks > 1];
  for (int i = std::min(temple, kChin); i <= std::max(temple, kChin); ++i)
    points[i] = points[i] + (points[i] - centre) * (i == kChin ? share / 2 : share);
}

// Features of a turned face that cut through its contour move inwards, each as a whole.
void keepFeaturesInside(MeshPoints& points) {
  struct Edge {
    PointRange feature;
    int side;  // -1 at the left
    int outermost;
    PointRange contour;  // beside it
  };
  constexpr float kMargin = 2;
  for (const auto& [feature, side, outermost, contour] : {Edge{kLeftBrow, -1, kOuterBrows[0], {0, 1}},
                                                          {kRightBrow, 1, kOuterBrows[1], {18, 19}},
                                                          {kLeftEye, -1, kOuterEyeCorners[0], {0, 3}},
                                                          {kRightEye, 1, kOuterEyeCorners[1], {16, 19}},
                                                          {kNose, -1, kNoseWings[0], {2, 5}},
                                                          {kNose, 1, kNoseWings[1], {14, 17}}}) {
    const auto outwards = [&, side = static_cast<float>(side)](int i) { return side * points[i].x; };
    float end = outwards(outermost) + kMargin, edge = outwards(contour.first);
    for (int i = feature.first; i < feature.end; ++i) end = std::max(end, outwards(i));
    for (int i = contour.first; i < contour.end; ++i) edge = std::min(edge, outwards(i));
    shift(points, feature, static_cast<float>(-side) * std::max(end - edge, 0.0f));
  }
}

// The same for the mouth, beside which the jaw runs aslant.
void keepMouthInside(MeshPoints& points) {
  const bool isLeftAway = FaceTurn({points.data(), kFacePoints}).cheeks < 1;
  const float side = isLeftAway ? -1 : 1;
  float beyond = 0;
  for (const int i : {kJawSides[1], kJawCorners[1]}) {
    const PointF above = points[isLeftAway ? opposite(i) : i];
    const PointF below = points[isLeftAway ? opposite(i - 1) : i - 1];
    for (int lip = kOuterLip.first; lip < kInnerLip.end; ++lip) {
      const auto [x, y] = points[lip];
      if (y <= above.y || y >= below.y) continue;
      beyond = std::max(beyond, side * (x - above.x - (below.x - above.x) * (y - above.y) / (below.y - above.y)));
    }
  }
  if (beyond > 0)
    shift(points, {kOuterLip.first, kInnerLip.end},
          -side * std::min(beyond + 1, std::abs(points[kJawSides[1]].x - points[kJawSides[0]].x) / 4));
}

// Moves the contour outward where it still cuts through a feature: triangles would fold over there.
void encloseFeatures(MeshPoints& points) {
  constexpr float kMargin = 2;
  for (int feature = kContour.end; feature < kInnerLip.end; ++feature) {
    const auto [x, y] = points[feature];
    for (const int side : {-1, 1}) {
      const int temple = kTemples[side > 0];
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
  for (int i = -1; i <= 1; ++i) {
    PointF &upper = points[kGapTop + i], &lower = points[kGapBottom - i];
    if (upper.y > lower.y) upper = lower = (upper + lower) * 0.5f;
  }
}

// The line over the forehead, from temple to temple, as high as the face's other parts suggest.
void addForehead(MeshPoints& points, bool isVideo) {
  const PointF left = points[kTemples[0]], right = points[kTemples[1]];
  std::array<PointF, kForehead.end - kForehead.first + 1> line;
  if (isVideo) {
    // The chin and the jaw mirrored at the line between the temples: they are steadier than brows.
    const PointF middle = (left + right) * 0.5f;
    const auto mirrored = [&](int i, float share) { return points[i] + (middle - points[i]) * share; };
    sampleLine({left, mirrored(kJawSides[1], 1.85f), mirrored(kChin, 1.7f), mirrored(kJawSides[0], 1.85f), right},
               line);
  } else {
    const float brow = points[kBrowTops[0]].y, nose = points[kNoseBase[0]].y;
    const float ofLeft = std::abs(nose - brow), ofBoth = std::abs(nose - (brow + points[kBrowTops[1]].y) / 2);
    float middle = 0;
    for (const int i : {kInnerEyeCorners[0], kInnerEyeCorners[1], kInnerBrows[0], kInnerBrows[1]})
      middle += points[i].x / 4;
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
  // Videos hand these points out as landmarks, which have to stay where they are seen.
  if (!isVideo) {
    widenFarHalf(points);
    keepFeaturesInside(points);
    keepMouthInside(points);
  }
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
