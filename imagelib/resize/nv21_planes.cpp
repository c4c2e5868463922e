#include <algorithm>

#include "imagelib/base/plane.h"
#include "kelo/resize.h"

using namespace kelo;

namespace {

uint8_t mean(int a, int b) { return static_cast<uint8_t>((a + b + 1) >> 1); }

}  // namespace

int64_t VImgResize_nv212yuv_opt(void*, const VImage* source, VImage* target) {
  return VImgResize_Nearest_NV212YUV_neon(source, target);
}

// The width's whole reduction factor serves both directions. Reducing by 8, whole groups of 8 columns take the mean of
// the two samples in the middle of their block, and every row its middle one. Chroma comes from where luma does.
int64_t VImgResize_Nearest_NV212YUV_neon(const VImage* source, VImage* target) {
  const auto lacks = [](const VImage& image, int planes) {
    return std::any_of(image.ppu8Plane, image.ppu8Plane + planes, [](const uint8_t* samples) { return !samples; });
  };
  if (lacks(*source, 2) || lacks(*target, 3)) return 0;
  const int width = target->i32Width;
  const int step = width > 0 ? source->i32Width / width : 0;
  const bool byEight = step == 8;
  const int middle = byEight ? 3 : 0, grouped = byEight ? width / 8 * 8 : 0;
  const Plane luma = plane(*source, 0), chroma = plane(*source, 1);
  if (luma.height < 1 || chroma.height < 1 || chroma.width < 2) return 0;

  for (int y = 0; y < target->i32Height; ++y) {
    const int row = std::min(y * step + middle, luma.height - 1);
    const uint8_t* samples = luma.row(row);
    const uint8_t* pairs = chroma.row(std::min(row / 2, chroma.height - 1));
    uint8_t* out[3];
    for (int i = 0; i < 3; ++i) out[i] = target->ppu8Plane[i] + int64_t{y} * target->pi32Pitch[i];
    for (int x = 0; x < grouped; ++x) {
      const uint8_t* pair = pairs + 2 * (4 * x + 1);
      out[0][x] = mean(samples[8 * x + 3], samples[8 * x + 4]);
      out[1][x] = mean(pair[1], pair[3]);
      out[2][x] = mean(pair[0], pair[2]);
    }
    for (int x = grouped; x < width; ++x) {
      const uint8_t* pair = pairs + std::min(x * step / 2, chroma.width / 2 - 1) * 2;
      out[0][x] = samples[x * step];
      out[1][x] = pair[1];
      out[2][x] = pair[0];
    }
  }
  return 0;
}
