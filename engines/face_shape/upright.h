// The view in which a face stands upright: from its mouth, the eyes lie straight above.
#pragma once

#include <span>

#include "imagelib/base/point.h"

namespace kelo {

class Upright {
 public:
  // Of a face with this outline; a longer list may follow.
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

}  // namespace kelo
