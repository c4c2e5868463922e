// Whitens and tints the skin by the colour tables that a phone carries.
#pragma once

#include "imagelib/base/status.h"
#include "kelo/fenx.h"

namespace kelo {

class BeautyLUT {
 public:
  // Whether the levels ask for anything.
  static bool isNeutral(int whiten, int color);

  // Works in place. The file holds four tables; kWrongState without them. A colour level of 0 is the coolest, 100 the
  // warmest.
  static Status process(const KeloFenxBufferData& lut, VImage& image, int whiten, int color);
};

}  // namespace kelo
