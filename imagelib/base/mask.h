// A mask that knows what it shows.
#pragma once

#include <cstdint>

#include "imagelib/base/plane.h"

namespace kelo {

// Of any size, over a part of the frame. Somebody else owns its samples.
struct Mask {
  ConstPlane samples;   // none when nobody looked
  VRECT area = {};      // what it covers; empty: the whole frame
  uint8_t subject = 0;  // the sample value on what it names, 0 or 255

  explicit operator bool() const { return samples.data != nullptr; }
  bool coversFrame() const { return area.left >= area.right || area.top >= area.bottom; }
};

// A block that covers the whole frame and is 255 on its subject.
inline Mask maskOf(const VBLK& block) { return {.samples = plane(block), .subject = 255}; }

}  // namespace kelo
