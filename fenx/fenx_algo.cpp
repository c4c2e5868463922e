#include "fenx/fenx_algo.h"

#include <algorithm>
#include <utility>

#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/exception_guard.h"
#include "fenx/face_selection.h"
#include "imagelib/base/plane.h"

namespace kelo {
namespace {

bool samePixels(const VImageF& a, const VImageF& b) {
  return a.data[0] == b.data[0] && std::equal(a.data, a.data + pixelFormat(a.format).planes, b.data);
}

// Planar frames, which copyImage refuses, are retouched too.
int32_t copyFrame(const VImageF& from, const VImageF& to) {
  if (from.format != kPixelI420 && from.format != kPixelYV12) {
    const int32_t result = copyImage(from, to);
    return result == kFenxMismatch ? kFenxBadArgument : result;
  }
  const VImage source = VImageF2VImage(from);
  const VImage destination = VImageF2VImage(to);
  FENX_CHECK_OR_RETURN(hasPixels(source) && hasPixels(destination), kFenxBadArgument);
  copyPlanes(source, destination);
  return kFenxOk;
}

// The next frame finds its own faces, however this one ends.
class FrameEnd {
 public:
  explicit FrameEnd(FenxContext& context) : context_(context) {}
  ~FrameEnd() { context_.endFrame(); }

 private:
  FenxContext& context_;
};

// Each object gets its own record, so that what one leaves in it can't hurt the next.
void runAlgo(AlgoInterface& algo, KeloFenxProcParam frame) {
  if (const int32_t result = algo.init(&frame); result != kFenxOk) {
    FENX_LOG(Error, "%s init failed, ret=%d", algo.name().c_str(), result);
    return;
  }
  try {
    const int32_t result = algo.process(&frame);
    if (result != kFenxOk) FENX_LOG(Error, "%s process failed, ret=%d", algo.name().c_str(), result);
  } catch (...) {
    algo.deinit();  // else it would refuse the next frame
    throw;
  }
  algo.deinit();
}

}  // namespace

FenxAlgo::FenxAlgo(void* allocator) : mContext(allocator), mVision(mContext) {}

FenxAlgo::~FenxAlgo() {
  guarded([this] { return destroy(); });
}

int32_t FenxAlgo::create(const KeloFenxCreateParam& param) {
  fenx::ScopeTrace trace;
  mContext.ability = param.ability;
  mContext.callback = param.callback;
  mContext.userData = param.userData;
  mVision.create(param);
  for (const AlgoKind& kind : algoTable()) {
    if (!(param.ability & kind.abilities)) continue;
    std::unique_ptr<AlgoInterface> algo = kind.make(param.memAllocator, mContext);
    const int32_t result = algo->create(&param);
    if (result == kFenxOk)
      mAlgos.push_back({kind.abilities, std::move(algo)});
    else
      FENX_LOG(Error, "%s::create failed, ret=%d", kind.className, result);
  }
  return kFenxOk;
}

int32_t FenxAlgo::setParam(uint32_t key, const char* value) {
  if (key != kFenxKeyVisionResults) {
    FENX_LOG(Error, "unsupported key 0x%x", key);
    return kFenxUnsupported;
  }
  mReplayPath = value;
  return kFenxOk;
}

int32_t FenxAlgo::init(const KeloFenxInitParam&) {
  fenx::ScopeTrace trace;
  return mContext.acquireFaceBuffers();
}

int32_t FenxAlgo::doSparseDepth(const KeloFenxSparseDepthParam& param) {
  fenx::ScopeTrace trace;
  AlgoInterface* bokeh = findBokeh();
  if (!bokeh) return kFenxUnsupported;
  mContext.endFrame();  // a new capture begins, even where the last one's frame never came
  mVision.processMod(param.mainImage, param.uiZoom, param.devRotation);

  KeloFenxProcParam frame = {};
  frame.devRotation = param.devRotation;
  frame.uiZoom = param.uiZoom;
  if (const int32_t result = bokeh->init(&frame); result != kFenxOk) {
    FENX_LOG(Error, "%s init failed, ret=%d", bokeh->name().c_str(), result);
    return result;
  }
  mAwaitsFrame = true;
  return bokeh->doSparseDepth(param);
}

int32_t FenxAlgo::doPreProcess(const KeloFenxPreProcParam& param) {
  fenx::ScopeTrace trace;
  AlgoInterface* bokeh = findBokeh();
  return bokeh ? bokeh->doPreProcess(param) : kFenxUnsupported;
}

int32_t FenxAlgo::process(const KeloFenxProcParam& param) {
  fenx::ScopeTrace trace;
  const FrameEnd frameEnd(mContext);
  if (const int32_t result = copySource(param); result != kFenxOk) return result;
  runVisionStage(param);
  mContext.selected = selectFaces(param.faces, mContext.detected, param.devRotation);
  mVision.dumpZAPTParam();

  KeloFenxProcParam frame = param;
  frame.srcImg = param.dstImg;
  for (const Algo& algo : mAlgos) runAlgo(*algo.object, frame);
  mAwaitsFrame = false;
  return kFenxOk;
}

// Fills the destination, on which the algorithm objects work in place, and keeps the frame as it came.
int32_t FenxAlgo::copySource(const KeloFenxProcParam& param) {
  mContext.sourceImage = param.srcImg;
  if (!samePixels(param.srcImg, param.dstImg)) return copyFrame(param.srcImg, param.dstImg);
  if (!findAlgo(kKFABeautyMask | kKFAGtrMask)) return kFenxOk;

  const VImageF& source = param.srcImg;
  const int32_t result = mContext.sourceCopy.create(&mContext.allocator, source.width, source.height, source.format);
  if (result != kFenxOk) {
    FENX_LOG(Error, "createVImageF failed ret %d", result);
    return result;
  }
  mContext.sourceImage = *mContext.sourceCopy;
  return copyFrame(source, *mContext.sourceCopy);
}

void FenxAlgo::runVisionStage(const KeloFenxProcParam& param) {
  if (!mReplayPath.empty() && mVision.loadZaptResult(mReplayPath)) return;
  mVision.processMod(visionImage(param), param.uiZoom, param.devRotation);
  if (findAlgo(kKFABeautyMask | kKFAGtrMask)) {
    mVision.processOutline(param);
    if (mContext.ability & kKFAMakeup) mVision.processPortraitLipSeg(param);
    mVision.processFaceAttrs(param);
    mVision.processFot(param);
  }
  mVision.processSeg(param, mContext.ability & kKFABokehMask);
}

int32_t FenxAlgo::abort() {
  for (const Algo& algo : mAlgos) algo.object->abort();
  return kFenxOk;
}

int32_t FenxAlgo::deinit() {
  fenx::ScopeTrace trace;
  // The depth stage leaves its object initialised for the frame.
  if (std::exchange(mAwaitsFrame, false)) findAlgo(kKFABokehMask)->deinit();
  mContext.releaseSegImages();
  mContext.releaseFaceBuffers();
  return kFenxOk;
}

int32_t FenxAlgo::destroy() {
  fenx::ScopeTrace trace;
  for (const Algo& algo : mAlgos) algo.object->destroy();
  mAlgos.clear();
  return kFenxOk;
}

AlgoInterface* FenxAlgo::findAlgo(uint32_t abilities) const {
  const auto found = std::ranges::find_if(mAlgos, [=](const Algo& algo) { return algo.abilities & abilities; });
  return found == mAlgos.end() ? nullptr : found->object.get();
}

AlgoInterface* FenxAlgo::findBokeh() const {
  AlgoInterface* bokeh = findAlgo(kKFABokehMask);
  if (!bokeh) FENX_LOG(Error, "BokehAlgo not created, ability=0x%x", mContext.ability);
  return bokeh;
}

}  // namespace kelo
