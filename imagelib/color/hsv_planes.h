// Hue, saturation and value as planes of floats, in which skin is tuned.
#pragma once

#include "imagelib/color/lab_planes.h"

namespace kelo {

// Planes of one size. Hues are fractions of a turn, moved by half a turn: red lies at 0.5 and skin just above it, far
// from the wrap-around. Saturation and value are 0 to 1, or beyond in colours that no screen shows.
struct HsvPlanes {
  PlaneOf<float> h, s, v;

  HsvPlanes rows(int first, int end) const { return {h.rows(first, end), s.rows(first, end), v.rows(first, end)}; }
};

// Back and forth, a colour that nobody changed stays as it is.
void yuvToHsv(const YuvPlanes& yuv, const HsvPlanes& hsv);
void hsvToYuv(const HsvPlanes& hsv, const YuvPlanes& yuv);

}  // namespace kelo
