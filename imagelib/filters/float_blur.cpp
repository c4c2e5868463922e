// Float blocks: resize and box means.
#include <cstdint>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/resize/taps.h"
#include "kelo/filters.h"

using namespace kelo;

namespace {

constexpr int64_t kSizesDiffer = 3, kNoData = 4;

int64_t blurRows(void* pool, const PlaneOf<const float>& source, const PlaneOf<float>& destination, int firstRow,
                 int endRow, int radius, Border border, const char* tag) {
  if (radius < 0 || firstRow < 0 || endRow > source.height) return kInvalidValue;
  BoxSums<double> windows(pool, source.width, source.height, radius, border, tag);
  if (!windows) return imageLog.allocationFailure(2 * (int64_t{source.width} + radius));
  const double area = (2.0 * radius + 1) * (2.0 * radius + 1);
  const auto values = [&](int y) { return [row = source.row(y)](int x) { return double{row[x]}; }; };
  for (int y = firstRow; y < endRow; ++y) {
    const double* sums = windows.at(y, values);
    float* out = destination.row(y);
    for (int x = 0; x < source.width; ++x) out[x] = static_cast<float>(sums[x] / area);
  }
  return kOk;
}

bool sameSize(const VVAR& a, const VVAR& b) { return a.i32Width == b.i32Width && a.i32Height == b.i32Height; }

}  // namespace

int64_t _Resize_Bilinear_F32_neon(void* pool, const VVAR* source, VVAR* destination) {
  if (!source || !destination || !source->pData || !destination->pData) return kNoData;
  if (sameSize(*source, *destination)) return VBlkCopy_f32(source, destination);
  const PlaneOf<float> from = planeOf<float>(*source), to = planeOf<float>(*destination);
  const OwnedBuffer<ExactTap> columns(pool, to.width, "_Resize_Bilinear_F32_neon");
  const OwnedBuffer<float> memory(pool, 2 * int64_t{to.width}, "_Resize_Bilinear_F32_neon");
  if (!columns || !memory) return imageLog.allocationFailure(2 * int64_t{to.width});
  const CentreAxis across(from.width, to.width), down(from.height, to.height);
  for (int x = 0; x < to.width; ++x) columns[x] = across.exact(x);

  LinePair<float> lines(memory.get(), memory.get() + to.width);
  for (int y = 0; y < to.height; ++y) {
    const ExactTap tap = down.exact(y);
    lines.moveTo(tap.first, tap.second, [&](int row, float* line) {
      const float* samples = from.row(row);
      for (int x = 0; x < to.width; ++x) {
        const float left = samples[columns[x].first], right = samples[columns[x].second];
        line[x] = left + columns[x].weight * (right - left);
      }
    });
    const float *upper = lines.upper(), *lower = lines.lower();
    float* out = to.row(y);
    for (int x = 0; x < to.width; ++x) out[x] = upper[x] + tap.weight * (lower[x] - upper[x]);
  }
  return kOk;
}

int64_t Beaty_Box_Blur_f32_Stripe(void* pool, const float* source, int32_t width, int32_t height, int32_t sourcePitch,
                                  float* destination, int32_t destinationPitch, int32_t firstRow, int32_t endRow,
                                  int32_t radius) {
  return blurRows(pool, {source, width, height, sourcePitch}, {destination, width, height, destinationPitch}, firstRow,
                  endRow, radius, Border::kMirroredTwice, "Beaty_Box_Blur_f32_Stripe");
}

int32_t Beaty_Box_Blur_f32(void* pool, const float* source, int32_t width, int32_t height, int32_t sourcePitch,
                           float* destination, int32_t destinationPitch, int32_t radius, int32_t firstRow,
                           int32_t endRow) {
  return static_cast<int32_t>(Beaty_Box_Blur_f32_Stripe(pool, source, width, height, sourcePitch, destination,
                                                        destinationPitch, firstRow, endRow, radius));
}

int32_t Beaty_Image_BoxBlur_Stripe_neon_f32(const float* source, int32_t width, int32_t height, int32_t sourcePitch,
                                            float* destination, int32_t destinationPitch, int32_t firstRow,
                                            int32_t endRow, int32_t radius, float*) {
  return Beaty_Box_Blur_f32(nullptr, source, width, height, sourcePitch, destination, destinationPitch, radius,
                            firstRow, endRow);
}

int64_t _BoxBlurGrayRowsf32(void* pool, const VVAR* source, VVAR* destination, int32_t radius, int32_t firstRow,
                            int32_t endRow) {
  if (!source || !destination || !source->pData || !destination->pData) return kNullArgument;
  if (!sameSize(*source, *destination)) return kSizesDiffer;
  return blurRows(pool, planeOf<float>(*source), planeOf<float>(*destination), firstRow, endRow, radius,
                  Border::kMirroredTwice, "_BoxBlurGrayRowsf32");
}

int64_t _vSmoothf32Radius1(void* pool, const VVAR* source, VVAR* destination) {
  if (!source || !destination || !source->pData || !destination->pData) return kNullArgument;
  if (!sameSize(*source, *destination)) return kSizesDiffer;
  return blurRows(pool, planeOf<float>(*source), planeOf<float>(*destination), 0, source->i32Height, 1,
                  Border::kMirrored, "_vSmoothf32Radius1");
}
