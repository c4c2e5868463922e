#include "engines/face_shape/reshape.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engines/face_shape/bearable_levels.h"
#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/frame_bounds.h"
#include "engines/face_shape/mesh_points.h"
#include "engines/face_shape/upright.h"

namespace kelo {
namespace {

// The Delaunay triangulation of the standard face with edges along contour, rings, brows, eyes, nose and lips; from the
// features outward.
constexpr uint32_t kTriangles[] = {
#include "engines/face_shape/triangles.inc"
};
static_assert(std::size(kTriangles) == 3 * 354);

// Landmarks that lie on or between the triangles' corners: those of the inner lips, the irises and the nose's middle.
constexpr int kCarriedPoints[] = {87, 91, 95, 96, 97, 98, 99, 100, kNoseRoot, kNoseTip};

// Where features would turn a triangle over, as on heads that are seen from the side, its corners move more alike: just
// so much that a part of its area is left.
void unfold(const MeshPoints& from, ShapePoints& to) {
  constexpr int kSweeps = 20;  // neighbours may be turned over by what helps a triangle
  constexpr float kLeastLeft = 0.05f;
  bool isFolded = true;
  for (int sweep = 0; isFolded && sweep < kSweeps; ++sweep) {
    isFolded = false;
    for (size_t i = 0; i < std::size(kTriangles); i += 3) {
      const uint32_t* corners = &kTriangles[i];
      if (std::any_of(corners, corners + 3, [&](uint32_t corner) { return corner >= to.size(); })) continue;
      std::array<PointF, 3> before, after, moves;
      for (int k = 0; k < 3; ++k) {
        before[k] = from[corners[k]];
        after[k] = to[corners[k]];
        moves[k] = after[k] - before[k];
      }
      const float area = doubleArea(before[0], before[1], before[2]);
      const float left = doubleArea(after[0], after[1], after[2]);
      if (area <= 0 || left >= kLeastLeft * area) continue;
      isFolded = true;
      // With a share of the moves, the area is area + share * slope + share^2 * square.
      const float square = doubleArea(moves[0], moves[1], moves[2]), slope = left - area - square;
      const float excess = (1 - kLeastLeft) * area;
      const float share = 2 * excess / (std::sqrt(std::max(0.0f, slope * slope - 4 * square * excess)) - slope);
      const PointF mean = (moves[0] + moves[1] + moves[2]) * (1.0f / 3);
      for (int k = 0; k < 3; ++k) to[corners[k]] = before[k] + mean + (moves[k] - mean) * share;
    }
  }
}

// What the other faces of a frame mean for one.
struct Company {
  bool isAlone = true;
  bool isFirst = true;
  float largestHead = 0;  // of those that are to shrink
};

float sizeOf(const Face& face) { return length(placeOf(face.points[kChin]) - placeOf(face.points[kNoseRoot])); }

// Small heads beside large ones keep their size, and so do those around which the frame has no room to follow.
float shrinking(const Face& face, const Company& company, const MeshPoints& points, const Upright& upright,
                const ShapeFrame& frame) {
  float room = 1;
  for (int i = kInnerRing.first; i < kInnerRing.end; ++i) {
    const PointF ring = upright.inPicture(points[i]);
    room = std::min(
        {room, ring.x / frame.width, 1 - ring.x / frame.width, ring.y / frame.height, 1 - ring.y / frame.height});
  }
  return along({{-0.28f, 0}, {0.07f, 1}}, room) *
         along({{0.55f, 0}, {0.7f, 0.1f}, {0.8f, 0.5f}, {0.9f, 1}}, sizeOf(face) / company.largestHead);
}

Deformation reshape(const ShapedFace& shaped, const ShapeFrame& frame, const Company& company) {
  std::array<PointF, kFacePoints> outline;
  std::ranges::transform(shaped.face.outline(), outline.begin(), placeOf);
  const FrameBounds bounds(frame.width, frame.height);
  const PointF centre = bounds.middleOf(outline);
  const Upright upright(outline);
  const FaceTurn turn(outline);
  std::ranges::transform(outline, outline.begin(), upright);
  const MeshPoints points = meshPointsOf(outline, !company.isAlone && !frame.isVideo);

  ShapeLevels levels = bearableLevels(shaped, turn, frame);
  if (levels.smallHead != 0) levels.smallHead *= shrinking(shaped.face, company, points, upright, frame);
  UprightFace face = {{}, turn};
  std::copy_n(points.begin(), face.points.size(), face.points.begin());
  for (const ShapeFeature& feature : shapeFeatures()) {
    const float level = levels.*feature.level;
    if (level == 0) continue;
    ShapePoints moved = face.points;
    feature.move(face, level / kFullLevel * (frame.isVideo ? feature.inVideo : 1), moved);
    face.points = moved;
  }
  unfold(points, face.points);

  Deformation deformation = {.triangles = kTriangles, .headPoints = kForehead.end};
  for (size_t i = 0; i < points.size(); ++i) {
    const PointF moved = i < face.points.size() ? face.points[i] : points[i];
    bounds.add(deformation, centre, upright.inPicture(points[i]), upright.inPicture(moved));
  }
  // Renderers draw one mesh over the other: only the first may cover the whole frame.
  bounds.addCorners(deformation, upright, company.isFirst);
  for (const int i : kCarriedPoints) deformation.to[i] = deformation(deformation.from[i]);
  return deformation;
}

}  // namespace

bool isSeen(const Face& face) {
  return face.hasIrises() && std::ranges::any_of(face.outline(), [](OutlinePoint p) { return p.x > 0 || p.y > 0; });
}

std::vector<ShapedFace> facesToShape(Faces faces, const ShapeSettings& settings) {
  std::vector<ShapedFace> shaped;
  for (size_t i = 0; i < std::min(faces.size(), settings.faces.size()); ++i)
    if (isSeen(faces[i])) shaped.push_back({faces[i], settings.faces[i].levels});
  return shaped;
}

std::vector<Deformation> reshape(std::span<const ShapedFace> faces, const ShapeFrame& frame) {
  Company company = {.isAlone = faces.size() == 1};
  for (const auto& [face, levels] : faces)
    if (levels.smallHead != 0) company.largestHead = std::max(company.largestHead, sizeOf(face));
  std::vector<Deformation> deformations;
  for (const ShapedFace& face : faces) {
    deformations.push_back(reshape(face, frame, company));
    company.isFirst = false;
  }
  return deformations;
}

}  // namespace kelo
