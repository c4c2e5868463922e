// Box means of float blocks.
#include <cstdint>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/filters/box_sums.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

// Writes the means of rows [firstRow, endRow) and leaves the other rows of the destination alone.
// The windows are built over the full height of the source, so a stripe can take in rows beyond
// its own ends, and stripes computed separately join without a seam. An empty range succeeds and
// writes nothing.
Status blurRows(void* pool, const PlaneOf<const float>& source, const PlaneOf<float>& destination, int firstRow,
                int endRow, int radius, Border border, const char* tag) {
  if (radius < 0 || firstRow < 0 || endRow > source.height) return Cause::kInvalid;
  // Sums are held as double and narrowed to float after the division.
  BoxSums<double> windows(pool, source.width, source.height, radius, border, tag);
  if (!windows) return imageLog.allocationFailure(2 * (int64_t{source.width} + radius));
  // The area is the same at the edges, where the border rule fills the window: radius 1 divides by
  // 9 throughout, and radius 0 divides by 1 and returns the source. Starting from 2.0 keeps the
  // product out of int.
  const double area = (2.0 * radius + 1) * (2.0 * radius + 1);
  // Finds the row's address once for each y and hands back a function that reads single samples
  // from it.
  const auto values = [&](int y) { return [row = source.row(y)](int x) { return double{row[x]}; }; };
  for (int y = firstRow; y < endRow; ++y) {
    const double* sums = windows.at(y, values);
    float* out = destination.row(y);
    for (int x = 0; x < source.width; ++x) out[x] = static_cast<float>(sums[x] / area);
  }
  return {};
}

}  // namespace

}  // namespace kelo

using namespace kelo;

namespace {

constexpr int64_t kSizesDiffer = 3;

// Pitches are not compared and may differ.
bool sameSize(const VVAR& a, const VVAR& b) { return a.i32Width == b.i32Width && a.i32Height == b.i32Height; }

}  // namespace

// Checks the radius and the rows but not the pointers, which the caller must vouch for.
int64_t Beaty_Box_Blur_f32_Stripe(void* pool, const float* source, int32_t width, int32_t height, int32_t sourcePitch,
                                  float* destination, int32_t destinationPitch, int32_t firstRow, int32_t endRow,
                                  int32_t radius) {
  return resultOf(blurRows(pool, {source, width, height, sourcePitch}, {destination, width, height, destinationPitch},
                           firstRow, endRow, radius, Border::kMirroredTwice, "Beaty_Box_Blur_f32_Stripe"));
}

// The radius stands before the rows here and after them in the stripe call. All three are of the
// same type, so the compiler won't notice a mix-up.
int32_t Beaty_Box_Blur_f32(void* pool, const float* source, int32_t width, int32_t height, int32_t sourcePitch,
                           float* destination, int32_t destinationPitch, int32_t radius, int32_t firstRow,
                           int32_t endRow) {
  return static_cast<int32_t>(Beaty_Box_Blur_f32_Stripe(pool, source, width, height, sourcePitch, destination,
                                                        destinationPitch, firstRow, endRow, radius));
}

// Runs without a pool and ignores the last argument. The rows come before the radius again.
int32_t Beaty_Image_BoxBlur_Stripe_neon_f32(const float* source, int32_t width, int32_t height, int32_t sourcePitch,
                                            float* destination, int32_t destinationPitch, int32_t firstRow,
                                            int32_t endRow, int32_t radius, float*) {
  return Beaty_Box_Blur_f32(nullptr, source, width, height, sourcePitch, destination, destinationPitch, radius,
                            firstRow, endRow);
}

int64_t _BoxBlurGrayRowsf32(void* pool, const VVAR* source, VVAR* destination, int32_t radius, int32_t firstRow,
                            int32_t endRow) {
  // Both blocks must be known to exist before their sizes are compared.
  if (!source || !destination || !source->pData || !destination->pData) return kNullArgument;
  if (!sameSize(*source, *destination)) return kSizesDiffer;
  return resultOf(blurRows(pool, planeOf<float>(*source), planeOf<float>(*destination), firstRow, endRow, radius,
                           Border::kMirroredTwice, "_BoxBlurGrayRowsf32"));
}

// A 3 x 3 mean over the whole block. It mirrors the edges by another rule than the calls above, so
// radius 1 there can give other values along the border.
int64_t _vSmoothf32Radius1(void* pool, const VVAR* source, VVAR* destination) {
  if (!source || !destination || !source->pData || !destination->pData) return kNullArgument;
  if (!sameSize(*source, *destination)) return kSizesDiffer;
  return resultOf(blurRows(pool, planeOf<float>(*source), planeOf<float>(*destination), 0, source->i32Height, 1,
                           Border::kMirrored, "_vSmoothf32Radius1"));
}
