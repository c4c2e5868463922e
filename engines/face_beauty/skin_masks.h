// The skin of an image, from the mask that the caller passes with it.
#pragma once

#include "imagelib/base/owned.h"

namespace kelo {

class SkinMasks {
 public:
  enum Kind {
    kInverted = 1,  // the caller's mask is 0 on the skin
    kNumbered = 2,  // it has another value for each face, and 0 elsewhere
  };

  // Takes over the first plane of the mask. There is no mask after a failure.
  int64_t take(void* pool, const VImage& mask, int kind);
  void clear() { segment_.release(); }

  // 255 on the skin; null without a mask.
  const VBLK* segment() const { return segment_->pu8Data ? segment_.get() : nullptr; }

 private:
  OwnedBlock segment_;
};

}  // namespace kelo
