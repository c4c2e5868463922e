// A frame as the beauty engines take it: NV21, or YV12.
#pragma once

#include "fenx/base/image_operations.h"
#include "kelo/fenx.h"

namespace kelo {

// While it lives, an NV12 frame is NV21 in its own memory, and an I420 frame is described as YV12.
class WorkingFrame {
 public:
  WorkingFrame(const VImageF& frame, const ImageOperations& operations);
  ~WorkingFrame();
  WorkingFrame(const WorkingFrame&) = delete;
  WorkingFrame& operator=(const WorkingFrame&) = delete;

  const VImageF& operator*() const { return image_; }

 private:
  void swapChroma() const;

  const ImageOperations& operations_;
  VImageF image_;
  bool swapped_ = false;
};

}  // namespace kelo
