// The colour model behind every conversion: full-range YCbCr as in JFIF, chroma centred on 128.
#pragma once

#include <algorithm>
#include <cstdint>

namespace kelo {

struct Bgr {
  float b, g, r;
};

struct Yuv {
  float y, u, v;
};

// Neighbouring conversions write these factors with more or fewer digits, and their results differ.
struct ColorFactors {
  float uFromR, uFromG;  // beside 0.5 of blue
  float vFromG, vFromB;  // beside 0.5 of red
  float gFromU, gFromV;
};
inline constexpr ColorFactors kJfif = {0.16875f, 0.33126f, 0.41869f, 0.08131f, 0.34413f, 0.71414f};

constexpr Yuv toYuv(const Bgr& color, const ColorFactors& factors = kJfif) {
  const auto [b, g, r] = color;
  return {0.114f * b + 0.587f * g + 0.299f * r, 0.5f * b - factors.uFromR * r - factors.uFromG * g + 128.0f,
          0.5f * r - factors.vFromG * g - factors.vFromB * b + 128.0f};
}

constexpr Bgr toBgr(const Yuv& color, const ColorFactors& factors = kJfif) {
  const float u = color.u - 128.0f, v = color.v - 128.0f;
  return {color.y + 1.772f * u, color.y - factors.gFromU * u - factors.gFromV * v, color.y + 1.402f * v};
}

// Rounds and clamps; NaN gives 0. Unlike `saturate` it turns into vector code.
constexpr uint8_t toByte(float value) { return static_cast<uint8_t>(std::min(255.0f, std::max(0.0f, value + 0.5f))); }

// The rest works on bytes in fixed point, for an int or for a type that holds several. 23 bits of fraction round as the
// decimal factors themselves do; a little more than half lifts ties that a factor's own rounding lowered.

constexpr int kFractionBits = 23;
constexpr int fixedPoint(double factor) { return static_cast<int>(factor * (1 << kFractionBits) + 0.5); }

constexpr uint8_t lumaOf(int b, int g, int r) {
  const int sum = fixedPoint(0.114) * b + fixedPoint(0.587) * g + fixedPoint(0.299) * r;
  return static_cast<uint8_t>((sum + fixedPoint(0.5) + 400) >> kFractionBits);
}

template <class Int>
struct ChromaSample {
  Int v, u;
};

// The chroma of a 2 x 2 block, from the sums of its pixels.
template <class Int>
constexpr ChromaSample<Int> blockChroma(Int b, Int g, Int r) {
  using std::min;
  const Int v = r * fixedPoint(0.5 / 4) - g * fixedPoint(0.41869 / 4) - b * fixedPoint(0.08131 / 4);
  const Int u = b * fixedPoint(0.5 / 4) - g * fixedPoint(0.33126 / 4) - r * fixedPoint(0.16875 / 4);
  return {min((v + fixedPoint(0.5)) >> kFractionBits, Int(127)) + 128,
          min((u + fixedPoint(0.5)) >> kFractionBits, Int(127)) + 128};
}

// What a chroma sample adds to the luma of its pixels.
template <class Int>
struct Offsets {
  Int b, g, r;
};

struct OffsetFactors {
  int fractionBits, half;
  int bFromU, gFromU, gFromV, rFromV;
};
inline constexpr OffsetFactors kJfifOffsets = {kFractionBits,       fixedPoint(0.5) + 64, fixedPoint(1.772),
                                               fixedPoint(0.34413), fixedPoint(0.71414),  fixedPoint(1.402)};

template <OffsetFactors k, class Int>
constexpr Offsets<Int> offsetsOf(Int v, Int u) {
  v = v - 128;
  u = u - 128;
  return {(u * k.bFromU + k.half) >> k.fractionBits, (Int(k.half) - u * k.gFromU - v * k.gFromV) >> k.fractionBits,
          (v * k.rFromV + k.half) >> k.fractionBits};
}

}  // namespace kelo
