/*
 * Takes a frame through three steps: the source is copied to the destination unless they are the
 * same, the vision stage looks at the picture, and the algorithm objects change the destination
 * one after another. They share context_, through which they get the threads, the vision results
 * and the frame as it came. create() makes the objects in the order of algoTable(), which is then
 * the order of their work. A depth stage comes before its frame and leaves the blur object open;
 * the next depth stage, the frame or deinit() closes it.
 */
#include "fenx/fenx_algo.h"

#include <algorithm>
#include <cinttypes>

#include "fenx/base/frame_steps.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"
#include "fenx/face_selection.h"
#include "fenx/idle_settings.h"
#include "imagelib/base/plane.h"
#include "imagelib/threads/frame_threads.h"

namespace kelo {
namespace {

// Planes are compared by address. An unknown format has no planes, so that the first address alone
// decides. Two images without data count as the same, and checkFrame then refuses them.
bool samePixels(const VImage& a, const VImage& b) {
  const int planes = pixelFormat(a.u32PixelArrayFormat).planes;
  return a.ppu8Plane[0] == b.ppu8Plane[0] && std::equal(a.ppu8Plane, a.ppu8Plane + planes, b.ppu8Plane);
}

// A caller's rows may be long enough for chroma of the last column of an odd width, which images in here don't have.
void copyLastChroma(const VImage& from, const VImage& to) {
  const PixelFormat& format = pixelFormat(from.u32PixelArrayFormat);
  const int width = from.i32Width;
  if (width % 2 == 0 || !format.needsEvenSize()) return;
  // The last column has an even number here, so a pair can start at it: in NV21 of width 5 it is
  // columns 4 and 5, whose chroma needs rows of 6 bytes. With a shorter pitch on either side it is
  // left out, as the copy would go past the row.
  const auto lastPair = [=](const VImage& image, int index) {
    return plane(imagePart(image, width - 1, 0, 2, image.i32Height), index);
  };
  for (int i = 1; i < format.planes; ++i)
    if (std::min(from.pi32Pitch[i], to.pi32Pitch[i]) >= format.rowBytes(i, width + 1))
      copyPlane(lastPair(from, i), lastPair(to, i));
}

// The caller's two images agree in format and size, so that a mismatch means that one lacks pixels.
Status copyFrame(const VImage& from, const VImage& to, Threads threads) {
  const Status status = copyImage(from, to, threads);
  if (status.ok()) copyLastChroma(from, to);
  return status == Cause::kMismatch ? Cause::kNoPixels : status;
}

// For a frame that isn't copied, and so may also have a format that only some algorithm objects know.
Status checkFrame(const VImage& frame) {
  const PixelFormat& format = pixelFormat(frame.u32PixelArrayFormat);
  if (format.planes == 0) {
    FENX_LOG(Error, "dstImg has an unknown format 0x%x", frame.u32PixelArrayFormat);
    return Cause::kUnsupported;
  }
  for (int i = 0; i < format.planes; ++i) {
    const int64_t rowBytes = format.rowBytes(i, frame.i32Width);
    if (frame.ppu8Plane[i] && frame.pi32Pitch[i] >= rowBytes) continue;
    FENX_LOG(Error, "dstImg lacks plane %d: its data is %p, its stride %d of at least %" PRId64, i,
             static_cast<void*>(frame.ppu8Plane[i]), frame.pi32Pitch[i], rowBytes);
    return Cause::kNoPixels;
  }
  return {};
}

// Runs when its block is left, however that happens.
template <class Action>
class AtEnd {
 public:
  explicit AtEnd(Action action) : action_(action) {}
  // The action must not throw, as an exception that leaves a destructor ends the program.
  ~AtEnd() { action_(); }

 private:
  Action action_;
};

// Algorithm objects that work on the companion write over the copy; without one, it leaves as it came.
void copyCompanion(const KeloFenxProcParam& param) {
  const VImageF &in = param.companionIn, &out = param.companionOut;
  if (param.companionType == kFenxCompanionPair && in.data[0] && out.data[0] && in.data[0] != out.data[0])
    (void)copyFrame(VImageF2VImage(in), VImageF2VImage(out), {});
}

// Each object gets its own record, so that what one leaves in it can't hurt the next.
void runAlgo(AlgoInterface& algo, KeloFenxProcParam frame, FrameSteps& steps) {
  // The record's copy is shallow: the pixels of dstImg stay shared, so an object sees the work of
  // those before it. After a failed init neither process nor deinit is called; after a failed
  // process deinit still is.
  if (const Status status = steps.run([&] { return algo.init(&frame); }); !status.ok()) {
    FENX_LOG(Error, "%s init failed, ret=%d", algo.name().c_str(), fenxResultOf(status));
    return;
  }
  if (const Status status = steps.run([&] { return algo.process(&frame); }); !status.ok())
    FENX_LOG(Error, "%s process failed, ret=%d", algo.name().c_str(), fenxResultOf(status));
  (void)steps.run([&] { return algo.deinit(); });
}

}  // namespace

FenxAlgo::FenxAlgo(void* allocator) : context_(allocator), vision_(context_) {}

// An exception must not leave a destructor, so it goes to the log. After an explicit destroy() the
// list is empty, and no object is destroyed twice.
FenxAlgo::~FenxAlgo() {
  (void)guarded([this] { return destroy(); }, logException);
}

Status FenxAlgo::create(const KeloFenxCreateParam& param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::create(const KeloFenxCreateParam &)");
  context_.ability = param.ability;
  context_.callback = param.callback;
  context_.userData = param.userData;
  vision_.create(param);
  for (const AlgoKind& kind : algoTable()) {
    if (!(param.ability & kind.abilities)) continue;
    std::unique_ptr<AlgoInterface> algo = kind.make(param.memAllocator, context_);
    const Status status = algo->create(&param);
    // An object that fails is deleted without a call of destroy(). The result is ok even if no
    // object is left; the depth stages then answer kUnsupported.
    if (status.ok())
      algos_.push_back({kind, std::move(algo)});
    else
      FENX_LOG(Error, "%s::create failed, ret=%d", algo->className(), fenxResultOf(status));
  }
  return {};
}

Status FenxAlgo::setParam(uint32_t key, const char* value) {
  if (key != kFenxKeyVisionResults) {
    FENX_LOG(Error, "unsupported key 0x%x", key);
    return Cause::kUnsupported;
  }
  // Keeps a copy of the text. An empty one turns the replay off.
  replayPath_ = value;
  return {};
}

Status FenxAlgo::init() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::init(const KeloFenxInitParam &)");
  return context_.acquireFaceBuffers();
}

Status FenxAlgo::doSparseDepth(const KeloFenxSparseDepthParam& param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::doSparseDepth(KeloFenxSparseDepthParam *)");
  AlgoInterface* bokeh = findBokeh();
  if (!bokeh) return Cause::kUnsupported;
  if (bokeh->awaitsFrame()) (void)bokeh->deinit();  // the last capture's frame never came
  vision_.endFrame();
  (void)vision_.processMod(param.mainImage, param.uiZoom, param.devRotation);

  // The frame isn't there yet, so the object starts with a record that has just the rotation and
  // the zoom.
  KeloFenxProcParam frame = {};
  frame.devRotation = param.devRotation;
  frame.uiZoom = param.uiZoom;
  if (const Status status = bokeh->init(&frame); !status.ok()) {
    FENX_LOG(Error, "%s init failed, ret=%d", bokeh->name().c_str(), fenxResultOf(status));
    return status;
  }
  return bokeh->doSparseDepth(param);
}

Status FenxAlgo::doPreProcess(const KeloFenxPreProcParam& param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::doPreProcess(KeloFenxPreProcParam *)");
  AlgoInterface* bokeh = findBokeh();
  return bokeh ? bokeh->doPreProcess(param) : Status(Cause::kUnsupported);
}

Status FenxAlgo::process(const KeloFenxProcParam& param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::process(const KeloFenxProcParam &)");
  // Locals are destroyed in reverse order, so endFrame clears context_.threads while threads still
  // exists. It also runs after an early return or an exception, so that sourceImage doesn't
  // outlast pixels that belong to the caller or to original_.
  const FrameThreads threads;
  context_.threads = threads;
  const AtEnd endFrame([this] {
    context_.threads = {};
    vision_.endFrame();
    context_.sourceImage = {};
    original_.release();
  });
  KELO_RETURN_IF_ERROR(copySource(param));
  copyCompanion(param);
  FrameSteps steps;
  runVisionStage(param, steps);
  vision_.dumpZAPTParam();
  vision_.placeInFrame(param);
  const FaceRectangles rectangles = selectFaces(param.faces, param.devRotation, *context_.vision);
  logIdleSettings(param, context_.ability, *context_.vision);

  KeloFenxProcParam frame = param;
  frame.srcImg = param.dstImg;
  // Has to live as long as frame, which uses it after takeOver. With a negative count there are no
  // rectangles to sort the entries by, and the caller's settings pass unchanged.
  FaceSettings settings;
  if (param.faces.faceNum >= 0) settings.takeOver(frame, rectangles);
  // An object without work in this frame may still be open from a depth stage, so it gets its
  // deinit here instead of in runAlgo.
  for (const Algo& algo : algos_) {
    if (algo.kind.hasWork(frame, *context_.vision))
      runAlgo(*algo.object, frame, steps);
    else if (algo.object->awaitsFrame())
      (void)algo.object->deinit();
  }
  return steps.result();
}

// Fills the destination, on which the algorithm objects work in place, and keeps the frame as it came for those who
// read it later.
Status FenxAlgo::copySource(const KeloFenxProcParam& param) {
  const VImage source = VImageF2VImage(param.srcImg), destination = VImageF2VImage(param.dstImg);
  context_.sourceImage = source;
  if (!samePixels(source, destination)) return copyFrame(source, destination, context_.threads);
  KELO_RETURN_IF_ERROR(checkFrame(destination));
  // The pixels are kept only if an object could find them changed. One that reads after others
  // needs no copy when it is alone: with one object size() > 1 is false, with two it is true.
  // Objects count here whether or not they have work in this frame.
  const auto readsOriginal = [this](const Algo& algo) {
    const ReadsOriginal when = algo.kind.readsOriginal;
    return when == ReadsOriginal::kAfterItself || (when == ReadsOriginal::kAfterOthers && algos_.size() > 1);
  };
  if (std::ranges::none_of(algos_, readsOriginal)) return {};

  const Status status =
      original_.create(&context_.allocator, source.i32Width, source.i32Height, source.u32PixelArrayFormat);
  if (!status.ok()) {
    FENX_LOG(Error, "createVImageF failed ret %d", fenxResultOf(status));
    return status;
  }
  context_.sourceImage = *original_;
  return copyFrame(source, *original_, context_.threads);
}

// A step that fails has logged it and leaves its results empty.
void FenxAlgo::runVisionStage(const KeloFenxProcParam& param, FrameSteps& steps) {
  // A replay that loads takes the place of all the steps below; one that fails to load falls back
  // to them.
  if (!replayPath_.empty() && vision_.loadZaptResult(replayPath_, visionImage(param))) return;
  (void)steps.run([&] { return vision_.processMod(visionImage(param), param.uiZoom, param.devRotation); });
  // findAlgo looks for objects that exist, while context_.ability is what the caller asked for.
  // The steps in this block are therefore spared when neither object could be created.
  if (findAlgo(kKFABeautyMask | kKFAGtrMask)) {
    (void)steps.run([&] { return vision_.processOutline(param); });
    if (context_.ability & kKFAMakeup) (void)steps.run([&] { return vision_.processPortraitLipSeg(param); });
    (void)steps.run([&] { return vision_.processFaceAttrs(param); });
  }
  // For the retouch. Beauty modules that need it without one look themselves.
  if (findAlgo(kKFAGtrMask) && param.gtrParams && param.faces.faceNum != 0)
    (void)steps.run([&] { return vision_.processFot(param); });
  (void)steps.run([&] { return vision_.processSeg(param, context_.ability & kKFABokehMask); });
}

Status FenxAlgo::abort() {
  // Walks the list without a lock, so create() and destroy() must not run at the same time.
  for (const Algo& algo : algos_) (void)algo.object->abort();
  return {};
}

Status FenxAlgo::deinit() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::deinit()");
  // process() closes the objects it runs, so only one left open by a depth stage needs it here.
  for (const Algo& algo : algos_)
    if (algo.object->awaitsFrame()) (void)algo.object->deinit();
  vision_.forgetResults();
  context_.releaseFaceBuffers();
  return {};
}

Status FenxAlgo::destroy() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::destroy()");
  for (const Algo& algo : algos_) (void)algo.object->destroy();
  algos_.clear();
  return {};
}

AlgoInterface* FenxAlgo::findAlgo(uint32_t abilities) const {
  // One common bit is enough, so a union of masks finds the first object of either kind. The list
  // keeps ownership, and the pointer is good until destroy().
  const auto found = std::ranges::find_if(algos_, [=](const Algo& algo) { return algo.kind.abilities & abilities; });
  return found == algos_.end() ? nullptr : found->object.get();
}

AlgoInterface* FenxAlgo::findBokeh() const {
  AlgoInterface* bokeh = findAlgo(kKFABokehMask);
  if (!bokeh) FENX_LOG(Error, "BokehAlgo not created, ability=0x%x", context_.ability);
  return bokeh;
}

}  // namespace kelo
