// The skin of an image, from the mask of its people.
#pragma once

#include "engines/face_beauty/frame_margins.h"
#include "imagelib/base/owned.h"

namespace kelo {

class SkinMasks {
 public:
  // A numbered mask has another value for each face, and 0 elsewhere. There is no mask after a failure.
  Status take(void* pool, const Mask& people, bool numbered);
  // For an image with margins. There is no mask after a failure.
  Status widen(void* pool, const FrameMargins& margins, int imageWidth, int imageHeight);
  // Fits the mask's edges to the image's. After a failure there is no mask at all.
  Status matte(void* pool, const VImage& image, Faces faces);
  void clear() {
    segment_.release();
    matted_.release();
    instances_.release();
  }

  // 255 on the skin; null without a mask.
  const VBLK* segment() const { return blockOf(segment_); }
  // The same with soft edges, in a size of its own.
  const VBLK* matted() const { return blockOf(matted_); }
  // A numbered mask as it came.
  const VBLK* instances() const { return blockOf(instances_); }

 private:
  static const VBLK* blockOf(const OwnedBlock& mask) { return mask->pu8Data ? mask.get() : nullptr; }

  OwnedBlock segment_, matted_, instances_;
};

}  // namespace kelo
