#include "engines/face_shape/reshape.h"

#include <algorithm>
#include <array>

#include "engines/face_shape/bearable_levels.h"
#include "engines/face_shape/frame_bounds.h"
#include "engines/face_shape/mesh_points.h"
#include "engines/face_shape/upright.h"

namespace kelo {
namespace {

// From the frame's corners inward.
constexpr uint32_t kTriangles[] = {
#include "engines/face_shape/triangles.inc"
};
static_assert(std::size(kTriangles) == 3 * 354);

// Landmarks that lie on or between the triangles' corners: those of the inner lips, the irises and the nose's middle.
constexpr int kCarriedPoints[] = {87, 91, 95, 96, 97, 98, 99, 100, kNoseRoot, kNoseTip};

Deformation reshape(const ShapedFace& shaped, const ShapeFrame& frame, bool amongOthers) {
  std::array<PointF, kFacePoints> outline;
  std::ranges::transform(shaped.face.outline(), outline.begin(), [](OutlinePoint point) {
    return PointF{static_cast<float>(point.x), static_cast<float>(point.y)};
  });
  const Upright upright(outline);
  const FaceTurn turn = turnOf(outline);
  std::ranges::transform(outline, outline.begin(), upright);
  const MeshPoints points = meshPointsOf(outline, amongOthers);

  UprightFace face = {.turn = turn};
  std::copy_n(points.begin(), face.points.size(), face.points.begin());
  const ShapeLevels levels = bearableLevels(shaped, turn, frame);
  for (const ShapeFeature& feature : shapeFeatures()) {
    const float level = levels.*feature.level;
    if (level == 0) continue;
    ShapePoints moved = face.points;
    feature.move(face, level / kFullLevel * (frame.isVideo ? feature.inVideo : 1), moved);
    face.points = moved;
  }

  const FrameBounds bounds(frame.width, frame.height);
  const PointF centre = upright.inPicture(face.middle(kNose));
  Deformation deformation = {.triangles = kTriangles};
  for (size_t i = 0; i < points.size(); ++i) {
    const PointF moved = i < face.points.size() ? face.points[i] : points[i];
    bounds.add(deformation, centre, upright.inPicture(points[i]), upright.inPicture(moved));
  }
  bounds.addCorners(deformation);
  for (const int i : kCarriedPoints) deformation.to[i] = deformation(deformation.from[i]);
  return deformation;
}

}  // namespace

std::vector<ShapedFace> facesToShape(Faces faces, const ShapeSettings& settings) {
  std::vector<ShapedFace> shaped;
  for (size_t i = 0; i < std::min(faces.size(), settings.faces.size()); ++i) {
    // Callers may keep the place of a face that isn't there at the moment, and clear its points.
    const bool isThere = std::ranges::any_of(faces[i].outline(), [](OutlinePoint p) { return p.x > 0 || p.y > 0; });
    if (faces[i].hasIrises() && isThere) shaped.push_back({faces[i], settings.faces[i].levels});
  }
  return shaped;
}

std::vector<Deformation> reshape(std::span<const ShapedFace> faces, const ShapeFrame& frame) {
  const bool amongOthers = faces.size() > 1 && !frame.isVideo;
  std::vector<Deformation> deformations;
  for (const ShapedFace& face : faces) deformations.push_back(reshape(face, frame, amongOthers));
  return deformations;
}

}  // namespace kelo
