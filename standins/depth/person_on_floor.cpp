#include "standins/depth/person_on_floor.h"

namespace kelo::standins {
namespace {

constexpr float kFarthest = 200, kNearest = 1200;

// 0 at the upright picture's top, 1 at its bottom.
float downwards(float x, float y, int rotation) {
  switch (rotation) {
    case 90:
      return x;
    case 180:
      return 1 - y;
    case 270:
      return 1 - x;
    default:
      return y;
  }
}

}  // namespace

Map personOnFloor(const VImage& bodyMask, int rotation, int width, int height) {
  Map map(width, height);
  const bool hasMask = bodyMask.ppu8Plane[0] != nullptr;
  const Map background = mapOf(bodyMask, width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const size_t i = size_t{1} * y * width + x;
      const float down = downwards((static_cast<float>(x) + 0.5f) / static_cast<float>(width),
                                   (static_cast<float>(y) + 0.5f) / static_cast<float>(height), rotation);
      const float floor = kFarthest + down * (kNearest - kFarthest);
      const float person = hasMask ? 1 - background[i] / 255 : 0;
      map[i] = floor + person * (kPersonDisparity - floor);
    }
  return map;
}

}  // namespace kelo::standins
