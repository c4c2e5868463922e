/*
 * Refines a rough mask so that its edges follow those of the picture. A call brings picture and
 * mask to the output's size, picks the filter's radius by the faces, and lets fitMatte write the
 * result. Guide owns whatever had to be resized, so it must live until fitMatte has returned. The
 * task variant stores the same arguments in a record and runs the exported function on them later.
 */
#include "imagelib/outline/guided_matting.h"

#include "imagelib/base/cv_log.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/owned.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/resize/resize.h"
#include "imagelib/threads/join_task.h"
#include "kelo/outline.h"

namespace kelo {
namespace {

constexpr int kWideRadius = 12, kNarrowRadius = 3;
// A radius of 12 gives a reduction by 12 / 3 = 4, one of 3 gives 1, which keeps the full size.
constexpr int kRadiusPerReduction = 3;  // the filter works on a picture reduced so far that its radius becomes 3
constexpr float kEdgeThreshold = 0.05f;

// Narrow for small faces, whose features a wide window would blur together.
int filterRadius(const VImage& image, Faces faces) {
  constexpr float kClearFace = 0.5f;
  constexpr double kLargeFace = 0.01;  // share of the picture
  int64_t largest = 0;
  for (const Face& face : faces) {
    // One such face settles it for the whole picture, however small the others are. A confidence
    // of exactly 0.5 still passes.
    if (!face.hasOutline() || face.confidence() < kClearFace) return kWideRadius;
    const VRECT box = boxOf(face.outline());
    // Widened before subtracting, since neither the sides nor their product need fit into 32 bits.
    largest = std::max(largest, (int64_t{box.right} - box.left) * (int64_t{box.bottom} - box.top));
  }
  const double pixels = static_cast<double>(image.i32Width) * image.i32Height;
  // Without faces, or with empty boxes, largest stays 0 and the radius wide. In 256 x 256 pixels
  // the limit is 655: a box of 20 x 20 = 400 gets radius 3, one of 60 x 60 = 3600 gets 12.
  const bool small = largest > 0 && static_cast<double>(largest) <= kLargeFace * pixels;
  return small ? kNarrowRadius : kWideRadius;
}

Status resize(void* pool, const VBLK& source, int width, int height, OwnedBlock& target) {
  const Status status = target.create(pool, width, height);
  return status.ok() ? resizeBlock(pool, plane(source), plane(*target), kResizeNearest) : status;
}

// The picture in the mask's size. One with a luma plane guides by that alone.
struct Guide {
  VImage image;

  Status create(void* pool, const VImage& picture, int width, int height) {
    if (pixelFormat(picture.u32PixelArrayFormat).pixelBits == 8) {
      const VBLK all = {picture.ppu8Plane[0], picture.pi32Pitch[0], picture.i32Width, picture.i32Height};
      const Status status = resize(pool, all, width, height, luma_);
      image = VBlk2Img(luma_.get());
      return status;
    }
    image = picture;
    // A picture that has the size already is not copied: the guide then points into the caller's
    // planes.
    if (picture.i32Width == width && picture.i32Height == height) return {};
    const Status status = color_.create(pool, width, height, picture.u32PixelArrayFormat);
    image = *color_;
    const bool hasNearest = picture.u32PixelArrayFormat != kPixelBGRA;
    return status.ok() ? resizeImage(picture, image, hasNearest ? kResizeNearest : kResizeBilinear) : status;
  }

 private:
  OwnedBlock luma_;
  OwnedImage color_;
};

}  // namespace

Status matteByGuide(void* pool, const VImage& image, Faces faces, const VBLK& mask, VBLK& matte) {
  const int width = matte.i32Width, height = matte.i32Height;
  Guide guide;
  KELO_RETURN_IF_ERROR(guide.create(pool, image, width, height));
  OwnedBlock input;  // a copy in any case: the two masks may be one
  KELO_RETURN_IF_ERROR(resize(pool, mask, width, height, input));

  // Measured on the original picture, because the outlines are in its coordinates and not in the
  // resized guide's.
  const int radius = filterRadius(image, faces);
  const Status fitted =
      fitMatte({}, guide.image, plane(*input), plane(matte), {radius, radius / kRadiusPerReduction, kEdgeThreshold});
  return cvStatusOf(cvResultOf(fitted));  // callers know the filter's failures by its own family's codes
}

}  // namespace kelo

using namespace kelo;

namespace {

int64_t runTask(void* argument, void*) {
  auto& task = *static_cast<VGuideMatting_TaskRec*>(argument);
  return task.i64Result = VGuideMatting(task.pPool, task.pImage, task.pOutlines, task.pOutMask, task.pInMask);
}

}  // namespace

int64_t VGuideMatting(void* pool, const VImage* image, const VOUTLINES* outlines, VBLK* outMask, const VBLK* inMask) {
  if (!image || !outMask || !inMask || !image->ppu8Plane[0] || !outMask->pu8Data || !inMask->pu8Data)
    return kNullArgument;
  // facesOf fills a list and may throw, so it runs inside guarded too. Null outlines give no faces
  // and thereby the wide radius.
  return imageLog.answer("VGuideMatting",
                         guarded([&] { return matteByGuide(pool, *image, facesOf(outlines), *inMask, *outMask); }));
}

int64_t VGuideMatting_AddTask(void* pool, void* taskHandle, const VImage* image, const VOUTLINES* outlines,
                              VBLK* outMask, const VBLK* inMask, VGuideMatting_TaskRec* rec, int64_t* taskId) {
  // A null picture or mask is noticed when the task runs and ends up in the record's result. The
  // record keeps pointers, so what they refer to has to last until then.
  if (!taskHandle) return kNullArgument;
  *rec = {pool, image, outMask, inMask, outlines, 0};
  return resultOf(joinTask(taskHandle, runTask, rec, *taskId));
}
