#include "engines/ai_skin/retouched_face.h"

#include "imagelib/base/point.h"
#include "imagelib/resize/resize.h"

namespace kelo {

Status makeFacePicture(void* pool, const VImage& frame, const VRECT& rect, int width, int height, OwnedImage& picture) {
  VImage source = imagePart(frame, rect);
  const auto resize = [&](int toWidth, int toHeight, OwnedImage& target) {
    const Status status = target.create(pool, toWidth, toHeight, kPixelNV21);
    return status.ok() ? resizeImage(source, *target, kResizeBilinear) : status;
  };
  // Bilinear samples lie two pixels wide. Pores between them would be missed, and come back as noise.
  OwnedImage half, quarter;
  while (source.i32Width >= 2 * width && source.i32Height >= 2 * height) {
    KELO_RETURN_IF_ERROR(resize(source.i32Width / 4 * 2, source.i32Height / 4 * 2, quarter));
    std::swap(half, quarter);
    source = *half;
  }
  return resize(width, height, picture);
}

}  // namespace kelo
