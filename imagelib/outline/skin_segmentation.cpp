/*
 * Finds skin in a picture with the help of a segmentation library that takes small upright NV21
 * frames. findSkin converts the picture if needed, works out the turn from the faces or else from
 * the given angle, and reduces and turns the frame. The merged masks of the library are then
 * turned back and stretched over the caller's mask. The intermediate images are owned by findSkin,
 * while the frame and input passed between the steps are mere views of them.
 */
#include "imagelib/outline/skin_segmentation.h"

#include <algorithm>
#include <span>

#include "imagelib/base/call_timer.h"
#include "imagelib/base/cv_log.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/owned.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/outline/upright_turn.h"
#include "imagelib/resize/resize.h"
#include "imagelib/threads/join_task.h"
#include "imagelib/warp/rotate.h"
#include "kelo/outline.h"
#include "phone/hairskinseg.h"

namespace kelo {
namespace {

constexpr int kInputSize = 320;  // width and height of the pictures that the segmentation library takes

// An instance of the segmentation library, which owns the masks that it finds.
class Segmenter {
 public:
  Segmenter() {
    // Static, since the library reads them until it has processed.
    static constexpr std::pair<uint32_t, int32_t> kSettings[] = {{0x101, 1}, {0x102, 0}, {0x201, 0},
                                                                 {0x202, 1}, {0x203, 1}, {0x204, 200}};
    // Without a handle nothing is set up, and process reports the missing instance. The settings
    // are made before the library is initialized.
    if (!handle_) return;
    for (const auto& [key, value] : kSettings) keloHairSkinSegSetParam(handle_, key, &value);
    keloHairSkinSegInit(handle_);
  }
  ~Segmenter() {
    keloHairSkinSegUninit(handle_);
    keloHairSkinSegDestroy(&handle_);
  }
  // Two copies would destroy the same handle twice.
  Segmenter(const Segmenter&) = delete;
  Segmenter& operator=(const Segmenter&) = delete;

  Status process(const VImage& image, HairSkinSegOutput& output) const {
    return handle_ ? Status::ofLibrary(keloHairSkinSegProcess(handle_, &image, &output)) : Cause::kMissing;
  }

 private:
  void* handle_ = keloHairSkinSegCreate();
};

// Reduces a frame to the library's size and turns it upright. The result is one of the two images, or the frame itself.
Status prepareInput(void* pool, const VImage& frame, RotateType turn, OwnedImage& reduced, OwnedImage& turned,
                    VImage& input) {
  input = frame;
  // Both sides are scaled to 320 whatever the proportions; stretching the mask at the end undoes
  // this.
  if (frame.i32Width != kInputSize || frame.i32Height != kInputSize) {
    Status status = reduced.create(pool, kInputSize, kInputSize, kPixelNV21);
    if (status.ok()) status = resizeFixed(frame, *reduced, kFixBilinear);
    KELO_RETURN_IF_ERROR(status);
    input = *reduced;
  }
  if (turn == kRotateNone) return {};
  // The input is square, so a quarter turn needs no exchange of width and height.
  Status status = turned.create(pool, kInputSize, kInputSize, kPixelNV21);
  if (status.ok()) status = turnImage({}, input, *turned, turn);
  input = *turned;
  return status;
}

// All results in one mask; a later one hides what earlier ones found at the same place. Empty without results.
Status segment(void* pool, const VImage& input, OwnedBlock& mask) {
  // Has to live until the masks have been merged, because they belong to the library's instance.
  const Segmenter segmenter;
  HairSkinSegOutput output = {};
  const Status processed = segmenter.process(input, output);
  // A failure counts only if there are no results; with results the work goes on in spite of it.
  // The zeroed output makes the count 0 when the library was not called.
  if (output.resultCount < 1 && !processed.ok()) return processed;
  // Keeps the span below within the array of results.
  if (output.resultCount > HAIRSKINSEG_MOST_RESULTS) return Cause::kInvalid;

  const std::span results(output.results, static_cast<size_t>(std::max(output.resultCount, 0)));
  // The first result sets the size that all others must share. Without results the mask is a black
  // one of 320 x 320.
  const int width = results.empty() ? kInputSize : results[0].i32Width;
  const int height = results.empty() ? kInputSize : results[0].i32Height;
  KELO_RETURN_IF_ERROR(mask.create(pool, width, height));
  const Plane merged = plane(*mask);
  fillPlane(merged, 0);
  for (const VImage& found : results) {
    // A pitch below the width would let the loop read past the end of a row.
    if (found.i32Width != width || found.i32Height != height || !found.ppu8Plane[0] || found.pi32Pitch[0] < width)
      return Cause::kInvalid;
    for (int y = 0; y < height; ++y) {
      const uint8_t* in = found.ppu8Plane[0] + int64_t{y} * found.pi32Pitch[0];
      uint8_t* out = merged.row(y);
      // Where an earlier result has 200, a later 90 replaces it, but a later 0 leaves it.
      for (int x = 0; x < width; ++x) out[x] = in[x] ? in[x] : out[x];
    }
  }
  return {};
}

// Turns the mask of the upright picture back and stretches it over the caller's.
Status turnBack(void* pool, const VBLK& upright, RotateType turn, VBLK& mask) {
  if (turn == kRotateNone) return resizeBlock(pool, plane(upright), plane(mask), kResizeNearest);
  // A quarter turn exchanges the sides: a mask of 320 x 160 goes back into one of 160 x 320. The
  // half turn keeps them.
  const bool lying = turn != kRotateFlipVertical;
  const int width = lying ? upright.i32Height : upright.i32Width, height = lying ? upright.i32Width : upright.i32Height;
  OwnedBlock turned;
  KELO_RETURN_IF_ERROR(turned.create(pool, width, height));
  // The quarter turns undo each other, and kRotateFlipVertical undoes itself.
  const RotateType back = turn == kRotateClockwise       ? kRotateAntiClockwise
                          : turn == kRotateAntiClockwise ? kRotateClockwise
                                                         : kRotateFlipVertical;
  turnPlane({}, plane(upright), plane(*turned), back, 1);
  return resizeBlock(pool, plane(*turned), plane(mask), kResizeNearest);
}

}  // namespace

Status findSkin(void* pool, const VImage& image, Faces faces, int angleDegrees, VBLK& mask) {
  VImage frame = image;
  OwnedImage converted;
  if (image.u32PixelArrayFormat != kPixelNV21) {
    KELO_RETURN_IF_ERROR(converted.create(pool, image.i32Width, image.i32Height, kPixelNV21));
    // A format without a conversion leaves the target as it is: grey, in which there is no skin.
    for (int i = 0; i < 2; ++i) fillPlane(plane(*converted, i), 128);
    // An unsupported format is not an error here and goes on with the grey picture; other failures
    // end the call.
    if (const Status status = convertImage(image, *converted); status != Cause::kUnsupported)
      KELO_RETURN_IF_ERROR(status);
    frame = *converted;
  }
  RotateType turn = kRotateNone;
  // The faces have precedence, and the angle is asked only if they yield no turn. This comes
  // before the reduction, since the faces' coordinates refer to the full frame.
  if (!findUprightTurn(faces, frame.i32Width, frame.i32Height, turn).ok() && !findUprightTurn(angleDegrees, turn).ok())
    return Cause::kNoPixels;

  // Declared here because input may point into either of them until segment has returned.
  OwnedImage reduced, turned;
  VImage input;
  Status status = prepareInput(pool, frame, turn, reduced, turned, input);
  // Each of the three steps logs its failure under a name of its own, so the log tells them apart.
  if (!status.ok()) return imageLog.failure("VGetSegInputImg", status);
  OwnedBlock skin;
  status = segment(pool, input, skin);
  if (!status.ok()) return imageLog.failure("VSkinSeg", status);
  status = turnBack(pool, *skin, turn, mask);
  return status.ok() ? status : imageLog.failure("VGetSegRotMsk", status);
}

}  // namespace kelo

using namespace kelo;

namespace {

int64_t runTask(void* argument, void*) {
  auto& task = *static_cast<VSegRot_TaskRec*>(argument);
  // The result is stored in the record as well as returned, so whoever owns the record can read it
  // afterwards.
  return task.i64Result =
             VSegRot_BasedOutlineAndAngle(task.pPool, task.pImage, task.pMask, task.pOutlines, task.i32Angle);
}

}  // namespace

int64_t VSegRot_BasedOutlineAndAngle(void* pool, const VImage* image, VBLK* mask, const VOUTLINES* outlines,
                                     int32_t angleDegrees) {
  const CallTimer timer(imageLog, __func__);
  if (!image || !mask || !image->ppu8Plane[0] || !mask->pu8Data) return kNullArgument;
  // Null outlines become an empty list of faces, which leaves the turn to the angle.
  const Status status = guarded([&] { return findSkin(pool, *image, facesOf(outlines), angleDegrees, *mask); });
  return timer.end(imageLog.answer(__func__, status));
}

int64_t VSegRot_BasedOutlineAndAngle_AddTask(void* pool, void* taskHandle, const VImage* image, VBLK* mask,
                                             const VOUTLINES* outlines, VSegRot_TaskRec* rec, int32_t angleDegrees,
                                             int64_t* taskId) {
  // The other arguments are checked when the task runs, and a null picture or mask then shows in
  // the record's result. Picture, mask, outlines and record must stay alive until that has
  // happened.
  if (!taskHandle) return kNullArgument;
  *rec = {pool, image, mask, outlines, angleDegrees, 0};
  return resultOf(joinTask(taskHandle, runTask, rec, *taskId));
}

void OZK_GetSegmentVersion() {}
