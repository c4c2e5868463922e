/*
 * Recolours an NV21 image through a three-dimensional table without blurring it. Luma is halved
 * twice, each of its coarse pixels is looked up together with the mean chroma below it, and the
 * change is added back: to luma through the two levels, to chroma directly. mixTables prepares
 * such a table for a level.
 */
#include "engines/face_beauty/common/color_table.h"

#include "engines/face_beauty/common/coarse_level.h"
#include "engines/face_beauty/common/feature.h"
#include "imagelib/base/saturate.h"
#include "imagelib/color/color_model.h"

namespace kelo {
namespace {

// That is 3, 51 and 867 bytes.
constexpr int kRed = 3, kGreen = kTableNodes * kRed, kBlue = kTableNodes * kGreen;  // bytes to the next node

// `part` sixteenths of the way.
constexpr int between(int from, int to, int part) { return (from * (16 - part) + to * part + 8) >> 4; }

Bgr lookUp(const ColorTable& table, uint8_t b, uint8_t g, uint8_t r) {
  // The upper four bits choose the node, the lower four the way to the next: 200 is node 12 and 8
  // sixteenths. Even 255 starts at node 15, so the next node, 16, still exists.
  const uint8_t* cell = table.data() + (b >> 4) * kBlue + (g >> 4) * kGreen + (r >> 4) * kRed;
  const auto channel = [=](int index) {
    // Interpolates along red, then between two such results along green, then between two of those
    // along blue, so that all eight corners of the cell take part. Each step rounds.
    const auto alongRed = [=](const uint8_t* node) { return between(node[index], node[kRed + index], r & 15); };
    const auto alongGreen = [=](const uint8_t* node) {
      return between(alongRed(node), alongRed(node + kGreen), g & 15);
    };
    return static_cast<float>(between(alongGreen(cell), alongGreen(cell + kBlue), b & 15));
  };
  return {channel(0), channel(1), channel(2)};
}

int mean(int a, int b) { return (a + b + 1) >> 1; }

// Each base pixel lies over 2 x 2 chroma samples, which keep their distance from their mean.
void adjust(const ColorTable& table, Plane base, Plane chroma) {
  for (int y = 0; y < base.height; ++y) {
    uint8_t* luma = base.row(y);
    for (int x = 0; x < base.width; ++x) {
      // A base pixel stands for 4 x 4 luma pixels, hence two chroma rows and two V, U pairs in
      // each, which are 4 bytes.
      uint8_t* upper = chroma.row(2 * y) + 4 * x;
      uint8_t* lower = chroma.row(2 * y + 1) + 4 * x;
      // Index 0 is V and 1 is U; the same channel of the next pair is 2 bytes on.
      const auto meanFrom = [&](int i) { return mean(mean(upper[i], lower[i]), mean(upper[i + 2], lower[i + 2])); };
      const int v = meanFrom(0), u = meanFrom(1);
      const Bgr from = toBgr({static_cast<float>(luma[x]), static_cast<float>(u), static_cast<float>(v)});
      const Yuv to = toYuv(lookUp(table, toByte(from.b), toByte(from.g), toByte(from.r)));
      luma[x] = toByte(to.y);
      // Samples are shifted, not replaced. If the mean of V goes from 120 to 126, samples of 118
      // and 122 become 124 and 128.
      const int shifts[] = {toByte(to.v) - v, toByte(to.u) - u};
      for (uint8_t* samples : {upper, lower})
        for (int i = 0; i < 4; ++i) samples[i] = saturateU8(samples[i] + shifts[i % 2]);
    }
  }
}

}  // namespace

ColorTable mixTables(const ColorTable& mild, const ColorTable& strong, int level) {
  // Level 75 gives 25, so entries of 100 and 200 mix to 150. Levels up to 50 yield the mild table
  // unchanged.
  const int more = std::clamp(level - 50, 0, 50);
  ColorTable mixed;
  for (size_t i = 0; i < mixed.size(); ++i)
    mixed[i] = static_cast<uint8_t>(((50 - more) * mild[i] + more * strong[i]) / 50);
  return mixed;
}

Status eyeBrighten_colorAdjust_neon(void* pool, const ColorTable& table, VImage& image) {
  // Both levels are made before anything is written, so a failure leaves the image as it was.
  CoarseLevel half, quarter;
  Status status = half.create(pool, plane(image));
  if (status.ok()) status = quarter.create(pool, half.pixels());
  KELO_RETURN_IF_ERROR(status);
  adjust(table, quarter.pixels(), plane(image, 1));
  // The quarter has to go into the half before the half goes into the image, or the new luma would
  // not arrive there.
  quarter.applyTo(half.pixels());
  half.applyTo(plane(image));
  return {};
}

}  // namespace kelo
