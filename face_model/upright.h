#pragma once

#include <span>

#include "imagelib/base/face.h"

namespace kelo {

// The view in which a face stands upright: its eyes lie straight above its mouth.
class Upright {
 public:
  // A picture in which it does already, whatever its landmarks say.
  Upright() = default;
  // Places are counted from the middle of the mouth.
  explicit Upright(std::span<const PointF> outline);
  // They are counted from the picture's corner, for whoever rounds them.
  static Upright fromCorner(OutlinePoints landmarks);

  PointF operator()(PointF place) const {
    const PointF p = place - origin_;
    return {-up_.y * p.x + up_.x * p.y, -up_.x * p.x - up_.y * p.y};
  }
  // Back into the picture.
  PointF inPicture(PointF p) const { return origin_ + PointF{-up_.y * p.x - up_.x * p.y, up_.x * p.x - up_.y * p.y}; }

  PointF up() const { return up_; }  // of length 1, in the picture

 private:
  PointF up_ = {0, -1}, origin_;
};

}  // namespace kelo
