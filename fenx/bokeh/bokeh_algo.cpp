/*
 * Takes one photo from its depth to the finished blur, or blurs a stored photo anew. Creation
 * loads the blur library, and onInit then makes the context and depth record that the later steps
 * share and dereference. Camera pictures may come ahead of the photo through onSparseDepth, which
 * starts a depth source early. onProcess then either refocuses or goes through findDepth and
 * findDenseDepth, whose results feed the blur.
 */
#include "fenx/bokeh/bokeh_algo.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/background_blur.h"
#include "fenx/bokeh/bright_spots.h"
#include "fenx/bokeh/depth/depth_sources.h"
#include "fenx/bokeh/depth/dualcam_library.h"
#include "fenx/bokeh/focus_point.h"
#include "fenx/bokeh/people_masks.h"
#include "fenx/bokeh/photo_packet.h"
#include "fenx/bokeh/refocus.h"
#include "fenx/bokeh/stereo_capture.h"
#include "imagelib/threads/background.h"

namespace kelo {
namespace {

// A std::string cannot be built from a null pointer, so a missing path becomes an empty one.
const char* textOf(const char* text) { return text ? text : ""; }

// Where the caller names no place, the first face is sharp, or else the middle.
void settleWantedFocus(BokehContext& context) {
  // These are references, so the fallback below lands in the context's wishes. In a 4000 by 3000
  // photo without faces, a wish for (4000, 10) is just outside and becomes (2000, 1500).
  int32_t &x = context.wishes.focusPtX, &y = context.wishes.focusPtY;
  const VImageF& photo = context.photo.srcImg;
  const bool isNamed = x != 0 || y != 0;  // records without a wish hold zeros
  if (isNamed && x >= 0 && y >= 0 && x < photo.width && y < photo.height) return;
  const VRECT all = {0, 0, photo.width, photo.height};
  const Pixel middle = middleOf(context.faceRects.empty() ? all : context.faceRects[0]);
  x = middle.x;
  y = middle.y;
}

Status initDenseDepth(DepthSource& source) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int DenseDepth::init(DualCamDepthSymbol *)");
  const Status status = source.init();
  if (!status.ok()) FENX_LOG(Error, "denseDepth init failed ret = %d", fenxResultOf(status));
  return status;
}

Status processDenseDepth(DepthSource& source) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int DenseDepth::process()");
  const Status status = source.process();
  if (!status.ok()) FENX_LOG(Error, "denseDepth process failed ret = %d", fenxResultOf(status));
  return status;
}

}  // namespace

Status BokehAlgo::onCreate(const KeloFenxCreateParam* param) {
  // Held locally until it proves complete, so a failed creation leaves the settings and the member
  // library as they were.
  BokehLibrary library("libkelo_bokeh.so");
  if (!isComplete(library)) return kNoLibrary;
  settings_ = {.bokehConfPath = textOf(param->bokehConfPath),
               .depthConfPath = textOf(param->depthConfPath),
               .aiRefineConfPath = textOf(param->aiRefineConfPath),
               .logLevel = param->logLevel,
               .dumps = dumpEnable_};
  // Mode 1 alone refocuses; every other value means a capture.
  refocuses_ = param->bokehMode == 1;
  library_ = std::move(library);
  return {};
}

Status BokehAlgo::onInit(const KeloFenxProcParam* param) {
  // The library slot is passed by reference, so what a photo loads there outlives its context and
  // serves the next one.
  context_.reset(new BokehContext{.allocator = allocator_,
                                  .fenx = fenx_,
                                  .dualCamLibrary = dualCamLibrary_,
                                  .settings = settings_,
                                  .photo = *param});
  // A fresh record has width and height 0, which findDepth reads as not yet measured.
  depth_.emplace();
  return {};
}

void BokehAlgo::onDeinit() {
  // The source was made from the depth record and the context, so it goes before them.
  sparseDepth_.reset();
  depth_.reset();
  context_.reset();
  if (dualCamLibrary_ && !dualCamLibrary_->complete()) dualCamLibrary_.reset();  // the next photo may find it
}

Status BokehAlgo::onSparseDepth(const KeloFenxSparseDepthParam& param) {
  FENX_CHECK_AS("!mRefocuses", !refocuses_, Cause::kWrongState);
  // A repeated call starts over, and if a later step here fails, no source of the earlier capture
  // is left behind.
  sparseDepth_.reset();
  if (const Status status = takeCapture(param, *context_); !status.ok()) {
    FENX_LOG(Error, "ingestSparseDepth failed ret = %d", fenxResultOf(status));
    return status;
  }
  depth_->type = param.depthType;
  if (const Vision* vision = fenx_.vision) takeFaces(*context_, {vision->faces.begin(), vision->faces.end()});
  // The photo is not here yet, so the main camera's picture gives the size. Once both sides are
  // above 0, findDepth does not measure again.
  KELO_RETURN_IF_ERROR(measureDepthSize(*context_, param.mainImage.width, param.mainImage.height, *depth_));
  return startSparseDepth();
}

Status BokehAlgo::startSparseDepth() {
  std::unique_ptr<DepthSource> source = makeSparseDepth(*context_, *depth_);
  // No source is no error here. findDepth later refuses the photo if its type needs a pair of
  // cameras.
  if (!source) {
    FENX_LOG(Debug, "bypass, current mode is single depth or spe depth");
    return {};
  }
  if (const Status status = source->init(); !status.ok()) {
    FENX_LOG(Error, "SparseDepth.init failed ret = %d", fenxResultOf(status));
    return status;
  }
  // Stored only after init has succeeded, so a source found in the member is always ready for
  // process.
  sparseDepth_ = std::move(source);
  return {};
}

Status BokehAlgo::onProcess(KeloFenxProcParam* param) {
  FENX_CHECK_OR_RETURN(param && param->bokehParams, Cause::kMissing);
  BokehContext& context = *context_;
  context.photo = *param;
  // A copy, so the focus point settled later does not reach the caller's record.
  context.wishes = *param->bokehParams;
  KELO_RETURN_IF_ERROR(refocuses_ ? refocus(library_, context) : capture(*param));
  dumpImageIfEnabled("bokeh_dst", param->dstImg, dumpEnable_);
  dumpImageIfEnabled("bokeh_companion_dst", param->companionOut, dumpEnable_ && context.hasCompanion());
  return {};
}

Status BokehAlgo::capture(const KeloFenxProcParam& param) {
  KELO_RETURN_IF_ERROR(findDepth());
  // Packing people's fine edges takes long, so it goes on beside the blur. Without a buffer there is nothing to pack.
  Background<std::optional<VImageF>> packet(
      [this] { return writePacket(*context_, *depth_); },
      context_->wishes.depthData.data[0] ? Start::kAtOnce : Start::kWhenWaitedFor);
  // The packet may be written at the same time from the same context and depth, so neither task
  // may change what the other reads.
  const Status status = blurBackground(library_, *context_, *depth_);
  // Only so does the caller learn how long the packet is. Records without a buffer for one may be constant.
  if (const std::optional<VImageF> written = packet.get())
    const_cast<KeloFenxBokehParams*>(param.bokehParams)->depthData = *written;
  // A failed blur is reported only after the packet has been waited for. A packet that could not
  // be written leaves depthData alone and does not fail the photo.
  return status;
}

Status BokehAlgo::findDepth() {
  BokehContext& context = *context_;
  FoundDepth& depth = *depth_;
  // Read before the type changes below: a source that onSparseDepth began for kDepthMono must not
  // be started twice, while one begun for a pair is replaced if the caller now wishes for
  // kDepthMono.
  const bool isBegun = sparseDepth_ && depth.type == kDepthMono;
  // The caller chooses the way to depth, unless one camera already stands in for a pair that has failed.
  if (depth.type != kDepthMono) depth.type = context.wishes.depthType;
  // Its network loads beside what follows.
  if (depth.type == kDepthMono && !isBegun) KELO_RETURN_IF_ERROR(startSparseDepth());
  const bool isMeasured = depth.width > 0 && depth.height > 0;
  if (!isMeasured && depth.type != kDepthSPE)
    KELO_RETURN_IF_ERROR(measureDepthSize(context, context.photo.srcImg.width, context.photo.srcImg.height, depth));
  takePeople(context);
  settleWantedFocus(context);

  // Types 0, 1 and 3 stop here if no source was started from camera pictures; 2, 4, 5 and 6 may go
  // on without one.
  FENX_CHECK_AS("mSparseDepth || !needsPair(photo.depthType)", sparseDepth_ || !needsPair(depth.type),
                Cause::kWrongState);
  if (sparseDepth_) {
    if (const Status status = sparseDepth_->process(); !status.ok()) {
      FENX_LOG(Error, "SparseDepth process failed ret %d", fenxResultOf(status));
      return status;
    }
  }
  // Spots that the caller brings are used as they are, and detection runs only where there are
  // none. It comes after the sparse step, since a failed pair may have changed the type by then.
  const KeloFenxBufferData& spots = context.wishes.spotData;
  if (!spots.data || spots.size < 1)
    if (const Status status = findBrightSpots(library_, depth.type, context); !status.ok()) {
      FENX_LOG(Warning, "BrightSpot::detect failed ret = %d", fenxResultOf(status));
      if (status == Cause::kNoMemory) return status;  // else the blur does without
    }
  return findDenseDepth();
}

Status BokehAlgo::findDenseDepth() {
  BokehContext& context = *context_;
  FoundDepth& depth = *depth_;
  const bool isSPE = depth.type == kDepthSPE;    // whose size comes with the depth
  if (!isSPE) chooseFocusPoint(context, depth);  // by the sparse depth, where there is one
  const std::unique_ptr<DepthSource> source = makeDenseDepth(context, depth);
  KELO_RETURN_IF_ERROR(initDenseDepth(*source));
  KELO_RETURN_IF_ERROR(fitMasks(context, depth));
  KELO_RETURN_IF_ERROR(processDenseDepth(*source));
  // With kDepthSPE the map's size is known only after process, so the masks are fitted once more
  // to that size, and the focus point, skipped above, is chosen now.
  if (isSPE) {
    KELO_RETURN_IF_ERROR(fitMasks(context, depth));
    chooseFocusPoint(context, depth);
  }
  dumpImageIfEnabled("depth", *depth.denseDepth, dumpEnable_);
  return {};
}

}  // namespace kelo
