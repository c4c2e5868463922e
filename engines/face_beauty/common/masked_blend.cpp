/*
 * Mixes the source into the destination in place, byte by byte, with a weight of mask value times
 * strength out of 255. Weight 0 leaves a byte as it was.
 */
#include "engines/face_beauty/common/masked_blend.h"

#include "imagelib/base/plane.h"

namespace kelo {

void blendThroughMask(const VImage& source, const VBLK& mask, float strength, const VImage& destination) {
  const auto weight = [strength](uint8_t covered) { return static_cast<int>(static_cast<float>(covered) * strength); };
  const ConstPlane cover = plane(mask), luma = plane(source, 0), chroma = plane(source, 1);
  const Plane outLuma = plane(destination, 0), outChroma = plane(destination, 1);
  for (int y = 0; y < luma.height; ++y) {
    const uint8_t *covered = cover.row(y), *in = luma.row(y);
    uint8_t* __restrict out = outLuma.row(y);
    for (int x = 0; x < luma.width; ++x) {
      // A mask value of 200 at strength 0.5 gives a = 100, so white over black becomes 100.
      const int a = weight(covered[x]);
      out[x] = static_cast<uint8_t>((a * in[x] + (255 - a) * out[x]) / 255);
    }
  }
  for (int y = 0; y < chroma.height; ++y) {
    // Chroma has half the rows, and both bytes of a pair take the weight at their upper left luma
    // pixel, or the colour would shift.
    const uint8_t *covered = cover.row(2 * y), *in = chroma.row(y);
    uint8_t* __restrict out = outChroma.row(y);
    for (int x = 0; x < chroma.width; x += 2) {
      const int a = weight(covered[x]);
      for (int i = x; i < x + 2; ++i) out[i] = static_cast<uint8_t>((a * in[i] + (255 - a) * out[i] + 128) / 255);
    }
  }
}

}  // namespace kelo
