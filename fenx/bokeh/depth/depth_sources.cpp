/*
 * Builds the source of depth that fits depth.type. A caller settles the size first, then runs the
 * sparse source where there is one and the dense one after it, both on the same FoundDepth.
 */
#include "fenx/bokeh/depth/depth_sources.h"

#include "fenx/bokeh/depth/dualcam_library.h"
#include "fenx/bokeh/depth/library_calls.h"
#include "fenx/bokeh/depth/mono_depth.h"
#include "fenx/bokeh/depth/pair_depth.h"
#include "fenx/bokeh/depth/refined_depth.h"
#include "fenx/bokeh/depth/single_depth.h"
#include "fenx/bokeh/depth/spe_depth.h"

namespace kelo {

Status measureDepthSize(const BokehContext& context, int32_t photoWidth, int32_t photoHeight, FoundDepth& depth) {
  if (const DualCamLibrary* library = dualCamLibrary(context))
    return statusOf(library->RUDADualCamGetDepthSize(photoWidth, photoHeight, &depth.width, &depth.height, 0),
                    "RUDADualCamGetDepthSize");
  // Photos of one camera must work without the library for pairs, so its absence is no failure.
  setUsualDepthSize(depth, photoWidth, photoHeight);
  return {};
}

std::unique_ptr<DepthSource> makeSparseDepth(const BokehContext& context, FoundDepth& depth) {
  if (depth.type == kDepthMono) return std::make_unique<MonoDepth>(context, depth);
  if (needsPair(depth.type)) return std::make_unique<PairDepth>(context, depth);
  return nullptr;
}

std::unique_ptr<DepthSource> makeDenseDepth(const BokehContext& context, FoundDepth& depth) {
  switch (depth.type) {
    case kDepthSPE:
      return std::make_unique<SpeDepth>(context, depth);
    case kDepthSingle:
    case kDepthSingleAlias:
      return std::make_unique<SingleDepth>(context, depth);
    // Refines what a sparse step left: kDepthMono and the types for pairs come here, as does any
    // type not named above.
    default:
      return std::make_unique<RefinedDepth>(context, depth);
  }
}

}  // namespace kelo
