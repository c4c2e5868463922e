// Whitens and tints the skin by the colour tables that a phone carries.
#pragma once

#include <cstdint>

#include "kelo/fenx.h"

namespace kelo {

class BeautyLUT {
 public:
  // Whether the levels ask for anything.
  static bool isNeutral(int whiten, int color);

  // The file holds four tables. A colour level of 0 is the coolest, 100 the warmest. Source and destination may be one.
  // kFenxWrongState without tables.
  static int32_t process(const KeloFenxBufferData& lut, const VImageF& source, const VImageF& destination, int whiten,
                         int color);
};

}  // namespace kelo
