/*
 * Carries points, rectangles and faces over to another picture size by scaling x with the widths
 * and y with the heights.
 */
#include "fenx/base/rescale.h"

#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

// The product is taken in 64 bits and the quotient is cut towards zero: 5 from 4 to 2 gives 2. A
// source size of 0 or less leaves the value unchanged.
int32_t scaled(int32_t value, int32_t from, int32_t to) {
  return from > 0 ? saturate<int32_t>(int64_t{value} * to / from) : value;
}

}  // namespace

Pixel Rescale::operator()(Pixel point) const {
  return {scaled(point.x, fromWidth_, toWidth_), scaled(point.y, fromHeight_, toHeight_)};
}

VRECT Rescale::operator()(const VRECT& rect) const { return movedBox(rect, *this); }

Face Rescale::operator()(Face face) const {
  face.move(*this);
  return face;
}

}  // namespace kelo
