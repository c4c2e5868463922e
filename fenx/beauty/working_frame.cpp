/*
 * Turns NV12 and I420 frames into NV21 and YV12 for the object's lifetime; frames of other formats
 * pass unchanged.
 */
#include "fenx/beauty/working_frame.h"

#include <utility>

namespace kelo {

WorkingFrame::WorkingFrame(const VImageF& frame, const ImageOperations& operations)
    : operations_(operations), image_(frame) {
  if (frame.format == kPixelNV12) {
    swapChroma();
    swapped_ = true;
    image_.format = kPixelNV21;
  } else if (frame.format == kPixelI420) {
    std::swap(image_.data[1], image_.data[2]);
    std::swap(image_.stride[1], image_.stride[2]);
    image_.format = kPixelYV12;
  }
}

WorkingFrame::~WorkingFrame() {
  // A second swap restores the caller's NV12 bytes. An I420 frame needs nothing, as only its
  // description was changed.
  if (swapped_) swapChroma();
}

void WorkingFrame::swapChroma() const {
  const auto pitch = static_cast<int32_t>(image_.stride[1]);
  operations_.swapUV(image_.data[1], image_.data[1], image_.width / 2, image_.height / 2, pitch, pitch);
}

}  // namespace kelo
