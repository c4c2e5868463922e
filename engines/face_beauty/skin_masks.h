// The skin of an image, from the mask that the caller passes with it.
#pragma once

#include "imagelib/base/owned.h"
#include "kelo/faces.h"

namespace kelo {

class SkinMasks {
 public:
  enum Kind {
    kInverted = 1,  // the caller's mask is 0 on the skin
    kNumbered = 2,  // it has another value for each face, and 0 elsewhere
  };

  // Takes over the first plane of the mask. There is no mask after a failure.
  int64_t take(void* pool, const VImage& mask, int kind);
  // Fits the mask's edges to the image's. After a failure there is no mask at all.
  int64_t matte(void* pool, const VImage& image, const VOUTLINES& outlines);
  void clear() {
    segment_.release();
    matted_.release();
  }

  // 255 on the skin; null without a mask.
  const VBLK* segment() const { return blockOf(segment_); }
  // The same with soft edges, in a size of its own.
  const VBLK* matted() const { return blockOf(matted_); }

 private:
  static const VBLK* blockOf(const OwnedBlock& mask) { return mask->pu8Data ? mask.get() : nullptr; }

  OwnedBlock segment_, matted_;
};

}  // namespace kelo
