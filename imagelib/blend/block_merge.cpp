/*
 * Mixes two planes of bytes under a mask that may have another scale. The work runs by rows in
 * pieces of up to 256 samples: the mask's samples are gathered with 16-bit fixed-point steps, then
 * the piece is mixed over plain arrays. mergeThroughMask and the exported block merges share this
 * core. They differ in the step from row to row: the first fits the mask's height to the output,
 * the others use the step of the widths for both directions.
 */
#include "imagelib/blend/block_merge.h"

#include <algorithm>
#include <array>

#include "imagelib/base/point.h"
#include "imagelib/base/result.h"
#include "imagelib/base/vector_loop.h"
#include "kelo/blend.h"

namespace kelo {
namespace {

// The sum is at most 255 * 255 + 128 = 65,153, so 16 bits hold it. Shares of 0 and 255 give back
// `below` and `above` exactly. With 100 below, 200 above and a share of 51, (204 * 100 + 51 * 200
// + 128) / 255 is 120.
void mergeRow(const uint8_t* below, const uint8_t* above, const uint8_t* shares, int count, uint8_t* out) {
  KELO_VECTOR_LOOP
  for (int x = 0; x < count; ++x)
    out[x] = static_cast<uint16_t>((255 - shares[x]) * below[x] + shares[x] * above[x] + 128) / 255;
}

// Samples of a mask for each one of a block, times 65,536.
int64_t stepOf(int mask, int block) { return (int64_t{mask} << 16) / block; }

// Below the mask, its last row counts.
void mergePart(const ConstPlane& below, const ConstPlane& above, const ConstPlane& mask, int64_t stepX, int64_t stepY,
               const VRECT& part, const Plane& out) {
  std::array<uint8_t, 256> picked;
  for (int y = part.top; y < part.bottom; ++y) {
    // Rows and columns count from the block's edge and not from the part's, so a part sees the
    // same shares as it would in a merge of the whole block.
    const uint8_t* shares = mask.row(static_cast<int>(std::min<int64_t>(y * stepY >> 16, mask.height - 1)));
    for (int left = part.left; left < part.right; left += static_cast<int>(picked.size())) {
      const int count = std::min(part.right - left, static_cast<int>(picked.size()));
      // Columns need no clamp because the step is rounded down: for a mask of 11 and a block of 37
      // it is 19,483, and the last column, 36, reads mask column 10.
      for (int i = 0; i < count; ++i) picked[i] = shares[(left + i) * stepX >> 16];
      mergeRow(below.row(y) + left, above.row(y) + left, picked.data(), count, out.row(y) + left);
    }
  }
}

}  // namespace

void mergeThroughMask(ConstPlane below, ConstPlane above, ConstPlane mask, Plane out) {
  // An empty output has to leave here, as stepOf divides by its size.
  if (out.width < 1 || out.height < 1) return;
  mergePart(below, above, mask, stepOf(mask.width, out.width), stepOf(mask.height, out.height),
            {0, 0, out.width, out.height}, out);
}

}  // namespace kelo

using namespace kelo;

namespace {

bool sameSize(const VBLK& a, const VBLK& b) { return a.i32Width == b.i32Width && a.i32Height == b.i32Height; }

}  // namespace

int64_t VMergeBlkByMask(const VBLK* base, const VBLK* overlay, VBLK* destination, const VBLK* mask) {
  return VMergeBlkByMaskEx(base, overlay, destination, mask, nullptr);
}

int64_t VMergeBlkByMaskEx(const VBLK* base, const VBLK* overlay, VBLK* destination, const VBLK* mask,
                          const VRECT* rect) {
  if (!sameSize(*base, *destination) || !sameSize(*overlay, *destination)) return kInvalidValue;
  const int width = destination->i32Width, height = destination->i32Height;
  const VRECT part = rect ? *rect : VRECT{0, 0, width, height};
  if (part.left < 0 || part.top < 0 || part.right > width || part.bottom > height) return kInvalidValue;
  const int partWidth = widthOf(part), partHeight = heightOf(part);
  // An empty part succeeds before the pixels are looked at, so blocks without data pass here.
  if (partWidth < 1 || partHeight < 1) return kOk;
  if (!base->pu8Data || !overlay->pu8Data || !destination->pu8Data) return kNullArgument;
  // Without mask data the overlay counts in full, but still just inside the part.
  if (!mask->pu8Data) {
    copyPlane<uint8_t>(plane(*overlay).part(part.left, part.top, partWidth, partHeight),
                       plane(*destination).part(part.left, part.top, partWidth, partHeight));
    return kOk;
  }
  if (mask->i32Width < 1 || mask->i32Height < 1) return kInvalidValue;
  // Callers merge strips of a block under a mask that goes on below them: only the widths tell its scale.
  const int64_t step = stepOf(mask->i32Width, width);
  // With a mask half as wide as the block the step is 32,768, so row 10 reads mask row 5, however
  // high the mask is.
  mergePart(plane(*base), plane(*overlay), plane(*mask), step, step, part, plane(*destination));
  return kOk;
}

int64_t VMergeGrayMaskWithRGB(void*, const VImage* image, const VBLK*, const int32_t* position, void*, int64_t,
                              uint32_t type, const VImage* other) {
  constexpr int64_t kUnknownType = 3;
  if (image->i32Width != other->i32Width || image->i32Height != other->i32Height ||
      image->u32PixelArrayFormat != other->u32PixelArrayFormat)
    return kInvalidValue;
  // A position beyond the right or bottom edge succeeds whatever the type is.
  const bool outside = position[0] >= image->i32Width || position[1] >= image->i32Height;
  return outside || type == 1 || type == 2 ? int64_t{kOk} : kUnknownType;
}
