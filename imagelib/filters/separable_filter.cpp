/*
 * Filters a plane of bytes with one kernel used in both directions. The kernel is first scaled to
 * add up to one; a pass along the rows then fills a float buffer of the plane's size, and a pass
 * along the columns turns that into bytes. The source is read in the first pass alone, so the
 * destination can share its pixels. Near an edge, `Window` picks the taps that still meet samples
 * and gives their weight.
 */
#include "imagelib/filters/separable_filter.h"

#include <algorithm>
#include <cstdint>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

constexpr double kNoWeight = 1e-6;

// The taps that meet samples of a line, and what their sum is divided by.
struct Window {
  int first, end;
  float weight;

  // A full window weighs one because the weights are scaled beforehand. For {1, 2, 1} over 4 at
  // the first of 7 samples, `first` is 1, `end` is 3 and the weight is 0.5 + 0.25 = 0.75.
  Window(int at, int size, int radius, const float* weights)
      : first(std::max(radius - at, 0)), end(std::min(2 * radius + 1, size - at + radius)), weight(1) {
    if (end - first == 2 * radius + 1) return;
    weight = 0;
    for (int i = first; i < end; ++i) weight += weights[i];
  }
};

}  // namespace

Status filterSeparably(void* pool, Threads threads, const ConstPlane& source, const Plane& destination,
                       std::span<const float> kernel) {
  float total = 0;
  for (const float value : kernel) total += value;
  // An empty kernel also adds up to zero and ends here. The limit on its size keeps 2 * radius + 1
  // within an int.
  if (total == 0 || kernel.size() > INT32_MAX / 2) return Cause::kInvalid;

  const int width = source.width, height = source.height, radius = static_cast<int>(kernel.size() / 2);
  const OwnedBuffer<float> weights(pool, 2 * int64_t{radius} + 1, "VBlkFilter");
  if (!weights) return imageLog.allocationFailure(2 * int64_t{radius} + 1);
  weights[2 * radius] = 0;  // an even kernel lacks its last tap
  for (size_t i = 0; i < kernel.size(); ++i) weights[i] = kernel[i] / total;
  const int64_t size = int64_t{width} * height;
  const OwnedBuffer<float> across(pool, size, "VBlkFilter");
  if (!across) return imageLog.allocationFailure(size);

  parallelRows(threads, height, 1, [&](int firstRow, int endRow) {
    for (int x = 0; x < width; ++x) {
      // The window depends on the column alone, so one serves all rows of the band.
      const Window window(x, width, radius, weights.get());
      for (int y = firstRow; y < endRow; ++y) {
        // Starts `radius` samples left of x, so tap i meets samples[i] and samples[radius] is the
        // pixel itself.
        const uint8_t* samples = source.row(y) + x - radius;
        float sum = 0;
        for (int i = window.first; i < window.end; ++i) sum += weights[i] * samples[i];
        across[int64_t{y} * width + x] = window.weight > kNoWeight ? sum / window.weight : samples[radius];
      }
    }
  });
  return parallelRows(threads, height, 1, [&](int firstRow, int endRow) -> Status {
    // Each band needs its own sums, since bands may run at the same time.
    const OwnedBuffer<float> sums(pool, width, "VBlkFilter");
    if (!sums) return imageLog.allocationFailure(width);
    for (int y = firstRow; y < endRow; ++y) {
      const Window window(y, height, radius, weights.get());
      if (window.weight <= kNoWeight) continue;
      std::fill_n(sums.get(), width, 0.0f);
      for (int i = window.first; i < window.end; ++i) {
        const float* line = across.get() + (int64_t{y} - radius + i) * width;
        for (int x = 0; x < width; ++x) sums[x] += weights[i] * line[x];
      }
      for (int x = 0; x < width; ++x) destination.row(y)[x] = saturate<uint8_t>(sums[x] / window.weight + 0.5);
    }
    return {};
  });
}

}  // namespace kelo

using namespace kelo;

int64_t VBlkFilter(void* pool, const VBLK* source, VBLK* destination, const float* kernel, int64_t taps) {
  if (!source || !destination || !kernel || !source->pu8Data || !destination->pu8Data) return kNullArgument;
  if (source->i32Width != destination->i32Width || source->i32Height != destination->i32Height || taps < 1)
    return kInvalidValue;
  return resultOf(filterSeparably(pool, {}, plane(*source), plane(*destination), {kernel, static_cast<size_t>(taps)}));
}
