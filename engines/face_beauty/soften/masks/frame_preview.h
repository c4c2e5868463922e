#pragma once

#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// An NV21 frame at the size of its masks: each pixel has the mean colour of what it covers.
class FramePreview {
 public:
  Status create(void* pool, Threads threads, const VImage& frame, int width, int height) {
    return create(pool, threads, frame, width, height, {0, 0, width, height});
  }
  // Only pixels inside of `part` get their colours.
  Status create(void* pool, Threads threads, const VImage& frame, int width, int height, const VRECT& part);

  const VRECT& part() const { return part_; }
  Plane luma() const { return plane(*luma_); }
  Plane u() const { return plane(*u_); }
  Plane v() const { return plane(*v_); }

 private:
  VRECT part_ = {};
  OwnedBlock luma_, u_, v_;
};

}  // namespace kelo
