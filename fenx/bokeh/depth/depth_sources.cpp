#include "fenx/bokeh/depth/depth_sources.h"

#include "fenx/bokeh/depth/dualcam_library.h"
#include "fenx/bokeh/depth/library_calls.h"
#include "fenx/bokeh/depth/mono_depth.h"
#include "fenx/bokeh/depth/pair_depth.h"
#include "fenx/bokeh/depth/refined_depth.h"
#include "fenx/bokeh/depth/single_depth.h"
#include "fenx/bokeh/depth/spe_depth.h"

namespace kelo {

Status measureDepthSize(BokehContext& context, int32_t photoWidth, int32_t photoHeight) {
  if (const DualCamLibrary* library = dualCamLibrary(context))
    return statusOf(
        library->RUDADualCamGetDepthSize(photoWidth, photoHeight, &context.depthWidth, &context.depthHeight, 0),
        "RUDADualCamGetDepthSize");
  setUsualDepthSize(context, photoWidth, photoHeight);
  return {};
}

std::unique_ptr<DepthSource> makeSparseDepth(BokehContext& context) {
  if (context.depthType == kDepthMono) return std::make_unique<MonoDepth>(context);
  if (needsPair(context.depthType)) return std::make_unique<PairDepth>(context);
  return nullptr;
}

std::unique_ptr<DepthSource> makeDenseDepth(BokehContext& context) {
  switch (context.depthType) {
    case kDepthSPE:
      return std::make_unique<SpeDepth>(context);
    case kDepthSingle:
    case kDepthSingleAlias:
      return std::make_unique<SingleDepth>(context);
    default:
      return std::make_unique<RefinedDepth>(context);
  }
}

}  // namespace kelo
