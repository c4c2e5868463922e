#pragma once

#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// An NV21 frame at the size of its masks: each pixel has the mean colour of what it covers.
class FramePreview {
 public:
  Status create(void* pool, Threads threads, const VImage& frame, int width, int height);

  Plane luma() const { return plane(*luma_); }
  Plane u() const { return plane(*u_); }
  Plane v() const { return plane(*v_); }

 private:
  OwnedBlock luma_, u_, v_;
};

}  // namespace kelo
