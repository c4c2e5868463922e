/*
 * Turns a calibrated pair of pictures into sparse disparities in the main camera's view. init()
 * rectifies the pair and, unless blocks are to be matched, prepares a network; when this fails, it
 * drops both and lets MonoDepth take over. process() matches the rectified pictures and has the
 * maps carried back into depth_. Since init() may change depth_.type to kDepthMono, later steps
 * have to read the type after it.
 */
#include "fenx/bokeh/depth/pair_depth.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/library_calls.h"
#include "fenx/bokeh/depth/mono_depth.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

// A calibration that isn't empty is enough by itself. Otherwise a path and a crop height other
// than 0 are both needed: a path with height 0 counts as uncalibrated.
bool isCalibrated(const StereoCapture& stereo) {
  const KeloFenxCalibInfo& info = stereo.param.calibInfo;
  return !stereo.calibration.empty() || (info.cropHeightMaster != 0 && info.calibPath[0] != 0);
}

}  // namespace

Status PairDepth::init() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int SparseDepth::init(DualCamDepthSymbol *)");
  // Missing calibration ends init() with an error; only failures inside begin() lead to the single
  // picture.
  if (!isCalibrated(context_.stereo)) {
    FENX_LOG(Error, "dual depth no calibration data!");
    return Cause::kInvalid;
  }
  if (begin().ok()) return {};
  // Releases what the pair has used before the other network starts to load.
  network_.reset();
  rectification_.reset();
  depth_.type = kDepthMono;
  mono_ = std::make_unique<MonoDepth>(context_, depth_);
  return mono_->init();
}

Status PairDepth::begin() {
  library_ = dualCamLibrary(context_);
  if (!library_) return kNoLibrary;
  rectification_ = std::make_unique<Rectification>(context_, *library_, depth_);
  KELO_RETURN_IF_ERROR(rectification_->rectify());
  // Block matching needs no network, so network_ stays null for this type, and match() branches on
  // the same type before it looks at it.
  if (depth_.type == kDepthStereo) return {};
  network_ = std::make_unique<AIStereo>(context_);
  return network_->init();
}

Status PairDepth::process() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int SparseDepth::process()");
  if (mono_) return mono_->process();
  if (!needsPair(depth_.type)) {  // the photo wants another way than was begun for it
    FENX_LOG(Debug, "bypass, current mode is single depth or spe depth");
    return {};
  }
  FENX_CHECK_OR_RETURN(rectification_ != nullptr, Cause::kWrongState);
  // Has to precede match(), which hands the whole pair, including its reference, to the network.
  if (context_.stereo.param.depthCorrectByFusion == 1) KELO_RETURN_IF_ERROR(rectification_->addReference());
  ImageBuffer disparity, confidence;
  KELO_RETURN_IF_ERROR(match(disparity, confidence));
  return returnToMainView(context_, *library_, disparity, confidence, depth_);
}

Status PairDepth::match(ImageBuffer& disparity, ImageBuffer& confidence) {
  if (depth_.type == kDepthStereo) return matchBlocks(disparity, confidence);
  FENX_CHECK_OR_RETURN(network_ != nullptr, Cause::kWrongState);
  KELO_RETURN_IF_ERROR(network_->match(rectification_->pair(), disparity));
  // The network gives disparities alone, but the way back to the main view takes both maps, so
  // every pixel gets 255.
  return createFullConfidence(context_, disparity->i32Width, disparity->i32Height, confidence);
}

Status PairDepth::matchBlocks(ImageBuffer& disparity, ImageBuffer& confidence) {
  const RectifiedPair& pair = rectification_->pair();
  const int32_t width = pair.master->i32Width, height = pair.master->i32Height;
  // Both maps have the size of the rectified master, not that of depth_; returnToMainView()
  // produces the final size.
  KELO_RETURN_IF_ERROR(disparity.create(&context_.allocator, width, height, kPixelU16));
  KELO_RETURN_IF_ERROR(confidence.create(&context_.allocator, width, height, kPixelGray));
  // fetchPair() has let through only limits with a magnitude of at most 65535, so they fit into 32
  // bits.
  const StereoMatchParam param = {.minDisparity = saturate<int32_t>(pair.minDisparity),
                                  .maxDisparity = saturate<int32_t>(pair.maxDisparity),
                                  .rectifyFB = depth_.rectifyFB,
                                  .isNight = context_.wishes.isNight != 0,
                                  .allocator = context_.allocator.handle};
  VImage disparities = *disparity, sureness = *confidence;
  KELO_RETURN_IF_ERROR(
      statusOf(library_->RUDADualCamStereoMatch(&*pair.master, &*pair.slave, &disparities, &sureness, &param),
               "RUDADualCamStereoMatch", "failed ret"));
  dumpImageIfEnabled("dual_depth_cv_disp", *disparity, context_.settings.dumps);
  dumpImageIfEnabled("dual_depth_cv_conf", *confidence, context_.settings.dumps);
  return {};
}

}  // namespace kelo
