#include "fenx/beauty/working_frame.h"

#include <utility>

#include "fenx/base/image_descriptor.h"
#include "imagelib/base/plane.h"

namespace kelo {
namespace {

void swapPairs(const VImageF& frame) {
  const Plane chroma = plane(VImageF2VImage(frame), 1);
  for (int y = 0; y < chroma.height; ++y) {
    uint8_t* row = chroma.row(y);
    for (int x = 0; x + 1 < chroma.width; x += 2) std::swap(row[x], row[x + 1]);
  }
}

}  // namespace

WorkingFrame::WorkingFrame(const VImageF& frame) : image_(frame) {
  if (frame.format == kPixelNV12) {
    swapPairs(frame);
    swapped_ = true;
    image_.format = kPixelNV21;
  } else if (frame.format == kPixelI420) {
    std::swap(image_.data[1], image_.data[2]);
    std::swap(image_.stride[1], image_.stride[2]);
    image_.format = kPixelYV12;
  }
}

WorkingFrame::~WorkingFrame() {
  if (swapped_) swapPairs(image_);
}

}  // namespace kelo
