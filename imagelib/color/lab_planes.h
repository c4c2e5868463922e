// CIE Lab as planes of floats, in which skin is tuned.
#pragma once

#include "imagelib/base/plane.h"

namespace kelo {

// Planes of one size. Lightness is 0 to 100; greys have no a and b.
struct LabPlanes {
  PlaneOf<float> l, a, b;
};

// Three planes of 8 bits with full-range JFIF colours, as in an image of kPixelYUV444.
struct YuvPlanes {
  Plane y, u, v;
};

void yuvToLab(const YuvPlanes& yuv, const LabPlanes& lab);
void labToYuv(const LabPlanes& lab, const YuvPlanes& yuv);

}  // namespace kelo
