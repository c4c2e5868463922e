#pragma once

#include "engines/face_makeup/frame.h"
#include "face_model/upright.h"

namespace kelo {

// A height above the brows, as whoever looks for a hairline and whoever paints up to it measure it.
struct HairlineScale {
  PointF brows;  // in the middle between them, as high as the left one
  PointF unit;   // from there up, as far as the nostrils lie below

  PointF at(float height) const { return brows + unit * height; }
};
HairlineScale hairlineScale(OutlinePoints landmarks, const Upright& fromCorner);

// How far the hairline of a face lies above its brows, measured as kUsualHairline, which it is where no mask of skin
// shows it.
float hairlineOf(const Mask& skin, const VImage& image, OutlinePoints landmarks);

}  // namespace kelo
