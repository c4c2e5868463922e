/*
 * Brings a frame into NV21, lets the retouch features work on it in place and delivers it in the
 * format of the output. processFrame checks the images and builds a BeautyFrame from the engine's
 * state; retouch adds the image and the threads and calls the features in turn. Faces, masks and
 * rotations are those that the engine holds from the calls before, so OZKFB_PreProcess has to come
 * first. An NV21 output is retouched directly, while other formats go through a temporary image.
 */
#include "engines/face_beauty/process.h"

#include <algorithm>
#include <memory>
#include <string>

#include "engines/face_beauty/dumps.h"
#include "engines/face_beauty/engine.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "imagelib/threads/probe_section.h"
#include "kelo/color.h"

namespace kelo {
namespace {

constexpr uint32_t kThreads = 4;

// Owns the thread pool of a single frame: retouch() creates it and its destructor ends it. Copies
// are forbidden because each would destroy the same pool.
class FrameThreads {
 public:
  FrameThreads() : pool_(vthreadpool_create(kThreads, 0, "KELOfb_cap", 0)) {
    int32_t ids[kThreads] = {};
    // The minimum keeps the ids inside their array, even if the pool reports more threads than
    // were asked for.
    const uint32_t count = std::min(vthreadpool_get_num_threads(pool_), kThreads);
    vthreadpool_get_tids(pool_, ids, count);
    PerfProbeAttachThreads(ids, static_cast<int32_t>(count));
  }
  ~FrameThreads() { vthreadpool_destroy(pool_); }
  FrameThreads(const FrameThreads&) = delete;
  FrameThreads& operator=(const FrameThreads&) = delete;

  vthreadpool_handle* get() const { return pool_; }

 private:
  vthreadpool_handle* pool_;
};

// The formats that VImgFmtTransfer turns into NV21 and back.
bool isReadable(uint32_t format) {
  constexpr uint32_t kFormats[] = {kPixelNV21, kPixelBGR, kPixelRGB, kPixelBGRA, kPixelNV12, kPixelYUV444, kPixelYV12};
  return std::ranges::find(kFormats, format) != std::end(kFormats);
}
bool isWritable(uint32_t format) { return isReadable(format) && format != kPixelBGRA; }

bool isOdd(const VImage& image) { return image.i32Width % 2 != 0 || image.i32Height % 2 != 0; }

// The sizes are known to be equal when oddness is tested, so looking at the input is enough. BGR
// to BGR at 999 by 620 passes, while BGR to NV21 at that size is refused.
int64_t checkImages(const VImage& input, const VImage& output) {
  if (!input.ppu8Plane[0] || !output.ppu8Plane[0]) return kDisabled;
  if (!isReadable(input.u32PixelArrayFormat) || !isWritable(output.u32PixelArrayFormat)) return kFormatMismatch;
  if (!hasPixels(input) || !hasPixels(output)) return kDisabled;
  if (input.i32Width != output.i32Width || input.i32Height != output.i32Height) return kInvalidValue;
  // A conversion leaves the last odd row and column out.
  if (isOdd(input) && input.u32PixelArrayFormat != output.u32PixelArrayFormat) return kInvalidValue;
  return kOk;
}

// Without a last odd column or row; the planes stay the same.
VImage evenPart(const VImage& image) { return imagePart(image, 0, 0, image.i32Width & ~1, image.i32Height & ~1); }

// Every feature gets its turn, whatever becomes of the others. Returns the first failure.
int64_t retouch(BeautyFrame frame, const VImage& nv21, BeautyFeatures features, const std::string& dumps) {
  ProbeSection step("init");
  const FrameThreads threads;
  // frame is a copy, so the caller's frame never points to this pool, which ends with the call.
  frame.threads = threads.get();
  frame.image = nv21;
  if (!dumps.empty()) dumpPicture(nv21, dumps + "_inImgSrc");
  int64_t firstFailure = kOk;
  for (const BeautyFeature* feature : features) {
    if (!feature->wanted(frame)) continue;
    step.next(feature->section);
    const int64_t result = feature->run(frame);
    if (result != kOk) beautyLog.error("%s Failed! res= %d\n", feature->entry, static_cast<int>(result));
    // Takes results until one is a failure and then keeps it: kOk, A, B gives A.
    if (firstFailure == kOk) firstFailure = result;
    if (!dumps.empty()) dumpPicture(nv21, dumps + feature->dumpSuffix);
  }
  return firstFailure;
}

}  // namespace

// Mostly pointers into the engine, not copies, so the frame is good only while the engine lives
// and its state is not replaced by another OZKFB_PreProcess.
BeautyFrame frameOf(const FaceBeautyEngine& engine) {
  return {.pool = engine.pool,
          .faces = &engine.faces.faces(),
          .outlines = &engine.faces.outlines(),
          .skinSegment = engine.masks.segment(),
          .mattedSkin = engine.masks.matted(),
          .silkworms = engine.localRotation.silkworms(),
          .glasses = engine.localRotation.glasses(),
          .params = engine.params.data()};
}

int64_t processFrame(const FaceBeautyEngine& engine, const VImage& input, VImage& output, BeautyFeatures features) {
  const int64_t checked = checkImages(input, output);
  if (checked != kOk) return checked;
  beautyLog.progress("%s Start! w=%d, h=%d, %s, %s.\n", "OZKFB_Process", input.i32Width, input.i32Height,
                     OZKFB_GetVersion()->name, OZKFB_GetVersion()->date);
  const CallTimer timer(beautyLog, "OZKFB_Process");
  const ProbeSection section("FaceBeauty");

  const BeautyFrame frame = frameOf(engine);
  const bool sameFormat = input.u32PixelArrayFormat == output.u32PixelArrayFormat;
  // With nothing to do, neither a conversion nor a thread pool is needed. wanted() is asked here
  // before the frame has its image and threads, so its answer must not depend on them.
  if (sameFormat && std::ranges::none_of(features, [&](auto* feature) { return feature->wanted(frame); })) {
    copyPlanes(input, output);
    return timer.end(kOk);
  }
  VImage evenOutput = evenPart(output);
  // Here the frame is converted straight into the output and retouched there through evenOutput,
  // which shares its planes. An odd input can only be NV21 at this point, since checkImages
  // refuses an odd size with a change of format.
  if (output.u32PixelArrayFormat == kPixelNV21) {
    VImgFmtTransfer(&input, &output);
    return timer.end(retouch(frame, evenOutput, features, engine.processDumps));
  }

  OwnedImage nv21;
  const int64_t created = nv21.create(engine.pool, evenOutput.i32Width, evenOutput.i32Height, kPixelNV21);
  if (created != kOk) return timer.end(beautyLog.failure("OZKFB_Process", created));
  // Has to come before the conversion back, or it would overwrite retouched pixels. At 999 by 621
  // the conversion then replaces 998 by 620 pixels and leaves the copied edge.
  if (isOdd(input)) copyPlanes(input, output);  // for the last row and column, which no conversion reaches
  const VImage evenInput = evenPart(input);
  VImgFmtTransfer(&evenInput, nv21.get());
  const int64_t result = retouch(frame, *nv21, features, engine.processDumps);
  // Also after a failure, so that the output gets the work of the features that succeeded.
  VImgFmtTransfer(nv21.get(), &evenOutput);
  return timer.end(result);
}

}  // namespace kelo

// The null checks must come before the pointers are turned into references.
int64_t OZKFB_Process(FaceBeautyEngine* engine, const VImage* input, VImage* output) {
  if (!engine || !input || !output) return kelo::kNullArgument;
  return kelo::processFrame(*engine, *input, *output, kelo::beautyFeatures());
}
