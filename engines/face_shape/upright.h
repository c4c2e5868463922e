// How a face is held.
#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "imagelib/base/face.h"

namespace kelo {

// The landmarks of a face that has all of them.
std::array<PointF, kFacePoints> outlineOf(const Face& face);

// The view in which a face stands upright: from its mouth, the eyes lie straight above.
class Upright {
 public:
  explicit Upright(std::span<const PointF> outline);

  PointF operator()(PointF place) const {
    const PointF p = place - mouth_;
    return {-up_.y * p.x + up_.x * p.y, -up_.x * p.x - up_.y * p.y};
  }
  // Back into the picture.
  PointF inPicture(PointF p) const { return mouth_ + PointF{-up_.y * p.x - up_.x * p.y, up_.x * p.x - up_.y * p.y}; }

 private:
  PointF mouth_, up_;  // the way from the mouth to the eyes, of length 1
};

// From where a face is seen.
struct FaceTurn {
  explicit FaceTurn(std::span<const PointF> outline);

  float cheeks;  // width of the left cheek over that of the right one
  float thirds;  // height from brows to nose over that from nose to chin

  // 1 from the front, more to either side.
  float aside() const { return std::max(cheeks, 1 / cheeks); }
};

}  // namespace kelo
