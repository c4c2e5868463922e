// The heads in three dimensions that are found in the picture, as nets over the faces.
#include <cmath>

#include "fenx/beauty/face_reconstruct.h"
#include "imagelib/outline/outline_record.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

// Takes at least one sample per pixel of length. The added 1 also avoids a division by zero when
// both ends coincide. The far end itself is not reached: over a length of 5 there are 6 samples,
// the last at five sixths.
void drawLine(const VImage& picture, PointF from, PointF to) {
  const int steps = static_cast<int>(std::hypot(to.x - from.x, to.y - from.y)) + 1;
  for (int i = 0; i < steps; ++i) {
    const float part = static_cast<float>(i) / static_cast<float>(steps);
    const int x = static_cast<int>(from.x + (to.x - from.x) * part),
              y = static_cast<int>(from.y + (to.y - from.y) * part);
    if (x < 0 || y < 0 || x >= picture.i32Width || y >= picture.i32Height) continue;
    uint8_t* const pixel = plane(picture).row(y) + 3 * x;
    // Halfway to white, so the photo shows through: 100 becomes 177. Where lines cross, it gets
    // lighter still.
    for (int i = 0; i < 3; ++i) pixel[i] = static_cast<uint8_t>((pixel[i] + 255) / 2);
  }
}

const GalleryRow kHeads("heads", kResult, [](testing::Portrait& portrait, VImage& picture) {
  const std::vector<Face> faces = readOutlines(portrait.outlines(), OFRA_MAX_FACES);
  FaceReconstruct reconstruct;
  FaceMeshes heads;
  if (!reconstruct.process(faces, picture.i32Width, picture.i32Height, heads).ok()) return;
  for (const FaceMesh& head : heads)
    for (const auto& [a, b, c] : head.head) {
      // The triangles count their vertices from 1.
      const auto corner = [&](uint32_t vertex) { return inPhoto(head, head.vertices[vertex - 1]); };
      const PointF first = corner(a), second = corner(b), third = corner(c);
      // Twice the triangle's signed area in the photo, where y points down. Corners at (0, 0), (0,
      // 10) and (10, 0) give -100 and are drawn; the opposite order gives a positive value and is
      // skipped.
      const float turn = (second.x - first.x) * (third.y - first.y) - (second.y - first.y) * (third.x - first.x);
      if (turn > 0) continue;  // its back
      drawLine(picture, first, second);
      drawLine(picture, second, third);
    }
});

}  // namespace
}  // namespace kelo
