/*
 * Places a block inside a larger one and fills the border around it, either with the block's own
 * samples mirrored at its edges or with zeros. The exported functions turn their arguments into
 * typed planes, two templates check the sizes and do the work, and resultOf turns their status
 * into the returned code. The checks come before the first write, so a refused call leaves the
 * destination as it was.
 */
#include <algorithm>

#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "kelo/masks.h"

using namespace kelo;

namespace {

// Widths of the border. What lies between the source and the right and bottom ones stays as it is.
struct Margins {
  // Kept in 64 bits, like the offsets callers pass, so that a huge one is refused by the checks
  // instead of being cut to an int first.
  int64_t left, top, right, bottom;
};

// Subtracting the sizes avoids left + width, which could overflow for a huge offset. A block
// larger than the outer one leaves negative room, which no offset from 0 up satisfies.
bool fits(int64_t width, int64_t height, int64_t left, int64_t top, int64_t outerWidth, int64_t outerHeight) {
  return left >= 0 && top >= 0 && left <= outerWidth - width && top <= outerHeight - height;
}

// The right and bottom borders take the rest: a width of 7 in 17 with left 3 leaves 7. They can
// come out negative where the block doesn't fit, which expandMirrored refuses.
template <class T>
Margins marginsAround(const PlaneOf<const T>& source, const PlaneOf<T>& destination, int64_t left, int64_t top) {
  return {left, top, destination.width - source.width - left, destination.height - source.height - top};
}

template <class T>
Status expandMirrored(const PlaneOf<const T>& source, const PlaneOf<T>& destination, const Margins& margins) {
  if (!source.data || !destination.data) return Cause::kMissing;
  const int width = source.width, height = source.height;
  const auto [left, top, right, bottom] = margins;
  // A border wider than the source has nothing left to mirror.
  if (std::min(right, bottom) < 0 || std::max(left, right) > width || std::max(top, bottom) > height ||
      !fits(width + right, height + bottom, left, top, destination.width, destination.height))
    return Cause::kInvalid;

  const int firstRow = static_cast<int>(top), firstColumn = static_cast<int>(left);
  copyPlane(source, destination.part(firstColumn, firstRow, width, height));
  for (int y = firstRow; y < firstRow + height; ++y) {
    T* row = destination.row(y);
    const T* inside = row + left;
    // The edge sample itself is repeated: 1 2 3 with 2 on the left and 1 on the right becomes 2 1
    // 1 2 3 3.
    std::reverse_copy(inside, inside + left, row);
    std::reverse_copy(inside + width - right, inside + width, row + destination.width - right);
  }
  const auto repeatRow = [&](int64_t from, int64_t to) {
    std::copy_n(destination.row(static_cast<int>(from)), destination.width, destination.row(static_cast<int>(to)));
  };
  // Whole rows are copied once their sides are filled, so the corners are mirrored both ways. With
  // top 2, row 2 goes to row 1 and row 3 to row 0.
  for (int64_t i = 0; i < top; ++i) repeatRow(top + i, top - 1 - i);
  const int64_t bottomEdge = destination.height - bottom;
  for (int64_t i = 0; i < bottom; ++i) repeatRow(bottomEdge - 1 - i, bottomEdge + i);
  return {};
}

template <class T>
Status expandWithZeros(const VVAR* destination, const VVAR* source, int64_t left, int64_t top) {
  const PlaneOf<const T> in = planeOf<T>(*source);
  const PlaneOf<T> out = planeOf<T>(*destination);
  if (!in.data || !out.data) return Cause::kMissing;
  if (!fits(in.width, in.height, left, top, out.width, out.height)) return Cause::kInvalid;
  const int firstRow = static_cast<int>(top), firstColumn = static_cast<int>(left);
  copyPlane(in, out.part(firstColumn, firstRow, in.width, in.height));
  for (int y = 0; y < out.height; ++y) {
    T *row = out.row(y), *end = row + out.width;
    // Rows above and below the source are cleared in full, the others just beside the copied
    // samples.
    const bool isBorder = y < firstRow || y >= firstRow + in.height;
    std::fill(row, isBorder ? end : row + firstColumn, T{0});
    if (!isBorder) std::fill(row + firstColumn + in.width, end, T{0});
  }
  return {};
}

}  // namespace

int64_t VBlkExpand_Mirror(VBLK* destination, const VBLK* source, int64_t left, int64_t top) {
  const ConstPlane in = plane(*source);
  const Plane out = plane(*destination);
  return resultOf(expandMirrored(in, out, marginsAround(in, out, left, top)));
}

int64_t VBlkExpand_Mirror_neon(VBLK* destination, const VBLK* source, int64_t left, int64_t top) {
  return VBlkExpand_Mirror(destination, source, left, top);
}

int64_t VBlkExpand_Mirror_f32(VVAR* destination, const VVAR* source, int64_t left, int64_t top) {
  const PlaneOf<const float> in = planeOf<float>(*source);
  const PlaneOf<float> out = planeOf<float>(*destination);
  return resultOf(expandMirrored(in, out, marginsAround(in, out, left, top)));
}

// The margins come as left, top, right, bottom. They needn't add up to the destination's size,
// which may be larger.
int64_t VBlkExpand_Mirror_Ext(VBLK* destination, const VBLK* source, const int32_t* margins) {
  if (!destination || !source || !margins || !destination->pu8Data || !source->pu8Data) return kNullArgument;
  return resultOf(
      expandMirrored<uint8_t>(plane(*source), plane(*destination), {margins[0], margins[1], margins[2], margins[3]}));
}

int64_t VBlkExpand_set0_i16(VVAR* destination, const VVAR* source, int64_t left, int64_t top) {
  // The only one of the three that limits the border to the source's size.
  if (left > source->i32Width || top > source->i32Height) return kInvalidValue;
  return resultOf(expandWithZeros<int16_t>(destination, source, left, top));
}

int64_t VBlkExpand_set0_i32(VVAR* destination, const VVAR* source, int64_t left, int64_t top) {
  return resultOf(expandWithZeros<int32_t>(destination, source, left, top));
}

int64_t VBlkExpand_set0_f32(VVAR* destination, const VVAR* source, int64_t left, int64_t top) {
  return resultOf(expandWithZeros<float>(destination, source, left, top));
}
