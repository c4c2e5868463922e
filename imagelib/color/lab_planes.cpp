#include "imagelib/color/lab_planes.h"

#include <array>
#include <cmath>

#include "imagelib/color/color_model.h"

namespace kelo {
namespace {

// The curves of the conversion as tables, over more than the range from black to white: saturated colours leave it.
struct Tables {
  static constexpr int kChannelWhite = 255 << 5, kRatioWhite = 1 << 15, kLightWhite = 27853;
  static constexpr int kLastChannel = 300 << 5;

  std::array<float, kLastChannel + 1> light;                   // of a channel in steps of 1/32
  std::array<float, (kRatioWhite * 9 + 4) / 5 + 1> perceived;  // of X, Y or Z as a share of white
  std::array<float, 1 << 15> channel;                          // of light

  Tables() {
    for (size_t i = 0; i < light.size(); ++i) {
      const double share = static_cast<double>(i) / kChannelWhite;
      light[i] = static_cast<float>(share <= 0.04045 ? share / 12.92 : std::pow((share + 0.055) / 1.055, 2.4));
    }
    for (size_t i = 0; i < perceived.size(); ++i) {
      const double ratio = static_cast<double>(i) / kRatioWhite;
      perceived[i] = static_cast<float>(ratio > 0.008856 ? std::cbrt(ratio) : 7.787 * ratio + 16.0 / 116);
    }
    for (size_t i = 0; i < channel.size(); ++i) {
      const double share = static_cast<double>(i) / kLightWhite;
      channel[i] =
          static_cast<float>(255 * (share <= 0.0031308 ? 12.92 * share : 1.055 * std::pow(share, 1 / 2.4) - 0.055));
    }
  }
};

const Tables& tables() {
  static const Tables tables;
  return tables;
}

// Tables are read between loops of plain arithmetic, which the compiler turns into vector code.
constexpr int kStrip = 256;
using Indices = int32_t[kStrip];
using Values = float[kStrip];

template <size_t kSize>
void lookUp(const std::array<float, kSize>& table, const Indices& indices, int width, Values& values) {
  for (int x = 0; x < width; ++x) values[x] = table[indices[x]];
}

// Of the nearest entry. Clamped as a float, since the integer could overflow.
template <size_t kSize>
int32_t indexOf(const std::array<float, kSize>&, float value, int white) {
  constexpr auto kLast = static_cast<float>(kSize - 1);
  return static_cast<int32_t>(std::min(std::max(value * static_cast<float>(white) + 0.5f, 0.0f), kLast));
}

// What chroma adds to a channel, by JFIF's factors with 14 bits of fraction, in the steps of the table of light.
constexpr int offset(int factor, int chroma) { return (factor * (chroma - 128) * 64) >> 15; }

void toLabStrip(const Tables& t, const uint8_t* __restrict y, const uint8_t* __restrict u, const uint8_t* __restrict v,
                int width, float* __restrict l, float* __restrict a, float* __restrict b) {
  Indices i0, i1, i2;
  Values red, green, blue, fx, fy, fz;
  const auto clamped = [](int channel) { return std::min(std::max(channel, 0), int{Tables::kLastChannel}); };
  for (int x = 0; x < width; ++x) {
    i0[x] = clamped(y[x] * 32 + offset(22970, v[x]));
    i1[x] = clamped(y[x] * 32 + offset(-5638, u[x]) + offset(-11700, v[x]));
    i2[x] = clamped(y[x] * 32 + offset(29032, u[x]));
  }
  lookUp(t.light, i0, width, red);
  lookUp(t.light, i1, width, green);
  lookUp(t.light, i2, width, blue);
  for (int x = 0; x < width; ++x) {
    // Shares of white, for the primaries of Display P3.
    const float shareX = (0.4866f * red[x] + 0.2657f * green[x] + 0.1982f * blue[x]) * 1.0520778f;
    const float shareY = 0.229f * red[x] + 0.6917f * green[x] + 0.0793f * blue[x];
    const float shareZ = (0.0451f * green[x] + 1.0439f * blue[x]) * 0.9182736f;
    i0[x] = indexOf(t.perceived, shareX, Tables::kRatioWhite);
    i1[x] = indexOf(t.perceived, shareY, Tables::kRatioWhite);
    i2[x] = indexOf(t.perceived, shareZ, Tables::kRatioWhite);
  }
  lookUp(t.perceived, i0, width, fx);
  lookUp(t.perceived, i1, width, fy);
  lookUp(t.perceived, i2, width, fz);
  for (int x = 0; x < width; ++x) {
    l[x] = std::min(std::max(116.0f * fy[x] - 16.0f, 0.0f), 100.0f);
    a[x] = 500.0f * (fx[x] - fy[x]);
    b[x] = 200.0f * (fy[x] - fz[x]);
  }
}

// The share of white, from what is perceived; near black it follows a line.
inline float shareOf(float perceived, float dark) {
  const float cube = perceived * perceived * perceived, line = dark / 903.3f;
  return cube > 0.008856f ? cube : line;
}

void toYuvStrip(const Tables& t, const float* __restrict l, const float* __restrict a, const float* __restrict b,
                int width, uint8_t* __restrict y, uint8_t* __restrict u, uint8_t* __restrict v) {
  Indices i0, i1, i2;
  Values red, green, blue;
  for (int i = 0; i < width; ++i) {
    const float fy = (l[i] + 16.0f) / 116.0f;
    const float x = 0.9505f * shareOf(fy + a[i] / 500.0f, l[i] + 0.232f * a[i]);
    const float light = shareOf(fy, l[i]);
    const float z = 1.089f * shareOf(fy - b[i] / 200.0f, l[i] - 0.58f * b[i]);
    i0[i] = indexOf(t.channel, 2.4935f * x - 0.9314f * light - 0.4027f * z, Tables::kLightWhite);
    i1[i] = indexOf(t.channel, -0.8295f * x + 1.7627f * light + 0.0236f * z, Tables::kLightWhite);
    i2[i] = indexOf(t.channel, 0.0358f * x - 0.0762f * light + 0.9569f * z, Tables::kLightWhite);
  }
  lookUp(t.channel, i0, width, red);
  lookUp(t.channel, i1, width, green);
  lookUp(t.channel, i2, width, blue);
  for (int i = 0; i < width; ++i) {
    const Yuv yuv = toYuv(Bgr{blue[i], green[i], red[i]});
    y[i] = toByte(yuv.y);
    u[i] = toByte(yuv.u);
    v[i] = toByte(yuv.v);
  }
}

// Calls body(y, x, width) for every strip.
template <class Body>
void forStrips(const PlaneOf<float>& plane, Body&& body) {
  for (int y = 0; y < plane.height; ++y)
    for (int x = 0; x < plane.width; x += kStrip) body(y, x, std::min(plane.width - x, kStrip));
}

}  // namespace

void yuvToLab(const YuvPlanes& yuv, const LabPlanes& lab) {
  const Tables& t = tables();
  forStrips(lab.l, [&](int y, int x, int width) {
    toLabStrip(t, yuv.y.row(y) + x, yuv.u.row(y) + x, yuv.v.row(y) + x, width, lab.l.row(y) + x, lab.a.row(y) + x,
               lab.b.row(y) + x);
  });
}

void labToYuv(const LabPlanes& lab, const YuvPlanes& yuv) {
  const Tables& t = tables();
  forStrips(lab.l, [&](int y, int x, int width) {
    toYuvStrip(t, lab.l.row(y) + x, lab.a.row(y) + x, lab.b.row(y) + x, width, yuv.y.row(y) + x, yuv.u.row(y) + x,
               yuv.v.row(y) + x);
  });
}

}  // namespace kelo
