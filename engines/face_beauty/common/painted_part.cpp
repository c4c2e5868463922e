/*
 * Copies the picture before it is painted on, and copies it back on destruction unless finish()
 * was called.
 */
#include "engines/face_beauty/common/painted_part.h"

namespace kelo {

Status PaintedPart::begin(void* pool, const VImage& picture) {
  KELO_RETURN_IF_ERROR(before_.create(pool, picture.i32Width, picture.i32Height, picture.u32PixelArrayFormat));
  copyPlanes(picture, *before_);
  // Set only once the copy exists: after a failed begin() the destructor has nothing to put back.
  picture_ = picture;
  return {};
}

PaintedPart::~PaintedPart() {
  if (picture_.ppu8Plane[0] && !isFinished_) copyPlanes(*before_, picture_);
}

}  // namespace kelo
