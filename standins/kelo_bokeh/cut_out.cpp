#include "standins/kelo_bokeh/cut_out.h"

#include <algorithm>
#include <cmath>

#include "imagelib/filters/guided_filter.h"

namespace kelo::bokeh {

Field cutOut(const Field& light, const Field& mask, Threads threads) {
  const int width = light.width, height = light.height;
  std::vector<uint8_t> colors(size_t{3} * width * height), matte(size_t{1} * width * height);
  parallelRows(threads, height, 1, [&](int first, int end) {
    std::vector<float> row;
    for (int y = first; y < end; ++y) {
      stretchedRow(mask, y, width, height, row);
      const size_t start = size_t{1} * y * width;
      for (int x = 0; x < width; ++x) {
        matte[start + x] = static_cast<uint8_t>(row[x] * 255 + 0.5f);
        for (int c = 0; c < 3; ++c)
          colors[3 * (start + x) + c] =
              static_cast<uint8_t>(std::sqrt(std::min(light.row(y)[4 * x + c], 1.0f)) * 255 + 0.5f);
      }
    }
  });
  VImage picture = {.u32PixelArrayFormat = kPixelRGB, .i32Width = width, .i32Height = height};
  picture.ppu8Plane[0] = colors.data();
  picture.pi32Pitch[0] = 3 * width;
  const Plane plane = {matte.data(), width, height, width};
  const int radius = std::max(width, height) / 100;
  if (radius > 1) (void)fitMatte(threads, picture, plane, plane, {radius, std::max(radius / 4, 1), 0.0002f});

  Field shares = Field::unset(width, height, 1);
  std::ranges::transform(matte, shares.values.begin(), [](uint8_t sample) {
    return std::clamp((static_cast<float>(sample) / 255 - 0.1f) / 0.8f, 0.0f, 1.0f);
  });
  return shares;
}

}  // namespace kelo::bokeh
