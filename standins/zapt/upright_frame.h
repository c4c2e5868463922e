// The frame as the library looks at it: reduced by a whole factor and turned upright.
#pragma once

#include <optional>
#include <vector>

#include "imagelib/base/plane.h"
#include "imagelib/base/point.h"
#include "phone/zapt.h"

namespace kelo::zapt {

// Leads from the frame's pixels to the upright ones and back.
class UprightView {
 public:
  // Nothing for a frame without pixels or with a rotation that isn't a quarter turn.
  static std::optional<UprightView> of(const ZAPTFrame& frame);

  int width() const { return rotation_ % 180 ? rows_ : columns_; }
  int height() const { return rotation_ % 180 ? columns_ : rows_; }
  int rotation() const { return rotation_; }
  int factor() const { return factor_; }

  PointF toFrame(PointF point) const;
  PointF fromFrame(PointF point) const;
  VRECT toFrame(const VRECT& box) const;  // clipped to the frame
  VRECT fromFrame(const VRECT& box) const;

  bool operator==(const UprightView&) const = default;

 private:
  int frameWidth_ = 0;
  int frameHeight_ = 0;
  int rotation_ = 0;
  int factor_ = 1;
  int columns_ = 0;  // of the reduced frame before its turn
  int rows_ = 0;
};

class UprightFrame {
 public:
  // Nothing for an unknown format.
  static std::optional<UprightFrame> of(const UprightView& view, const VImageF& image);

  const UprightView& view() const { return view_; }
  ConstPlane luma() const { return plane(luma_); }
  ConstPlane blue() const { return plane(blue_); }  // colour differences, centred on 128
  ConstPlane red() const { return plane(red_); }

  bool operator==(const UprightFrame&) const = default;

 private:
  using Samples = std::vector<uint8_t>;
  ConstPlane plane(const Samples& samples) const {
    return {samples.data(), view_.width(), view_.height(), view_.width()};
  }

  UprightView view_;
  Samples luma_;
  Samples blue_;
  Samples red_;
};

// Between the middles of four pixels. Beside the picture its edge goes on.
float sample(const ConstPlane& plane, PointF place);
// Of the samples in square (x, y) of those that a plane is divided into.
int sumOfBlock(const ConstPlane& plane, int x, int y, int size);

// Turns a plane clockwise by 0, 90, 180 or 270 degrees; the target has the turned size.
void turn(const ConstPlane& source, const Plane& target, int degrees);

}  // namespace kelo::zapt
