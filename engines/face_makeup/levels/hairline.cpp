#include "engines/face_makeup/levels/hairline.h"

#include <initializer_list>

namespace kelo {

PointF wayUp(OutlinePoints landmarks) {
  const auto sum = [&](std::initializer_list<int> points) {
    PointF total;
    for (const int point : points) total = total + placeOf(landmarks[point]);
    return total;
  };
  const PointF up = sum({39, 45, 51, 57}) - sum({75, 78, 81, 84});
  const float size = length(up);
  return size > 0 ? up * (1 / size) : PointF{0, -1};
}

HairlineScale hairlineScale(OutlinePoints landmarks, PointF up) {
  const PointF aside = {-up.y, up.x};
  const auto along = [](PointF way, PointF place) { return way.x * place.x + way.y * place.y; };
  const PointF brow = placeOf(landmarks[21]), middle = (placeOf(landmarks[24]) + placeOf(landmarks[29])) * 0.5f;
  return {.brows = aside * along(aside, middle) + up * along(up, brow),
          .unit = up * std::abs(along(up, brow - placeOf(landmarks[68])))};
}

float hairlineOf(const Mask& skin, const VImage& image, OutlinePoints landmarks) {
  constexpr float kLowest = 0.55f, kHighest = 1.3f;  // a bald head goes on
  constexpr int kOther = 128;                        // from the value on skin
  if (!skin) return kUsualHairline;
  const HairlineScale forehead = hairlineScale(landmarks, wayUp(landmarks));
  const ConstPlane& mask = skin.samples;
  const PointF scale = {static_cast<float>(mask.width) / static_cast<float>(image.i32Width),
                        static_cast<float>(mask.height) / static_cast<float>(image.i32Height)};
  const float step = 1 / std::max({std::abs(forehead.unit.x * scale.x), std::abs(forehead.unit.y * scale.y), 1.0f});
  float height = kLowest;
  for (; height < kHighest; height += step) {
    const PointF place = forehead.at(height);
    const float x = place.x * scale.x, y = place.y * scale.y;
    if (x < 0 || y < 0 || x >= static_cast<float>(mask.width) || y >= static_cast<float>(mask.height))
      return kUsualHairline;
    if (std::abs(mask.row(static_cast<int>(y))[static_cast<int>(x)] - skin.subject) >= kOther) break;
  }
  return height > kLowest ? std::min(height, kHighest) : kUsualHairline;
}

}  // namespace kelo
