// The affine map between three points and three others.
#pragma once

#include <array>

#include "imagelib/base/point.h"
#include "imagelib/base/status.h"

namespace kelo {

using PixelTriangle = std::array<Pixel, 3>;

class AffineTransform {
 public:
  // kInvalid when the points that it starts from lie on one line.
  Status set(const PixelTriangle& from, const PixelTriangle& to);

  PointF operator()(float x, float y) const {
    return {rows_[0] * x + rows_[1] * y + rows_[2], rows_[3] * x + rows_[4] * y + rows_[5]};
  }
  const std::array<float, 6>& rows() const { return rows_; }

 private:
  std::array<float, 6> rows_ = {};  // of the 2 x 3 matrix
};

}  // namespace kelo
