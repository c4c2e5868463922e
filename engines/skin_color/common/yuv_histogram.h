#pragma once

#include "imagelib/base/histogram.h"

namespace kelo {

// The colours of an NV21 image, each channel on its own.
struct YuvHistogram {
  Histogram y, u, v;

  void add(uint8_t luma, const uint8_t* vu) {
    y.add(luma);
    v.add(vu[0]);
    u.add(vu[1]);
  }
  int64_t count() const { return y.count(); }
};

}  // namespace kelo
