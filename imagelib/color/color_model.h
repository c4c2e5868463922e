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

// The luma of a pixel of bytes, exact because its factors are whole thousandths.
constexpr uint8_t lumaOf(int b, int g, int r) {
  return static_cast<uint8_t>((956301 * b + 4924113 * g + 2508194 * r + (1 << 22) + 400) >> 23);
}

}  // namespace kelo
