/*
 * Recolours an NV21 image by way of a luma plane halved twice. Each pixel of the smallest plane is
 * joined with the mean of the chroma it covers and looked up in the table; the result replaces
 * that small luma and shifts the chroma in place. The two levels then carry the luma change
 * upwards, first into the half-size plane and from there into the image.
 */
#include "imagelib/filters/color_table.h"

#include "imagelib/base/saturate.h"
#include "imagelib/color/color_model.h"
#include "imagelib/filters/coarse_level.h"

namespace kelo {
namespace {

// The steps are 3, 51 and 867 bytes.
constexpr int kRed = 3, kGreen = kTableNodes * kRed, kBlue = kTableNodes * kGreen;  // bytes to the next node

// `part` sixteenths of the way.
constexpr int between(int from, int to, int part) { return (from * (16 - part) + to * part + 8) >> 4; }

Bgr lookUp(const ColorTable& table, uint8_t b, uint8_t g, uint8_t r) {
  // The high four bits pick the node and are at most 15, so the next node, at most 16, is still in
  // the table. The low four bits are the way towards it: red 37 lies 5 sixteenths past node 2, and
  // between entries 100 and 116 that gives (1100 + 580 + 8) >> 4 = 105.
  const uint8_t* cell = table.data() + (b >> 4) * kBlue + (g >> 4) * kGreen + (r >> 4) * kRed;
  const auto channel = [=](int index) {
    const auto alongRed = [=](const uint8_t* node) { return between(node[index], node[kRed + index], r & 15); };
    const auto alongGreen = [=](const uint8_t* node) {
      return between(alongRed(node), alongRed(node + kGreen), g & 15);
    };
    return static_cast<float>(between(alongGreen(cell), alongGreen(cell + kBlue), b & 15));
  };
  return {channel(0), channel(1), channel(2)};
}

int mean(int a, int b) { return (a + b + 1) >> 1; }

// Each base pixel lies over 2 x 2 chroma samples, or what there is of them at the right and lower edge. They keep their
// distance from their mean.
void adjust(const ColorTable& table, Plane base, Plane chroma) {
  for (int y = 0; y < base.height; ++y) {
    uint8_t* luma = base.row(y);
    uint8_t *upper = chroma.row(2 * y), *lower = chroma.row(std::min(2 * y + 1, chroma.height - 1));
    for (int x = 0; x < base.width; ++x) {
      // Chroma is counted in bytes, two to a pair. With 198 bytes in a row the last x is 49, and
      // left and right are both 196, so the one remaining pair stands in for its missing
      // neighbour.
      const int left = 4 * x, right = std::min(left + 2, chroma.width - 2);
      const auto meanFrom = [&](int i) {
        return mean(mean(upper[left + i], lower[left + i]), mean(upper[right + i], lower[right + i]));
      };
      const int v = meanFrom(0), u = meanFrom(1);
      const Bgr from = toBgr({static_cast<float>(luma[x]), static_cast<float>(u), static_cast<float>(v)});
      const Yuv to = toYuv(lookUp(table, toByte(from.b), toByte(from.g), toByte(from.r)));
      luma[x] = toByte(to.y);
      // V comes before U, as in the plane. Since left is a multiple of 4, i % 2 picks the matching
      // shift.
      const int shifts[] = {toByte(to.v) - v, toByte(to.u) - u};
      for (int row = 2 * y; row < std::min(2 * y + 2, chroma.height); ++row)
        for (int i = left; i < right + 2; ++i) chroma.row(row)[i] = saturateU8(chroma.row(row)[i] + shifts[i % 2]);
    }
  }
}

}  // namespace

Status applyColorTable(void* pool, const ColorTable& table, const VImage& image) {
  CoarseLevel half, quarter;
  // Both levels are made before anything is written, so a failure here leaves the image as it was.
  KELO_RETURN_IF_ERROR(half.create(pool, plane(image)));
  KELO_RETURN_IF_ERROR(quarter.create(pool, half.pixels()));
  adjust(table, quarter.pixels(), plane(image, 1));
  // This must come before half is applied: it puts the change into half's pixels, where the next
  // call finds it.
  quarter.applyTo(half.pixels());
  half.applyTo(plane(image));
  return {};
}

}  // namespace kelo
