// Where an image shows people and their hair, from the masks that its caller gives.
#pragma once

#include "engines/face_beauty/frame_margins.h"
#include "imagelib/base/owned.h"

namespace kelo {

class PeopleMasks {
 public:
  // A numbered mask has another value for each face, and 0 elsewhere. After a failure here or in matte(), masks may be
  // incomplete: they are to be cleared.
  Status take(void* pool, const Mask& people, const Mask& hair, bool numbered, const FrameMargins& margins);
  // Fits the mask's edges to the image's.
  Status matte(void* pool, const VImage& image, Faces faces);
  void clear() {
    mask_.release();
    matted_.release();
    hair_.release();
    instances_.release();
  }

  // 255 on people.
  Mask mask() const { return maskOf(*mask_); }
  // The same with soft edges, in a size of its own.
  Mask matted() const { return maskOf(*matted_); }
  // 255 on hair; without samples when nobody looked.
  Mask hair() const { return maskOf(*hair_); }
  // A numbered mask as it came.
  ConstPlane instances() const { return plane(*instances_); }

 private:
  OwnedBlock mask_, matted_, hair_, instances_;
};

}  // namespace kelo
