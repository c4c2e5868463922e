#include <algorithm>
#include <span>

#include "imagelib/base/call_timer.h"
#include "imagelib/base/owned.h"
#include "kelo/color.h"
#include "kelo/outline.h"
#include "kelo/resize.h"
#include "phone/hairskinseg.h"
#include "phone/ozk_cv.h"

using namespace kelo;

namespace {

constexpr char kFunction[] = "VSegRot_BasedOutlineAndAngle";
constexpr int kInputSize = 320;  // width and height of the pictures that the segmentation library takes

// An instance of the segmentation library, which owns the masks that it finds.
class Segmenter {
 public:
  Segmenter() {
    constexpr std::pair<uint32_t, int32_t> kSettings[] = {{0x101, 1}, {0x102, 0}, {0x201, 0},
                                                          {0x202, 1}, {0x203, 1}, {0x204, 200}};
    if (!handle_) return;
    for (const auto& [key, value] : kSettings) keloHairSkinSegSetParam(handle_, key, &value);
    keloHairSkinSegInit(handle_);
  }
  ~Segmenter() {
    keloHairSkinSegUninit(handle_);
    keloHairSkinSegDestroy(&handle_);
  }
  Segmenter(const Segmenter&) = delete;
  Segmenter& operator=(const Segmenter&) = delete;

  int64_t process(const VImage& image, HairSkinSegOutput& output) const {
    return handle_ ? keloHairSkinSegProcess(handle_, &image, &output) : int64_t{kNullArgument};
  }

 private:
  void* handle_ = keloHairSkinSegCreate();
};

// Reduces a frame to the library's size and turns it upright. The result is one of the two images, or the frame itself.
int64_t prepareInput(void* pool, const VImage& frame, int32_t rotateType, OwnedImage& reduced, OwnedImage& turned,
                     VImage& input) {
  input = frame;
  if (frame.i32Width != kInputSize || frame.i32Height != kInputSize) {
    if (const int64_t result = reduced.create(pool, kInputSize, kInputSize, kPixelNV21); result != kOk) return result;
    if (const int64_t result = ozkResizeFix(&frame, reduced.get(), kFixBilinear); result != kOk) return result;
    input = *reduced;
  }
  if (rotateType == kRotateNone) return kOk;
  if (const int64_t result = turned.create(pool, kInputSize, kInputSize, kPixelNV21); result != kOk) return result;
  const int64_t result = VRotateImg(&input, turned.get(), static_cast<uint32_t>(rotateType));
  input = *turned;
  return result;
}

// All results in one mask; a later one hides what earlier ones found at the same place. Empty without results.
int64_t segment(void* pool, const VImage& input, OwnedBlock& mask) {
  const Segmenter segmenter;
  HairSkinSegOutput output = {};
  const int64_t processed = segmenter.process(input, output);
  if (output.resultCount < 1 && processed != kOk) return processed;
  if (output.resultCount > HAIRSKINSEG_MOST_RESULTS) return kInvalidValue;

  const std::span results(output.results, static_cast<size_t>(std::max(output.resultCount, 0)));
  const int width = results.empty() ? kInputSize : results[0].i32Width;
  const int height = results.empty() ? kInputSize : results[0].i32Height;
  if (const int64_t result = mask.create(pool, width, height); result != kOk) return result;
  const Plane merged = plane(*mask);
  fillPlane(merged, 0);
  for (const VImage& found : results) {
    if (found.i32Width != width || found.i32Height != height || !found.ppu8Plane[0] || found.pi32Pitch[0] < width)
      return kInvalidValue;
    for (int y = 0; y < height; ++y) {
      const uint8_t* in = found.ppu8Plane[0] + int64_t{y} * found.pi32Pitch[0];
      uint8_t* out = merged.row(y);
      for (int x = 0; x < width; ++x) out[x] = in[x] ? in[x] : out[x];
    }
  }
  return kOk;
}

// Turns the mask of the upright picture back and stretches it over the caller's.
int64_t turnBack(void* pool, const VBLK& upright, int32_t rotateType, VBLK* mask) {
  if (rotateType == kRotateNone) return VBlkResize(pool, &upright, mask, kResizeNearest);
  const bool lying = rotateType != kRotateFlipVertical;
  const int width = lying ? upright.i32Height : upright.i32Width, height = lying ? upright.i32Width : upright.i32Height;
  OwnedBlock turned;
  if (const int64_t result = turned.create(pool, width, height); result != kOk) return result;
  auto* turn = rotateType == kRotateClockwise       ? VRotate_antiClockwise
               : rotateType == kRotateAntiClockwise ? VRotate_Clockwise
                                                    : VRotate_Flip_UpDown;
  const int64_t result = turn(upright.pu8Data, upright.i32Pitch, upright.i32Width, upright.i32Height, turned->pu8Data,
                              turned->i32Pitch, width, height, 1);
  return result == kOk ? VBlkResize(pool, turned.get(), mask, kResizeNearest) : result;
}

int64_t stepFailure(const char* step, int64_t result) {
  imageLog.failure(step, result);
  return imageLog.failure(kFunction, result);
}

int64_t findSkin(void* pool, const VImage* image, VBLK* mask, const VOUTLINES* outlines, int32_t angleDegrees) {
  OwnedImage converted;
  if (image->u32PixelArrayFormat != kPixelNV21) {
    int64_t result = converted.create(pool, image->i32Width, image->i32Height, kPixelNV21);
    // A format without a conversion leaves the target as it is: grey, in which there is no skin.
    if (result == kOk) result = VImgSet(converted.get(), 128);
    if (result == kOk) result = VImgFmtTransfer(image, converted.get());
    if (result != kOk) return imageLog.failure(kFunction, result);
    image = converted.get();
  }
  int32_t rotateType = kRotateNone;
  if (VGetRotateType_basedOutline(outlines, image->i32Width, image->i32Height, &rotateType) != kOk &&
      VGetRotateType_basedAngle(angleDegrees, &rotateType) != kOk)
    return imageLog.failure(kFunction, kDisabled);

  OwnedImage reduced, turned;
  VImage input;
  int64_t result = prepareInput(pool, *image, rotateType, reduced, turned, input);
  if (result != kOk) return stepFailure("VGetSegInputImg", result);
  OwnedBlock skin;
  result = segment(pool, input, skin);
  if (result != kOk) return stepFailure("VSkinSeg", result);
  result = turnBack(pool, *skin, rotateType, mask);
  return result == kOk ? result : stepFailure("VGetSegRotMsk", result);
}

int64_t runTask(void* argument, void*) {
  auto& task = *static_cast<VSegRot_TaskRec*>(argument);
  return task.i64Result =
             VSegRot_BasedOutlineAndAngle(task.pPool, task.pImage, task.pMask, task.pOutlines, task.i32Angle);
}

}  // namespace

int64_t VSegRot_BasedOutlineAndAngle(void* pool, const VImage* image, VBLK* mask, const VOUTLINES* outlines,
                                     int32_t angleDegrees) {
  const CallTimer timer(imageLog, kFunction);
  if (!image || !mask || !image->ppu8Plane[0] || !mask->pu8Data) return kNullArgument;
  return timer.end(findSkin(pool, image, mask, outlines, angleDegrees));
}

int64_t VSegRot_BasedOutlineAndAngle_AddTask(void* pool, void* taskHandle, const VImage* image, VBLK* mask,
                                             const VOUTLINES* outlines, VSegRot_TaskRec* rec, int32_t angleDegrees,
                                             int64_t* taskId) {
  if (!taskHandle) return kNullArgument;
  *rec = {pool, image, mask, outlines, angleDegrees, 0};
  *taskId = ozkJoinTask(taskHandle, runTask, rec);
  return kOk;
}

void OZK_GetSegmentVersion() {}
