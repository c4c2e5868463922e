#include <algorithm>
#include <cstdint>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "kelo/filters.h"

using namespace kelo;

namespace {

constexpr double kNoWeight = 1e-6;

// The taps that meet samples of a line, and what their sum is divided by.
struct Window {
  int first, end;
  float weight;

  Window(int at, int size, int radius, const float* weights)
      : first(std::max(radius - at, 0)), end(std::min(2 * radius + 1, size - at + radius)), weight(1) {
    if (end - first == 2 * radius + 1) return;
    weight = 0;
    for (int i = first; i < end; ++i) weight += weights[i];
  }
};

}  // namespace

int64_t VBlkFilter(void* pool, const VBLK* source, VBLK* destination, const float* kernel, int64_t taps) {
  if (!source || !destination || !kernel) return kNullArgument;
  if (source->i32Width != destination->i32Width || source->i32Height != destination->i32Height) return kInvalidValue;
  const Plane from = plane(*source), to = plane(*destination);
  float total = 0;
  for (int64_t i = 0; i < taps; ++i) total += kernel[i];
  if (total == 0 || taps > INT32_MAX / 2) return kInvalidValue;

  const int radius = static_cast<int>(taps / 2);
  const OwnedBuffer<float> weights(pool, 2 * int64_t{radius} + 1, "VBlkFilter");
  if (!weights) return imageLog.allocationFailure(2 * int64_t{radius} + 1);
  weights[2 * radius] = 0;  // an even kernel lacks its last tap
  for (int64_t i = 0; i < taps; ++i) weights[i] = kernel[i] / total;
  const int64_t size = int64_t{from.width} * from.height;
  const OwnedBuffer<float> across(pool, size + from.width, "VBlkFilter");
  if (!across) return imageLog.allocationFailure(size);

  for (int x = 0; x < from.width; ++x) {
    const Window window(x, from.width, radius, weights.get());
    for (int y = 0; y < from.height; ++y) {
      const uint8_t* samples = from.row(y) + x - radius;
      float sum = 0;
      for (int i = window.first; i < window.end; ++i) sum += weights[i] * samples[i];
      across[int64_t{y} * from.width + x] = window.weight > kNoWeight ? sum / window.weight : samples[radius];
    }
  }

  float* sums = across.get() + size;
  for (int y = 0; y < from.height; ++y) {
    const Window window(y, from.height, radius, weights.get());
    if (window.weight <= kNoWeight) continue;
    std::fill_n(sums, from.width, 0.0f);
    for (int i = window.first; i < window.end; ++i) {
      const float* line = across.get() + (int64_t{y} - radius + i) * from.width;
      for (int x = 0; x < from.width; ++x) sums[x] += weights[i] * line[x];
    }
    for (int x = 0; x < from.width; ++x) to.row(y)[x] = saturate<uint8_t>(sums[x] / window.weight + 0.5);
  }
  return kOk;
}
