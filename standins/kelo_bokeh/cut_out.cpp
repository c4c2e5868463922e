/*
 * Refines a rough mask of people to the edges in the frame, at half the frame's size. Strips first
 * fill two buffers, the colours and the stretched mask; the matte is then fitted to the colours as
 * a whole, and its bytes become shares.
 */
#include "standins/kelo_bokeh/cut_out.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "imagelib/filters/guided_filter.h"
#include "standins/kelo_bokeh/frame.h"

namespace kelo::bokeh {
namespace {

uint8_t byteOf(float share) { return static_cast<uint8_t>(static_cast<int>(share * 255 + 0.5f)); }

void takeColors(const float* light, int width, uint8_t* colors) {
  // Light may exceed 1 and is cut there, as byteOf needs a share from 0 to 1. The root brings
  // linear light close to the usual coding of pictures.
  for (int x = 0; x < width; ++x)
    for (int c = 0; c < 3; ++c) colors[3 * x + c] = byteOf(std::sqrt(std::min(light[4 * x + c], 1.0f)));
}

}  // namespace

Field cutOut(const VImage& frame, const Field& mask, Threads threads) {
  const int width = (frame.i32Width + 1) / 2, height = (frame.i32Height + 1) / 2;
  const size_t pixels = size_t{1} * width * height;
  const auto colors = std::make_unique_for_overwrite<uint8_t[]>(3 * pixels),
             matte = std::make_unique_for_overwrite<uint8_t[]>(pixels);
  parallelStrips(threads, height, [&](int first, int end) {
    const Field light = lightOf(frame, first, end);
    Stretcher stretcher(mask, width, height);
    for (int y = first; y < end; ++y) {
      const float* shares = stretcher(y);
      std::transform(shares, shares + width, &matte[size_t{1} * y * width], byteOf);
      takeColors(light.row(y), width, &colors[size_t{3} * y * width]);
    }
  });
  VImage picture = {.u32PixelArrayFormat = kPixelRGB, .i32Width = width, .i32Height = height};
  picture.ppu8Plane[0] = colors.get();
  picture.pi32Pitch[0] = 3 * width;
  const Plane plane = {matte.get(), width, height, width};
  const int radius = std::max(width, height) / 100;
  // The matte is both input and output. A longer side of 2000 gives radii of 20 and 5; below 200
  // the stretched mask stays as it is.
  if (radius > 1) (void)fitMatte(threads, picture, plane, plane, {radius, std::max(radius / 4, 1), 0.0002f});

  Field shares = Field::unset(width, height, 1);
  parallelRows(threads, height, 1, [&](int first, int end) {
    std::transform(plane.row(first), plane.row(end - 1) + width, shares.row(first), [](uint8_t sample) {
      // Drops faint remains and fills nearly full places: byte 25 becomes 0 and byte 230 becomes
      // 1.
      return std::clamp((static_cast<float>(sample) / 255 - 0.1f) / 0.8f, 0.0f, 1.0f);
    });
  });
  return shares;
}

}  // namespace kelo::bokeh
