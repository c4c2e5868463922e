// Halving and doubling of blocks with wide elements, each type with its own rounding.
#include <algorithm>
#include <cstdint>

#include "imagelib/base/result.h"
#include "kelo/filters.h"

using namespace kelo;

namespace {

// A view of a plane that it does not own. The pitch counts elements, not bytes, as it is added to
// a typed pointer.
template <class T>
struct Block {
  T* data;
  int64_t pitch, width, height;
};

// Half-open ranges of destination pixels, counted from the destination's origin rather than from
// the range's corner.
struct Range {
  int64_t x0, x1, y0, y1;
};

// Weighs 3 x 3 source samples around (2x, 2y) by 1 2 1 in both directions. The weights add up to
// 16, which `finish` has to divide out: a flat 5 arrives as 80. The source needs at least one row
// and one column for the clamps to have valid bounds.
template <class Sum, class T, class Finish>
int64_t reduce(const Block<const T>& source, const Range& range, T* destination, int64_t pitch, Finish finish) {
  for (int64_t y = range.y0; y < range.y1; ++y) {
    const auto row = [&](int64_t at) {
      // Beyond the edges the outermost row repeats: row -1 reads row 0.
      return source.data + std::clamp<int64_t>(at, 0, source.height - 1) * source.pitch;
    };
    const T *above = row(2 * y - 1), *centre = row(2 * y), *below = row(2 * y + 1);
    const auto column = [&](int64_t at) {
      const int64_t x = std::clamp<int64_t>(at, 0, source.width - 1);
      // Samples are widened before they are weighed, since the full sum can reach 16 times the
      // range of T.
      return Sum{above[x]} + Sum{2} * centre[x] + below[x];
    };
    for (int64_t x = range.x0; x < range.x1; ++x)
      destination[y * pitch + x] = static_cast<T>(finish(column(2 * x - 1) + 2 * column(2 * x) + column(2 * x + 1)));
  }
  return kOk;
}

// Whole numbers round half up and then toward zero, so a negative mean comes out one step nearer to 0.
template <class Sum>
Sum mean(Sum sum, int count) {
  if constexpr (std::is_floating_point_v<Sum>) return sum / count;
  // For example, -4 over 2 gives (-4 + 1) / 2 = -1, while 4 over 2 gives 5 / 2 = 2.
  return (sum + count / 2) / count;
}

// Even coordinates copy a source sample and odd ones average it with the next: two samples if one
// coordinate is odd, four if both are. Pixel (3, 2) is the mean of columns 1 and 2 in source row
// 1.
template <class Sum, class T>
int64_t expand(const Block<const T>& source, const Range& range, T* destination, int64_t pitch) {
  for (int64_t y = range.y0; y < range.y1; ++y) {
    // Neither this row nor `left` below is clamped, so the range must start at zero or later and
    // end by twice the source's size.
    const T* upper = source.data + y / 2 * source.pitch;
    // After the last row there is no next one, so it is averaged with itself: with 3 rows, y = 5
    // takes row 2 twice.
    const T* lower = source.data + std::min(y / 2 + 1, source.height - 1) * source.pitch;
    T* out = destination + y * pitch;
    for (int64_t x = range.x0; x < range.x1; ++x) {
      const int64_t left = x / 2, right = std::min(left + 1, source.width - 1);
      const Sum a = upper[left], b = upper[right], c = lower[left], d = lower[right];
      if (y % 2)
        out[x] = static_cast<T>(x % 2 ? mean<Sum>(a + b + c + d, 4) : mean<Sum>(a + c, 2));
      else
        out[x] = static_cast<T>(x % 2 ? mean<Sum>(a + b, 2) : a);
    }
  }
  return kOk;
}

}  // namespace

// The division cuts toward zero, so sums of 31 and -31 give 1 and -1.
int64_t VReduceBlock_i16(void*, const int16_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                         int64_t x0, int64_t x1, int64_t y0, int64_t y1, int16_t* destination,
                         int64_t destinationPitch) {
  return reduce<int32_t, int16_t>({source, sourcePitch, sourceWidth, sourceHeight}, {x0, x1, y0, y1}, destination,
                                  destinationPitch, [](int32_t sum) { return sum / 16; });
}

// Rounds to the nearest with halves upward: a sum of 24 gives 2 and -24 gives -1. Sixteen times an
// int32_t needs the 64-bit sum.
int64_t VReduceBlock_i32(void*, const int32_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                         int64_t x0, int64_t x1, int64_t y0, int64_t y1, int32_t* destination,
                         int64_t destinationPitch) {
  return reduce<int64_t, int32_t>({source, sourcePitch, sourceWidth, sourceHeight}, {x0, x1, y0, y1}, destination,
                                  destinationPitch, [](int64_t sum) { return (sum + 8) >> 4; });
}

// 0.0625 is exactly 1 / 16, and nothing is rounded to whole numbers.
int64_t VReduceBlock_f32(void*, const float* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                         int64_t x0, int64_t x1, int64_t y0, int64_t y1, float* destination, int64_t destinationPitch) {
  return reduce<float, float>({source, sourcePitch, sourceWidth, sourceHeight}, {x0, x1, y0, y1}, destination,
                              destinationPitch, [](float sum) { return sum * 0.0625f; });
}

// The destination comes before the source here, the other way round than in the reducing
// functions.
int64_t VExpandBlock_i16(void*, int16_t* destination, int64_t destinationPitch, int64_t x0, int64_t x1, int64_t y0,
                         int64_t y1, const int16_t* source, int64_t sourcePitch, int64_t sourceWidth,
                         int64_t sourceHeight) {
  return expand<int32_t, int16_t>({source, sourcePitch, sourceWidth, sourceHeight}, {x0, x1, y0, y1}, destination,
                                  destinationPitch);
}

// Sums take 64 bits because four int32_t values can exceed 32.
int64_t VExpandBlock_i32(void*, int32_t* destination, int64_t destinationPitch, int64_t x0, int64_t x1, int64_t y0,
                         int64_t y1, const int32_t* source, int64_t sourcePitch, int64_t sourceWidth,
                         int64_t sourceHeight) {
  return expand<int64_t, int32_t>({source, sourcePitch, sourceWidth, sourceHeight}, {x0, x1, y0, y1}, destination,
                                  destinationPitch);
}

// Means keep their fractions, as `mean` adds no half for floating-point sums.
int64_t VExpandBlock_f32(void*, float* destination, int64_t destinationPitch, int64_t x0, int64_t x1, int64_t y0,
                         int64_t y1, const float* source, int64_t sourcePitch, int64_t sourceWidth,
                         int64_t sourceHeight) {
  return expand<float, float>({source, sourcePitch, sourceWidth, sourceHeight}, {x0, x1, y0, y1}, destination,
                              destinationPitch);
}
