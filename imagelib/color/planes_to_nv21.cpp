/*
 * Merges separate planes of blue, green and red into an NV21 image, by blocks of 2 by 2 pixels
 * that share one V and one U. For each pair of rows convertFixed takes the columns up to the last
 * multiple of 8, then convertFloat takes the remaining blocks one at a time. Both write luma for
 * the two rows and V before U into the one row of chroma.
 */
#include <algorithm>

#include "imagelib/base/plane.h"
#include "imagelib/color/color_model.h"
#include "kelo/color.h"

using namespace kelo;

namespace {

constexpr ColorFactors kFactors = {0.1687f, 0.3313f, 0.4187f, 0.0813f};

struct Planes {
  ConstPlane b, g, r;
};

// 14 bits of fraction; luma is cut off, not rounded.
constexpr int kHalfChroma = 2105344;  // 128.5
// The factors add up to 2^14, so white gives exactly 255 and no colour leaves the range of a byte.
constexpr int fixedLuma(int b, int g, int r) { return (4899 * r + 9617 * g + 1868 * b) >> 14; }
// The factors cancel out, so greys give 128. Pure blue gives (8192 * 255 + 2105344) >> 14 = 256,
// one more than a byte holds, which is why blockMean has a limit.
constexpr int fixedU(int b, int g, int r) { return (8192 * b - 5428 * g - 2764 * r + kHalfChroma) >> 14; }
constexpr int fixedV(int b, int g, int r) { return (8192 * r - 6860 * g - 1332 * b + kHalfChroma) >> 14; }

// Down each column rounds down, across the two columns up.
constexpr uint8_t blockMean(int topLeft, int topRight, int bottomLeft, int bottomRight) {
  const int left = (topLeft + bottomLeft) >> 1, right = (topRight + bottomRight) >> 1;
  return static_cast<uint8_t>(std::min((left + right + 1) >> 1, 255));
}

// The width must be even, since chroma reads columns x and x + 1.
void convertFixed(const Planes& planes, int y, int width, const Plane& luma, uint8_t* vu) {
  for (int row = y; row < y + 2; ++row) {
    const uint8_t *b = planes.b.row(row), *g = planes.g.row(row), *r = planes.r.row(row);
    uint8_t* out = luma.row(row);
    for (int x = 0; x < width; ++x) out[x] = static_cast<uint8_t>(fixedLuma(b[x], g[x], r[x]));
  }
  const uint8_t *b0 = planes.b.row(y), *g0 = planes.g.row(y), *r0 = planes.r.row(y);
  const uint8_t *b1 = planes.b.row(y + 1), *g1 = planes.g.row(y + 1), *r1 = planes.r.row(y + 1);
  for (int x = 0; x < width; x += 2) {
    vu[x] = blockMean(fixedV(b0[x], g0[x], r0[x]), fixedV(b0[x + 1], g0[x + 1], r0[x + 1]), fixedV(b1[x], g1[x], r1[x]),
                      fixedV(b1[x + 1], g1[x + 1], r1[x + 1]));
    vu[x + 1] = blockMean(fixedU(b0[x], g0[x], r0[x]), fixedU(b0[x + 1], g0[x + 1], r0[x + 1]),
                          fixedU(b1[x], g1[x], r1[x]), fixedU(b1[x + 1], g1[x + 1], r1[x + 1]));
  }
}

// Adds up chroma as floats and rounds once, after the mean. Two columns share two bytes, so x is
// also the offset into the row of chroma.
void convertFloat(const Planes& planes, int x, int y, const Plane& luma, uint8_t* vu) {
  float u = 0, v = 0;
  for (int row = y; row < y + 2; ++row)
    for (int column = x; column < x + 2; ++column) {
      const Bgr color = {static_cast<float>(planes.b.row(row)[column]), static_cast<float>(planes.g.row(row)[column]),
                         static_cast<float>(planes.r.row(row)[column])};
      const Yuv yuv = toYuv(color, kFactors);
      luma.row(row)[column] = toByte(yuv.y);
      u += yuv.u;
      v += yuv.v;
    }
  vu[x] = toByte(v * 0.25f);
  vu[x + 1] = toByte(u * 0.25f);
}

}  // namespace

void VImgBGR8882NV21u8_neon(VImage* nv21, const VImage* b, const VImage* g, const VImage* r) {
  const Planes planes = {plane(*b), plane(*g), plane(*r)};
  const Plane luma = plane(*nv21), chroma = plane(*nv21, 1);
  // Whole groups of 8 columns are computed in fixed point, the rest in float: their results differ by a step.
  const int grouped = luma.width & ~7;
  // The size is that of the NV21 image, so the three planes must be at least as large. An odd last
  // row or column is not written.
  for (int y = 0; y + 1 < luma.height; y += 2) {
    uint8_t* vu = chroma.row(y / 2);
    convertFixed(planes, y, grouped, luma, vu);
    for (int x = grouped; x + 1 < luma.width; x += 2) convertFloat(planes, x, y, luma, vu);
  }
}
