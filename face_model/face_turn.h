#pragma once

#include <algorithm>
#include <span>

#include "imagelib/base/point.h"

namespace kelo {

// From where a face is seen.
struct FaceTurn {
  explicit FaceTurn(std::span<const PointF> outline);  // to its lips, or all of it

  float cheeks;  // width of the left cheek over that of the right one
  float thirds;  // height from brows to nose over that from nose to chin

  // 1 from the front, more to either side.
  float aside() const { return std::max(cheeks, 1 / cheeks); }
};

}  // namespace kelo
