// A plane that guides itself. A window with this mean and variance has the coefficients
//
//   a = variance / (variance + eps),  b = (1 - a) * mean,  and  output = a * source + b.
//
// They aren't averaged over the windows that cover a sample.
#include <array>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/saturate.h"
#include "imagelib/filters/guided/reduced_plane.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

// With three fraction bits b reaches 255 * 8 = 2040, which fits 16 bits; with eleven it wouldn't.
constexpr int kSlopeBits = 11, kOne = 1 << kSlopeBits;  // b has eight bits fewer

// A view without a copy: the plane's memory must outlive it. The const is cast away, so an image
// made from a source may only be read.
VImage grayImage(const ConstPlane& plane) {
  return {kPixelGray,
          plane.width,
          plane.height,
          0,
          {const_cast<uint8_t*>(plane.data)},
          {static_cast<int32_t>(plane.pitch)}};
}

Status reduce(Threads threads, const ConstPlane& source, ReducedPlane& reduced) {
  const Plane& target = reduced.plane();
  // The ratio must be exact in both directions: 1280 x 720 to 320 x 180 matches 4, while 1282 x
  // 720 goes to the general resize.
  for (const int ratio : {2, 4})
    if (source.width == ratio * target.width && source.height == ratio * target.height)
      return reduced.reduce(threads, source) ? Status() : cvAllocationFailure();
  return resizeFixed(grayImage(source), grayImage(target), kFixBilinear);
}

}  // namespace

Status filterBySelf(Threads threads, const ConstPlane& source, const Plane& output, const GuidedSetup& setup) {
  ReducedPlane reduced;
  if (!reduced.create(setup)) return cvAllocationFailure();
  KELO_RETURN_IF_ERROR(reduce(threads, source, reduced));

  const float count = setup.count(), share = 1 / count, offsetShare = 1 / (256 * count);
  const float regular = count * setup.variance;
  return parallelRows(threads, setup.height, 1, [&](int first, int end) -> Status {
    // Sums of whole numbers are the same wherever they begin, so each band can keep its own and
    // start at any row.
    BoxSums<uint32_t> sums = windowsOf(setup), squares = windowsOf(setup);
    if (!sums || !squares) return cvAllocationFailure();
    const auto coefficients = [&](int y, const std::array<int16_t*, 2>& lines) {
      const uint32_t* sum = sums.at(y, valuesOf(reduced.plane()));
      const uint32_t* square = squares.at(y, productsOf(reduced.plane(), reduced.plane()));
      int16_t* __restrict a = lines[0], * __restrict b = lines[1];
      for (int x = 0; x < setup.reducedWidth; ++x) {
        const auto total = static_cast<float>(static_cast<int32_t>(sum[x]));
        // This is count times the variance, and `regular` is scaled alike, so their ratio needs no
        // division by count. The signed casts need sums below 2^31: squares of up to 65025 allow
        // windows of 33025 samples.
        const float variance =
            std::max(static_cast<float>(static_cast<int32_t>(square[x])) - total * share * total, 0.0f);
        // The lower bound avoids 0 / 0 in a flat window without regularisation; the slope is then
        // 0.
        const float slope = kOne * variance / std::max(regular + variance, 1e-6f);
        a[x] = static_cast<int16_t>(static_cast<int32_t>(slope));
        // For 9 samples with total 900 and slope 512, b is 1536 * 900 / 2304 = 600, which is 75 in
        // eighths.
        b[x] = static_cast<int16_t>(static_cast<int32_t>((kOne - slope) * total * offsetShare));
      }
    };
    const auto apply = [&](int y, const std::array<int16_t*, 2>& lines) {
      const int16_t *a = lines[0], *b = lines[1];
      const uint8_t* in = source.row(y);
      uint8_t* out = output.row(y);
      const int width = setup.width;
      // 256 * b brings the offset to the slope's scale, and kOne / 2 rounds. A sample of 120 with
      // a = 512 and b = 600 gives 216064 >> 11 = 105.
      for (int x = 0; x < width; ++x) out[x] = saturateU8((a[x] * in[x] + 256 * b[x] + kOne / 2) >> kSlopeBits);
    };
    const bool done = enlargeRows<int16_t, 2>(enlargedSize(setup), first, end, kGuidedTag, coefficients, apply);
    return done ? Status() : cvAllocationFailure();
  });
}

}  // namespace kelo
