/*
 * Applies the colour table to a copy and then mixes that into the image in place, brightness by
 * the pixel and colours by blocks of two by two, so that a failure in the steps before the mixing
 * leaves the image untouched.
 */
#include "engines/face_makeup/recolor.h"

#include <algorithm>

#include "imagelib/base/owned.h"

namespace kelo {
namespace {

int coverage(const uint8_t* pixel) { return std::min(pixel[0], pixel[3]); }

}  // namespace

Status recolor(void* pool, const ColorTable& table, const VImage& artwork, int level, const VImage& image) {
  OwnedImage colored;
  KELO_RETURN_IF_ERROR(colored.create(pool, image.i32Width, image.i32Height, kPixelNV21));
  copyPlanes(image, *colored);
  KELO_RETURN_IF_ERROR(applyColorTable(pool, table, *colored));

  const auto blend = [level](uint8_t& old, uint8_t fresh, int covered) {
    constexpr int kWhole = 255 * 100;
    const int share = covered * level;
    // Level 100 and a cover of 255 make a whole, and half of that is added to round. Old 120 and
    // fresh 60 with a cover of 128 at level 100 give 90.
    old = static_cast<uint8_t>((fresh * share + old * (kWhole - share) + kWhole / 2) / kWhole);
  };
  const Plane cover = plane(artwork), luma = plane(image), chroma = plane(image, 1);
  const Plane coloredLuma = plane(*colored), coloredChroma = plane(*colored, 1);
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) blend(luma.row(y)[x], coloredLuma.row(y)[x], coverage(cover.row(y) + 4 * x));
  for (int y = 0; y < chroma.height; ++y) {
    const uint8_t *upper = cover.row(2 * y), *lower = cover.row(2 * y + 1), *fresh = coloredChroma.row(y);
    for (int x = 0; x < chroma.width; x += 2) {
      // The four pixels that share this pair of colour samples count by their mean cover.
      const int block =
          coverage(upper + 4 * x) + coverage(upper + 4 * x + 4) + coverage(lower + 4 * x) + coverage(lower + 4 * x + 4);
      for (int i = x; i < x + 2; ++i) blend(chroma.row(y)[i], fresh[i], block / 4);
    }
  }
  return {};
}

}  // namespace kelo
