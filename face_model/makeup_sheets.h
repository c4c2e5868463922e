// Where artwork for makeup in three dimensions lies: on sheets that each show a part of the standard face's canvas.
#pragma once

#include "imagelib/base/point.h"

namespace kelo {

struct MakeupSheet {
  PointF corner, size;  // on the canvas

  // Of a place on the canvas, from 0 to 1.
  constexpr PointF operator()(PointF onFace) const {
    return {(onFace.x - corner.x) / size.x, (onFace.y - corner.y) / size.y};
  }
};

inline constexpr MakeupSheet kFaceSheet = {{70, 64}, {260, 320}};
inline constexpr MakeupSheet kLidSheet = {{108, 156}, {184, 72}};
inline constexpr MakeupSheet kLipSheet = {{150, 286}, {100, 50}};

}  // namespace kelo
