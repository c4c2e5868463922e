#include "standins/kelo_bokeh/cut_out.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "imagelib/filters/guided_filter.h"
#include "standins/kelo_bokeh/frame.h"

namespace kelo::bokeh {

Field cutOut(const VImage& frame, const Field& mask, Threads threads) {
  const int width = (frame.i32Width + 1) / 2, height = (frame.i32Height + 1) / 2;
  const size_t pixels = size_t{1} * width * height;
  const auto colors = std::make_unique_for_overwrite<uint8_t[]>(3 * pixels),
             matte = std::make_unique_for_overwrite<uint8_t[]>(pixels);
  parallelStrips(threads, height, [&](int first, int end) {
    const Field light = lightOf(frame, first, end);
    Stretcher stretcher(mask, width, height);
    for (int y = first; y < end; ++y) {
      const float* row = stretcher(y);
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
  picture.ppu8Plane[0] = colors.get();
  picture.pi32Pitch[0] = 3 * width;
  const Plane plane = {matte.get(), width, height, width};
  const int radius = std::max(width, height) / 100;
  if (radius > 1) (void)fitMatte(threads, picture, plane, plane, {radius, std::max(radius / 4, 1), 0.0002f});

  Field shares = Field::unset(width, height, 1);
  parallelRows(threads, height, 1, [&](int first, int end) {
    std::transform(plane.row(first), plane.row(end - 1) + width, shares.row(first), [](uint8_t sample) {
      return std::clamp((static_cast<float>(sample) / 255 - 0.1f) / 0.8f, 0.0f, 1.0f);
    });
  });
  return shares;
}

}  // namespace kelo::bokeh
