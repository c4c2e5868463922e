#include "face_model/face_luma.h"

#include <algorithm>
#include <vector>

#include "face_model/painter.h"

namespace kelo {
namespace {

constexpr int kSide = 200;  // of the grid that the face is measured on

struct Range {
  int low, high;

  // Of one coordinate, cut to the image.
  Range(OutlinePoints points, int32_t Pixel::*place, int size) {
    const auto [least, most] = std::ranges::minmax(points, {}, place);
    low = std::clamp(least.*place, 0, size - 1);
    high = std::clamp(most.*place, 0, size - 1);
  }
  int size() const { return high - low; }
  float onGrid(int value) const {
    const float place = static_cast<float>(value - low) * kSide / (static_cast<float>(size()) + 0.5f);
    return std::clamp(place, 0.0f, kSide - 1.0f);
  }
};

}  // namespace

Histogram lumaInside(const VImage& image, OutlinePoints line) {
  const Range x(line, &Pixel::x, image.i32Width), y(line, &Pixel::y, image.i32Height);
  Histogram found;
  if (x.size() <= 0 || y.size() <= 0) return found;

  Path shape;
  for (const Pixel& point : line) shape.push_back({x.onGrid(point.x), y.onGrid(point.y)});
  std::vector<uint8_t> samples(size_t{kSide} * kSide);
  const Plane inside = {samples.data(), kSide, kSide, kSide};
  fill(inside, smoothCurve(shape, false));

  const ConstPlane luma = plane(image);
  for (int row = 0; row < kSide; ++row) {
    const uint8_t* pixels = luma.row(y.low + row * y.size() / kSide) + x.low;
    for (int column = 0; column < kSide; ++column)
      if (inside.row(row)[column] == 255) found.add(pixels[column * x.size() / kSide]);
  }
  return found;
}

float lightOn(const Histogram& face) {
  // Eyes, teeth and what shines are as bright on dark skin as on light skin: light skin has this share of their luma.
  // By them alone, no face is brighter than skin in normal light.
  constexpr float kLightSkin = 0.72f;
  return std::max(static_cast<float>(face.mean()),
                  std::min(kLightSkin * static_cast<float>(face.fromBelow(0.98)), kLightSkinLuma));
}

}  // namespace kelo
