// An eye cut out of a frame as the engine looks at it: upright, with the nose on the right.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/face.h"
#include "imagelib/base/point.h"
#include "imagelib/base/status.h"

namespace kelo {

constexpr int kPatch = 64;             // pixels of the network's picture a side
constexpr int kFine = 3;               // the view is so many times as fine
constexpr int kView = kPatch * kFine;  // pixels a side

// Leads from places on the patch to places in the frame.
class EyePlace {
 public:
  // Of corners on one pixel, every place is that pixel.
  void set(Pixel outerCorner, Pixel innerCorner, bool isRightEye);

  PointF operator()(PointF at) const {
    return middle_ + across_ * (at.x - kPatch / 2.0f) + down_ * (at.y - kPatch / 2.0f);
  }

 private:
  PointF middle_, across_, down_;
};

struct EyeView {
  std::array<uint8_t, kView * kView> light;
  std::array<uint8_t, kPatch * kPatch * 3> patch;  // blue, green and red

  // Black where the frame ends. kUnsupported for a format without light.
  Status cut(const VImage& frame, const EyePlace& place);
};

}  // namespace kelo
