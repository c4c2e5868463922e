#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/outline/face_points.h"
#include "kelo/filters.h"
#include "kelo/outline.h"
#include "kelo/resize.h"
#include "phone/ozk_cv.h"

using namespace kelo;

namespace {

constexpr int kWideRadius = 12, kNarrowRadius = 3;
constexpr int kRadiusPerReduction = 3;  // the filter works on a picture reduced so far that its radius becomes 3
constexpr float kEdgeThreshold = 0.05f;

// Narrow for small faces, whose features a wide window would blur together.
int filterRadius(const VImage& image, const VOUTLINES* outlines) {
  constexpr float kClearFace = 0.5f;
  constexpr double kLargeFace = 0.01;  // share of the picture
  if (!outlines || outlines->iFacesNum < 1 || outlines->iOutlineNumOneFace < 1 || !outlines->pptOutlines ||
      !outlines->pOutConfidence)
    return kWideRadius;
  int64_t largest = 0;
  for (int face = 0; face < outlines->iFacesNum; ++face) {
    if (faceConfidence(*outlines, face) < kClearFace) return kWideRadius;
    const VRECT box = boxOf(facePoints(*outlines, face));
    largest = std::max(largest, (int64_t{box.right} - box.left) * (int64_t{box.bottom} - box.top));
  }
  const double pixels = static_cast<double>(image.i32Width) * image.i32Height;
  const bool small = largest > 0 && static_cast<double>(largest) <= kLargeFace * pixels;
  return small ? kNarrowRadius : kWideRadius;
}

int64_t resize(void* pool, const VBLK& source, int width, int height, OwnedBlock& target) {
  const int64_t result = target.create(pool, width, height);
  return result == kOk ? VBlkResize(pool, &source, target.get(), kResizeNearest) : result;
}

// The picture in the mask's size. One with a luma plane guides by that alone.
struct Guide {
  VImage image;

  int64_t create(void* pool, const VImage& picture, int width, int height) {
    if (pixelFormat(picture.u32PixelArrayFormat).pixelBits == 8) {
      const VBLK all = {picture.ppu8Plane[0], picture.pi32Pitch[0], picture.i32Width, picture.i32Height};
      const int64_t result = resize(pool, all, width, height, luma_);
      image = VBlk2Img(luma_.get());
      return result;
    }
    image = picture;
    if (picture.i32Width == width && picture.i32Height == height) return kOk;
    const int64_t result = colour_.create(pool, width, height, picture.u32PixelArrayFormat);
    image = *colour_;
    return result == kOk ? VImgResize(pool, &picture, &image, kResizeNearest) : result;
  }

 private:
  OwnedBlock luma_;
  OwnedImage colour_;
};

int64_t refine(void* pool, const VImage& image, const VOUTLINES* outlines, VBLK* outMask, const VBLK& inMask) {
  const int width = outMask->i32Width, height = outMask->i32Height;
  Guide guide;
  if (const int64_t result = guide.create(pool, image, width, height); result != kOk) return result;
  OwnedBlock input;  // a copy in any case: the two masks may be one
  if (const int64_t result = resize(pool, inMask, width, height, input); result != kOk) return result;

  const int radius = filterRadius(image, outlines);
  const VImage from = VBlk2Img(input.get());
  VImage to = VBlk2Img(outMask);
  return guideFilter_neon(&guide.image, &from, &to, radius, radius / kRadiusPerReduction, 0, kEdgeThreshold);
}

int64_t runTask(void* argument, void*) {
  auto& task = *static_cast<VGuideMatting_TaskRec*>(argument);
  return task.i64Result = VGuideMatting(task.pPool, task.pImage, task.pOutlines, task.pOutMask, task.pInMask);
}

}  // namespace

int64_t VGuideMatting(void* pool, const VImage* image, const VOUTLINES* outlines, VBLK* outMask, const VBLK* inMask) {
  if (!image || !outMask || !inMask || !image->ppu8Plane[0] || !outMask->pu8Data || !inMask->pu8Data)
    return kNullArgument;
  const int64_t result = refine(pool, *image, outlines, outMask, *inMask);
  return result == kOk ? result : imageLog.failure("VGuideMatting", result);
}

int64_t VGuideMatting_AddTask(void* pool, void* taskHandle, const VImage* image, const VOUTLINES* outlines,
                              VBLK* outMask, const VBLK* inMask, VGuideMatting_TaskRec* rec, int64_t* taskId) {
  if (!taskHandle) return kNullArgument;
  *rec = {pool, image, outMask, inMask, outlines, 0};
  *taskId = ozkJoinTask(taskHandle, runTask, rec);
  return kOk;
}
