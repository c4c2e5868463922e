/*
 * Builds matching point lists for the standard face and for a face in a frame. Both go through the
 * same one-argument meshPoints(), so that a point has the same index in the template mesh and in
 * the list for a real face.
 */
#include "engines/skin_color/common/face_mesh.h"

#include "face_model/face_outline.h"
#include "face_model/standard_face.h"

namespace kelo {
namespace {

// Without the mouth's inner edge, which lies on itself when the mouth is closed: no template shows it.
std::vector<OutlinePoint> meshPoints(OutlinePoints landmarks) {
  const FullOutline full = fullOutline(landmarks);
  // Points behind the inner lip move up to close the gap, so indices of the full outline no longer
  // hold from there on.
  std::vector<OutlinePoint> points(full.begin(), full.begin() + kInnerLip.first);
  points.insert(points.end(), full.begin() + kInnerLip.end, full.end());
  return points;
}

TemplateMesh makeStandardMesh() {
  std::vector<OutlinePoint> landmarks;
  for (const PointF point : kStandardFace) landmarks.push_back({static_cast<int>(point.x), static_cast<int>(point.y)});
  return TemplateMesh(meshPoints(landmarks));
}

}  // namespace

const TemplateMesh& standardFaceMesh() {
  // Built once, at the first call; the reference stays valid afterwards.
  static const TemplateMesh mesh = makeStandardMesh();
  return mesh;
}

std::vector<OutlinePoint> meshPoints(OutlinePoints landmarks, int frameWidth, int frameHeight, int maskWidth,
                                     int maskHeight) {
  std::vector<OutlinePoint> points = meshPoints(landmarks);
  for (OutlinePoint& point : points) {
    // The product is taken in 64 bits so that it cannot overflow: x = 600 in a frame 1200 wide
    // falls on 128 in a mask 256 wide. The frame's sides must not be 0.
    point.x = static_cast<int>(int64_t{point.x} * maskWidth / frameWidth);
    point.y = static_cast<int>(int64_t{point.y} * maskHeight / frameHeight);
  }
  return points;
}

}  // namespace kelo
