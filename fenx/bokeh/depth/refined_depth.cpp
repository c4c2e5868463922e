#include "fenx/bokeh/depth/refined_depth.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"

namespace kelo {

RefinedDepth::~RefinedDepth() {
  const fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int DualCamDense::deinit()");
  edges_.reset();
  noise_.reset();
}

Status RefinedDepth::init() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int DualCamDense::init(DualCamDepthSymbol *)");
  FENX_CHECK_AS("context_.invRectifyDisp->data[0] != nullptr", static_cast<bool>(depth_.sparseDisp),
                Cause::kWrongState);
  // A phone with one camera may do without the library for two.
  const DualCamLibrary* library = dualCamLibrary(context_);
  if (!library && depth_.type != kDepthMono) return kNoLibrary;
  if (library) KELO_RETURN_IF_ERROR(noise_.emplace(context_, depth_).init(*library));
  return depth_.type == kDepthStereo ? Status() : edges_.emplace(context_, depth_).init();
}

Status RefinedDepth::process() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int DualCamDense::process()");
  if (depth_.type == kDepthStereo) return noise_->process(kCVRefineGrayDepth, depth_.denseDepth);
  if (!noise_) return edges_->process(*depth_.sparseDisp);
  ImageBuffer disparity;
  KELO_RETURN_IF_ERROR(noise_->process(kCVRefineDisparity, disparity));
  dumpImageIfEnabled("cv_refine_out_disp", *disparity, context_.settings.dumps);
  return edges_->process(*disparity);
}

}  // namespace kelo
