// A frame between the retouch library and the blur, as the beauty modules take it.
#pragma once

#include "fenx/base/image_operations.h"
#include "kelo/fenx.h"

namespace kelo {

class Picture {
 public:
  Picture(const VImageF& frame, const ImageOperations& operations);
  ~Picture();  // gives the frame its own format back
  Picture(const Picture&) = delete;
  Picture& operator=(const Picture&) = delete;

  // To change in place: NV21 or YV12. An NV12 frame is converted, in its own memory, when somebody first asks.
  VImage pixels();
  // As it is just now, for those who only look.
  const VImage& asItIs() const { return image_; }

 private:
  void swapChroma(uint32_t format);

  const ImageOperations& operations_;
  const uint32_t callersFormat_;
  VImage image_;
};

}  // namespace kelo
