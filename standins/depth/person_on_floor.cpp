#include "standins/depth/person_on_floor.h"

#include <algorithm>

namespace kelo::standins {
namespace {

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

Map peopleOf(const VImage& bodyMask, int width, int height) {
  if (!bodyMask.ppu8Plane[0]) return Map(width, height);
  // Somebody stands at one depth with all of their hair, though the mask is faint there.
  constexpr float kNobody = 0.3f, kSomebody = 0.5f;
  Map people = mapOf(bodyMask, width, height);
  for (float& value : people.values)
    value = std::clamp((1 - value / 255 - kNobody) / (kSomebody - kNobody), 0.0f, 1.0f);
  return people;
}

Map personOnFloor(const VImage& bodyMask, int rotation, int width, int height) {
  Map map = peopleOf(bodyMask, width, height);
  const auto forEachPlace = [&](auto&& use) {
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        use(map[size_t{1} * y * width + x],
            downwards((static_cast<float>(x) + 0.5f) / static_cast<float>(width),
                      (static_cast<float>(y) + 0.5f) / static_cast<float>(height), rotation));
  };
  // Where the picture ends above people's feet, what is behind them is mostly a wall.
  bool showsFloor = true;
  forEachPlace([&](float person, float down) { showsFloor &= person < 0.5f || down < 0.97f; });
  constexpr float kFarthest = 200, kNearestFloor = 1200, kNearestWall = 400;
  const float nearest = showsFloor ? kNearestFloor : kNearestWall;
  forEachPlace([&](float& value, float down) {
    const float behind = kFarthest + down * (nearest - kFarthest);
    value = behind + value * (kPersonDisparity - behind);
  });
  return map;
}

}  // namespace kelo::standins
