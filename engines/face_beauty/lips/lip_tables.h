#pragma once

#include "engines/face_beauty/common/color_tables.h"

namespace kelo {

struct LipColor {
  int level = 0;        // from 1 to 100
  bool isMale = false;  // whose lips change less
  bool isDarkScene = false;
};

ColorTable lipTable(const LipColor& color);

}  // namespace kelo
