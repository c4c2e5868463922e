#include "fenx/bokeh/bokeh_algo.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/background_blur.h"
#include "fenx/bokeh/bright_spots.h"
#include "fenx/bokeh/depth/depth_sources.h"
#include "fenx/bokeh/focus_point.h"
#include "fenx/bokeh/people_masks.h"
#include "fenx/bokeh/photo_packet.h"
#include "fenx/bokeh/refocus.h"
#include "fenx/bokeh/stereo_capture.h"
#include "imagelib/threads/background.h"

namespace kelo {
namespace {

const char* textOf(const char* text) { return text ? text : ""; }

// Where the caller names no place, the first face is sharp, or else the middle.
void settleWantedFocus(BokehContext& context) {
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
  BokehLibrary library("libkelo_bokeh.so");
  if (!isComplete(library)) return kNoLibrary;
  mSettings = {.bokehConfPath = textOf(param->bokehConfPath),
               .depthConfPath = textOf(param->depthConfPath),
               .aiRefineConfPath = textOf(param->aiRefineConfPath),
               .logLevel = param->logLevel,
               .dumps = dumpEnable_};
  mRefocuses = param->bokehMode == 1;
  mLibrary = std::move(library);
  return {};
}

Status BokehAlgo::onInit(const KeloFenxProcParam* param) {
  mPhoto.reset(new BokehContext{.allocator = allocator_, .fenx = mContext, .settings = mSettings, .photo = *param});
  return {};
}

void BokehAlgo::onDeinit() {
  mSparseDepth.reset();
  mPhoto.reset();
}

Status BokehAlgo::onSparseDepth(const KeloFenxSparseDepthParam& param) {
  FENX_CHECK_OR_RETURN(!mRefocuses, Cause::kWrongState);
  mSparseDepth.reset();
  if (const Status status = takeCapture(param, *mPhoto); !status.ok()) {
    FENX_LOG(Error, "ingestSparseDepth failed ret = %d", fenxResultOf(status));
    return status;
  }
  if (const Vision* vision = mContext.vision) takeFaces(*mPhoto, {vision->faces.begin(), vision->faces.end()});
  KELO_RETURN_IF_ERROR(measureDepthSize(*mPhoto, param.mainImage.width, param.mainImage.height));
  return startSparseDepth();
}

Status BokehAlgo::startSparseDepth() {
  std::unique_ptr<DepthSource> source = makeSparseDepth(*mPhoto);
  if (!source) {
    FENX_LOG(Debug, "bypass, current mode is single depth or spe depth");
    return {};
  }
  if (const Status status = source->init(); !status.ok()) {
    FENX_LOG(Error, "SparseDepth.init failed ret = %d", fenxResultOf(status));
    return status;
  }
  mSparseDepth = std::move(source);
  return {};
}

Status BokehAlgo::onProcess(KeloFenxProcParam* param) {
  FENX_CHECK_OR_RETURN(param && param->bokehParams, Cause::kMissing);
  BokehContext& photo = *mPhoto;
  photo.photo = *param;
  photo.wishes = *param->bokehParams;
  KELO_RETURN_IF_ERROR(mRefocuses ? refocus(mLibrary, photo) : capture(*param));
  dumpImageIfEnabled("bokeh_dst", param->dstImg, dumpEnable_);
  dumpImageIfEnabled("bokeh_companion_dst", param->companionOut, dumpEnable_ && photo.hasCompanion());
  return {};
}

Status BokehAlgo::capture(const KeloFenxProcParam& param) {
  KELO_RETURN_IF_ERROR(findDepth());
  // Packing people's fine edges takes long, so it goes on beside the blur. Without a buffer there is nothing to pack.
  Background<std::optional<VImageF>> packet([this] { return writePacket(*mPhoto); },
                                            mPhoto->wishes.depthData.data[0] ? Start::kAtOnce : Start::kWhenWaitedFor);
  const Status status = blurBackground(mLibrary, *mPhoto);
  // Only so does the caller learn how long the packet is. Records without a buffer for one may be constant.
  if (const std::optional<VImageF> written = packet.get())
    const_cast<KeloFenxBokehParams*>(param.bokehParams)->depthData = *written;
  return status;
}

Status BokehAlgo::findDepth() {
  BokehContext& photo = *mPhoto;
  const bool isBegun = mSparseDepth && photo.depthType == kDepthMono;
  // Only a pair of cameras that has failed already knows better than the caller.
  if (photo.depthType != kDepthMono) photo.depthType = photo.wishes.depthType;
  // Its network loads beside what follows.
  if (photo.depthType == kDepthMono && !isBegun) KELO_RETURN_IF_ERROR(startSparseDepth());
  const bool isMeasured = photo.depthWidth > 0 && photo.depthHeight > 0;
  if (!isMeasured && photo.depthType != kDepthSPE)
    KELO_RETURN_IF_ERROR(measureDepthSize(photo, photo.photo.srcImg.width, photo.photo.srcImg.height));
  takePeople(photo);
  settleWantedFocus(photo);

  FENX_CHECK_OR_RETURN(mSparseDepth || !needsPair(photo.depthType), Cause::kWrongState);
  if (mSparseDepth) {
    if (const Status status = mSparseDepth->process(); !status.ok()) {
      FENX_LOG(Error, "SparseDepth process failed ret %d", fenxResultOf(status));
      return status;
    }
  }
  const KeloFenxBufferData& spots = photo.wishes.spotData;
  if (!spots.data || spots.size < 1)
    if (const Status status = findBrightSpots(mLibrary, photo); !status.ok()) {
      FENX_LOG(Warning, "BrightSpot::detect failed ret = %d", fenxResultOf(status));
      if (status == Cause::kNoMemory) return status;  // else the blur does without
    }
  return findDenseDepth();
}

Status BokehAlgo::findDenseDepth() {
  BokehContext& photo = *mPhoto;
  const bool isSPE = photo.depthType == kDepthSPE;  // whose size comes with the depth
  if (!isSPE) chooseFocusPoint(photo);              // by the sparse depth, where there is one
  const std::unique_ptr<DepthSource> source = makeDenseDepth(photo);
  KELO_RETURN_IF_ERROR(initDenseDepth(*source));
  KELO_RETURN_IF_ERROR(fitMasks(photo));
  KELO_RETURN_IF_ERROR(processDenseDepth(*source));
  if (isSPE) {
    KELO_RETURN_IF_ERROR(fitMasks(photo));
    chooseFocusPoint(photo);
  }
  dumpImageIfEnabled("depth", *photo.denseDepth, dumpEnable_);
  return {};
}

}  // namespace kelo
