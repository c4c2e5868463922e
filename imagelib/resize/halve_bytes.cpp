/*
 * Shrinks a plane to half its width and height: each target sample is the rounded mean of a 2 x 2
 * block of one channel. Widths count samples, so a source row must hold 2 * target.width of them,
 * and the source 2 * endRow rows. Whole vectors come first, then a scalar loop with the same
 * rounding ends the row.
 */
#include "imagelib/resize/halve_bytes.h"

#include "imagelib/base/interleave.h"

HWY_BEFORE_NAMESPACE();
namespace kelo {
namespace {

constexpr hn::ScalableTag<uint16_t> kSums;
constexpr int kMeansAtOnce = hn::MaxLanes(kByteVector);

// Brings the two bytes of each sum next to each other.
template <int kChannels>
ByteVector pairs(const uint8_t* bytes) {
  const ByteVector vector = hn::LoadU(kByteVector, bytes);
  if constexpr (kChannels == 1) return vector;
  // With two channels, bytes 0 and 2 belong to one sum and 1 and 3 to the next.
  alignas(16) static constexpr uint8_t kFrom[16] = {0, 2, 1, 3, 4, 6, 5, 7, 8, 10, 9, 11, 12, 14, 13, 15};
  return hn::TableLookupBytes(vector, hn::LoadDup128(kByteVector, kFrom));
}

auto sums(ByteVector pairs) {
  const auto words = hn::BitCast(kSums, pairs);
  return hn::Add(hn::And(words, hn::Set(kSums, 255)), hn::ShiftRight<8>(words));
}

// Rounded means in the even bytes.
template <int kChannels>
ByteVector means(const uint8_t* top, const uint8_t* bottom) {
  const auto sum = hn::Add(sums(pairs<kChannels>(top)), sums(pairs<kChannels>(bottom)));
  // Four bytes of 255 give (1020 + 2) >> 2 = 255, so the odd bytes stay 0 and ConcatEven loses
  // nothing.
  return hn::BitCast(kByteVector, hn::ShiftRight<2>(hn::Add(sum, hn::Set(kSums, 2))));
}

}  // namespace

template <int kChannels>
void halveBytes(ConstPlane source, Plane target, int firstRow, int endRow) {
  for (int y = firstRow; y < endRow; ++y) {
    const uint8_t *top = source.row(2 * y), *bottom = source.row(2 * y + 1);
    uint8_t* out = target.row(y);
    int x = 0;
    for (; x <= target.width - kMeansAtOnce; x += kMeansAtOnce) {
      // Processors fetch ahead by themselves only up to the end of a page, and a photo's row is about that long.
      __builtin_prefetch(top + 2 * source.pitch + 2 * x);
      __builtin_prefetch(bottom + 2 * source.pitch + 2 * x);
      const ByteVector low = means<kChannels>(top + 2 * x, bottom + 2 * x);
      const ByteVector high = means<kChannels>(top + 2 * x + kMeansAtOnce, bottom + 2 * x + kMeansAtOnce);
      hn::StoreU(hn::ConcatEven(kByteVector, high, low), kByteVector, out + x);
    }
    for (; x < target.width; ++x) {
      // With two channels, x = 5 is the second sample of pixel 2: left = 10 - 1 = 9 and right =
      // 11, the second samples of pixels 4 and 5.
      const int left = 2 * x - x % kChannels, right = left + kChannels;
      out[x] = static_cast<uint8_t>((top[left] + top[right] + bottom[left] + bottom[right] + 2) >> 2);
    }
  }
}

template void halveBytes<1>(ConstPlane, Plane, int, int);
template void halveBytes<2>(ConstPlane, Plane, int, int);

}  // namespace kelo
HWY_AFTER_NAMESPACE();
