// Dense depth from a sparse disparity map, in two steps.
#pragma once

#include "fenx/bokeh/depth/edge_refinement.h"
#include "fenx/bokeh/depth/noise_refinement.h"
#include "fenx/bokeh/depth_source.h"

namespace kelo {

class RefinedDepth : public DepthSource {
 public:
  explicit RefinedDepth(BokehContext& context) : DepthSource(context), noise_(context), edges_(context) {}

  Status init() override;
  Status process() override;

 private:
  NoiseRefinement noise_;
  EdgeRefinement edges_;
  bool removesNoise_ = false;
};

}  // namespace kelo
