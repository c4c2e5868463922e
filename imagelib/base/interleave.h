// Pixels of 3 bytes taken apart into a vector for each channel and put together again, where g++'s own vector code lags
// behind. Include this for Highway too.
#pragma once

// x86-64-v3 doesn't promise these instructions, and without them Highway would fall back to an older processor.
#ifndef HWY_DISABLE_PCLMUL_AES
#define HWY_DISABLE_PCLMUL_AES
#endif
#include <hwy/highway.h>

#include <array>
#include <cstdint>

HWY_BEFORE_NAMESPACE();
namespace kelo {

namespace hn = hwy::HWY_NAMESPACE;

constexpr hn::ScalableTag<uint8_t> kByteVector;
using ByteVector = hn::Vec<decltype(kByteVector)>;

#if HWY_TARGET == HWY_AVX2

// Three blocks of 16 constants, one for each k from 0 to 2.
template <class Value>
constexpr auto threeBlocks(Value value) {
  std::array<std::array<uint8_t, 16>, 3> blocks = {};
  for (int k = 0; k < 3; ++k)
    for (int i = 0; i < 16; ++i) blocks[k][i] = static_cast<uint8_t>(value(i, k));
  return blocks;
}

// Highway moves every byte with nine shuffles. Three are enough: since 3 and 16 have no common factor, byte i of a
// channel can lie at 3 i + channel (modulo 16) for all three parts of the pixels at once, which then only select. There
// 11 undoes the 3.
class Interleaver3 {
 public:
  static void store(ByteVector first, ByteVector second, ByteVector third, uint8_t* pixels) {
    const ByteVector a = spread(first, 0), b = spread(second, 1), c = spread(third, 2);
    const ByteVector low = select(a, b, c), middle = select(b, c, a), high = select(c, a, b);
    hn::StoreU(hn::ConcatLowerLower(kByteVector, middle, low), kByteVector, pixels);
    hn::StoreU(hn::ConcatUpperLower(kByteVector, low, high), kByteVector, pixels + 32);
    hn::StoreU(hn::ConcatUpperUpper(kByteVector, high, middle), kByteVector, pixels + 64);
  }

  static void load(const uint8_t* pixels, ByteVector& first, ByteVector& second, ByteVector& third) {
    const ByteVector x = hn::LoadU(kByteVector, pixels), y = hn::LoadU(kByteVector, pixels + 32),
                     z = hn::LoadU(kByteVector, pixels + 64);
    const ByteVector low = hn::ConcatUpperLower(kByteVector, y, x), middle = hn::ConcatLowerUpper(kByteVector, z, x),
                     high = hn::ConcatUpperLower(kByteVector, z, y);
    first = gather(select(low, high, middle), 0);
    second = gather(select(middle, low, high), 1);
    third = gather(select(high, middle, low), 2);
  }

 private:
  // The bytes whose position in a block of 16 leaves the rest 0, 1 or 2 when divided by 3.
  static ByteVector select(ByteVector rest0, ByteVector rest1, ByteVector rest2) {
    return hn::IfThenElse(everyThird(0), rest0, hn::IfThenElse(everyThird(1), rest1, rest2));
  }
  static hn::Mask<decltype(kByteVector)> everyThird(int rest) {
    alignas(16) static constexpr auto kMasks = threeBlocks([](int i, int rest) { return i % 3 == rest ? 0xFF : 0; });
    return hn::MaskFromVec(hn::LoadDup128(kByteVector, kMasks[rest].data()));
  }
  static ByteVector spread(ByteVector bytes, int channel) {
    alignas(16) static constexpr auto kFrom =
        threeBlocks([](int i, int channel) { return (i - channel + 16) * 11 % 16; });
    return hn::TableLookupBytes(bytes, hn::LoadDup128(kByteVector, kFrom[channel].data()));
  }
  static ByteVector gather(ByteVector bytes, int channel) {
    alignas(16) static constexpr auto kFrom = threeBlocks([](int i, int channel) { return (3 * i + channel) % 16; });
    return hn::TableLookupBytes(bytes, hn::LoadDup128(kByteVector, kFrom[channel].data()));
  }
};

#else

struct Interleaver3 {
  static void store(ByteVector first, ByteVector second, ByteVector third, uint8_t* pixels) {
    hn::StoreInterleaved3(first, second, third, kByteVector, pixels);
  }
  static void load(const uint8_t* pixels, ByteVector& first, ByteVector& second, ByteVector& third) {
    hn::LoadInterleaved3(kByteVector, pixels, first, second, third);
  }
};

#endif

// Exchanges the two bytes of each pair, which turns NV12 chroma into NV21 and back; in place too.
inline void swapPairs(const uint8_t* source, int pairs, uint8_t* destination) {
  for (int i = 0; i < pairs; ++i) {
    const uint8_t first = source[2 * i], second = source[2 * i + 1];
    destination[2 * i] = second;
    destination[2 * i + 1] = first;
  }
}

}  // namespace kelo
HWY_AFTER_NAMESPACE();
