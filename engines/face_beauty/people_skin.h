// The skin of an image, from the mask of its people.
#pragma once

#include "engines/face_beauty/frame_margins.h"
#include "imagelib/base/owned.h"

namespace kelo {

class PeopleSkin {
 public:
  // A numbered mask has another value for each face, and 0 elsewhere. After a failure here or in matte(), masks may be
  // incomplete: they are to be cleared.
  Status take(void* pool, const Mask& people, bool numbered, const FrameMargins& margins);
  // Fits the mask's edges to the image's.
  Status matte(void* pool, const VImage& image, Faces faces);
  void clear() {
    segment_.release();
    matted_.release();
    instances_.release();
  }

  // 255 on the skin.
  Mask segment() const { return maskOf(*segment_); }
  // The same with soft edges, in a size of its own.
  Mask matted() const { return maskOf(*matted_); }
  // A numbered mask as it came.
  ConstPlane instances() const { return plane(*instances_); }

 private:
  OwnedBlock segment_, matted_, instances_;
};

}  // namespace kelo
