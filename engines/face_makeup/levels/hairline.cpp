#include "engines/face_makeup/levels/hairline.h"

namespace kelo {

float hairlineOf(const Mask& skin, const VImage& image, OutlinePoints landmarks) {
  constexpr float kLowest = 0.55f, kHighest = 1.3f;  // a bald head goes on
  constexpr int kSkin = 128;
  if (!skin) return kUsualHairline;
  const auto middle = [&](int a, int b) { return (placeOf(landmarks[a]) + placeOf(landmarks[b])) * 0.5f; };
  const PointF brows = middle(21, 32), up = brows - middle(68, 69);
  const ConstPlane& mask = skin.samples;
  const PointF scale = {static_cast<float>(mask.width) / static_cast<float>(image.i32Width),
                        static_cast<float>(mask.height) / static_cast<float>(image.i32Height)};
  const float step = 1 / std::max({std::abs(up.x * scale.x), std::abs(up.y * scale.y), 1.0f});
  float height = kLowest;
  for (; height < kHighest; height += step) {
    const PointF place = brows + up * height;
    const float x = place.x * scale.x, y = place.y * scale.y;
    if (x < 0 || y < 0 || x >= static_cast<float>(mask.width) || y >= static_cast<float>(mask.height))
      return kUsualHairline;
    if (mask.row(static_cast<int>(y))[static_cast<int>(x)] < kSkin) break;
  }
  return height > kLowest ? std::min(height, kHighest) : kUsualHairline;
}

}  // namespace kelo
