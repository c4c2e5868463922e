#include "imagelib/blend/block_merge.h"

#include "imagelib/base/result.h"
#include "kelo/blend.h"

namespace kelo {
namespace {

void mergePart(const ConstPlane& below, const ConstPlane& above, const ConstPlane& mask, const VRECT& part,
               const Plane& out) {
  const int64_t stepX = (int64_t{mask.width} << 16) / out.width, stepY = (int64_t{mask.height} << 16) / out.height;
  for (int y = part.top; y < part.bottom; ++y) {
    const uint8_t* shares = mask.row(static_cast<int>(y * stepY >> 16));
    for (int x = part.left; x < part.right; ++x) {
      const int share = shares[x * stepX >> 16];
      out.row(y)[x] = static_cast<uint8_t>(((255 - share) * below.row(y)[x] + share * above.row(y)[x] + 128) / 255);
    }
  }
}

}  // namespace

void mergeThroughMask(ConstPlane below, ConstPlane above, ConstPlane mask, Plane out) {
  if (out.width > 0) mergePart(below, above, mask, {0, 0, out.width, out.height}, out);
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
  const int partWidth = part.right - part.left, partHeight = part.bottom - part.top;
  if (partWidth < 1 || partHeight < 1) return kOk;
  if (!mask->pu8Data) {
    copyPlane<uint8_t>(plane(*overlay).part(part.left, part.top, partWidth, partHeight),
                       plane(*destination).part(part.left, part.top, partWidth, partHeight));
    return kOk;
  }
  if (mask->i32Width < 1 || mask->i32Height < 1) return kInvalidValue;
  mergePart(plane(*base), plane(*overlay), plane(*mask), part, plane(*destination));
  return kOk;
}

int64_t VMergeGrayMaskWithRGB(void*, const VImage* image, const VBLK*, const int32_t* position, void*, int64_t,
                              uint32_t type, const VImage* other) {
  constexpr int64_t kUnknownType = 3;
  if (image->i32Width != other->i32Width || image->i32Height != other->i32Height ||
      image->u32PixelArrayFormat != other->u32PixelArrayFormat)
    return kInvalidValue;
  const bool outside = position[0] >= image->i32Width || position[1] >= image->i32Height;
  return outside || type == 1 || type == 2 ? int64_t{kOk} : kUnknownType;
}
