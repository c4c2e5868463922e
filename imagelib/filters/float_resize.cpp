/*
 * Resizes a plane of floats bilinearly in two steps: source rows are stretched to the target
 * width, then two of them are blended into each target row. Column positions are worked out once
 * and shared by all threads, while each band of rows has two stretched lines of its own.
 */
#include "imagelib/filters/float_resize.h"

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/resize/taps.h"
#include "kelo/filters.h"

namespace kelo {

// If the sizes differ, the planes must not overlap, because source rows are still read after
// target rows have been written.
Status resizeFloats(void* pool, Threads threads, const PlaneOf<const float>& source, const PlaneOf<float>& target) {
  if (source.width == target.width && source.height == target.height) {
    copyPlane(source, target);
    return {};
  }
  const OwnedBuffer<ExactTap> columns(pool, target.width, "_Resize_Bilinear_F32_neon");
  if (!columns) return imageLog.allocationFailure(target.width);
  const CentreAxis across(source.width, target.width), down(source.height, target.height);
  for (int x = 0; x < target.width; ++x) columns[x] = across.exact(x);

  return parallelRows(threads, target.height, 1, [&](int first, int end) -> Status {
    const OwnedBuffer<float> memory(pool, 2 * int64_t{target.width}, "_Resize_Bilinear_F32_neon");
    if (!memory) return imageLog.allocationFailure(2 * int64_t{target.width});
    LinePair<float> lines(memory.get(), memory.get() + target.width);
    for (int y = first; y < end; ++y) {
      const ExactTap tap = down.exact(y);
      lines.moveTo(tap.first, tap.second, [&](int row, float* line) {
        const float* samples = source.row(row);
        for (int x = 0; x < target.width; ++x) {
          const float left = samples[columns[x].first], right = samples[columns[x].second];
          // The weight is the share of the right sample: 0.75 between 0 and 10 gives 7.5.
          line[x] = left + columns[x].weight * (right - left);
        }
      });
      const float *upper = lines.upper(), *lower = lines.lower();
      float* out = target.row(y);
      // From 3 rows to 5, row 3 lies at 3.5 * 3 / 5 - 0.5 = 1.6, so it takes 0.4 of row 1 and 0.6
      // of row 2.
      for (int x = 0; x < target.width; ++x) out[x] = upper[x] + tap.weight * (lower[x] - upper[x]);
    }
    return {};
  });
}

}  // namespace kelo

using namespace kelo;

int64_t _Resize_Bilinear_F32_neon(void* pool, const VVAR* source, VVAR* destination) {
  constexpr int64_t kNoData = 4;
  // Missing data is answered with 4 before any size is read.
  if (!source || !destination || !source->pData || !destination->pData) return kNoData;
  return resultOf(resizeFloats(pool, {}, planeOf<float>(*source), planeOf<float>(*destination)));
}
