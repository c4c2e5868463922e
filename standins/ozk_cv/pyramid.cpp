/*
 * Rebuilds one level of an image pyramid by expanding the coarse image to double size and adding
 * the signed detail. An output pixel needs the detail at its own place and no other, so output may
 * be the detail image itself.
 */
#include <algorithm>

#include "imagelib/base/vector_loop.h"
#include "phone/ozk_cv.h"

namespace {

constexpr int32_t kOk = 0;
constexpr int32_t kInvalid = 3;

bool covers(const ozkImage* image, int32_t width, int32_t height) {
  return image && image->ppu8Plane[0] && image->i32Width >= width && image->i32Height >= height;
}

int average(int a, int b) { return (a + b + 1) >> 1; }

}  // namespace

int32_t ozkSynthesisBlockExp(const ozkImage* detail, int64_t, int64_t size, const ozkImage* coarse, ozkImage* output) {
  const auto width = static_cast<int32_t>(size), height = static_cast<int32_t>(size >> 32);
  // Coarse sides may be rounded down: width 5 needs two columns, as the indices below are held to
  // the last one.
  if (width < 1 || height < 1 || !covers(detail, width, height) || !covers(output, width, height) ||
      !covers(coarse, std::max(width / 2, 1), std::max(height / 2, 1)))
    return kInvalid;

  const int lastRow = coarse->i32Height - 1, lastColumn = coarse->i32Width - 1;
  const auto row = [](const ozkImage* image, int y) { return image->ppu8Plane[0] + y * int64_t{image->pi32Pitch[0]}; };
  for (int y = 0; y < height; ++y) {
    // On even rows and columns the two neighbours are the same sample, which their average leaves as it is.
    const uint8_t* above = row(coarse, std::min(y / 2, lastRow));
    const uint8_t* below = row(coarse, std::min((y + 1) / 2, lastRow));
    const uint8_t* in = row(detail, y);
    uint8_t* out = row(output, y);
    const auto rebuild = [=](int x, int left, int right) {
      const int expanded = average(average(above[left], below[left]), average(above[right], below[right]));
      // The detail byte is signed, so 255 means -1.
      out[x] = static_cast<uint8_t>(std::clamp(expanded + static_cast<int8_t>(in[x]), 0, 255));
    };
    // Below this bound x + 1 stays inside the coarse row, so the loop needs no clamping. At width
    // 5 with two coarse columns it is 1: pixels 0 and 1 are made there, 2 to 4 by the loop after
    // it.
    const int inner = std::min(width / 2, lastColumn);
    KELO_VECTOR_LOOP
    for (int x = 0; x < inner; ++x) {
      rebuild(2 * x, x, x);
      rebuild(2 * x + 1, x, x + 1);
    }
    for (int x = 2 * inner; x < width; ++x) rebuild(x, std::min(x / 2, lastColumn), std::min((x + 1) / 2, lastColumn));
  }
  return kOk;
}
