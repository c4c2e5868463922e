// The heads in three dimensions that are found in the picture, as nets over the faces.
#include <cmath>

#include "fenx/beauty/face_reconstruct.h"
#include "imagelib/outline/outline_record.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

PointF inPicture(const FaceMesh& head, uint32_t corner) {
  const Point3 vertex = head.vertices[corner - 1];
  const auto row = [&](int i) {
    const float* p = &head.projection[4 * i];
    return p[0] * vertex.x + p[1] * vertex.y + p[2] * vertex.z + p[3];
  };
  return {row(0) / row(2), row(1) / row(2)};
}

void drawLine(const VImage& picture, PointF from, PointF to) {
  const int steps = static_cast<int>(std::hypot(to.x - from.x, to.y - from.y)) + 1;
  for (int i = 0; i < steps; ++i) {
    const float part = static_cast<float>(i) / static_cast<float>(steps);
    const int x = static_cast<int>(from.x + (to.x - from.x) * part),
              y = static_cast<int>(from.y + (to.y - from.y) * part);
    if (x < 0 || y < 0 || x >= picture.i32Width || y >= picture.i32Height) continue;
    uint8_t* const pixel = plane(picture).row(y) + 3 * x;
    for (int i = 0; i < 3; ++i) pixel[i] = static_cast<uint8_t>((pixel[i] + 255) / 2);
  }
}

const GalleryRow kHeads("heads", kResult, [](testing::Portrait& portrait, VImage& picture) {
  std::vector<Face> faces(OFRA_MAX_FACES);
  faces.resize(static_cast<size_t>(readOutlines(portrait.outlines(), faces)));
  FaceReconstruct reconstruct;
  FaceMeshes heads;
  if (!reconstruct.process(faces, picture.i32Width, picture.i32Height, heads).ok()) return;
  for (const FaceMesh& head : heads)
    for (const auto& [a, b, c] : head.head) {
      const PointF first = inPicture(head, a), second = inPicture(head, b), third = inPicture(head, c);
      const float turn = (second.x - first.x) * (third.y - first.y) - (second.y - first.y) * (third.x - first.x);
      if (turn > 0) continue;  // its back
      drawLine(picture, first, second);
      drawLine(picture, second, third);
    }
});

}  // namespace
}  // namespace kelo
