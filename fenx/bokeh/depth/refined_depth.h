// Dense depth from a sparse disparity map, in two steps.
#pragma once

#include <optional>

#include "fenx/bokeh/depth/edge_refinement.h"
#include "fenx/bokeh/depth/noise_refinement.h"
#include "fenx/bokeh/depth_source.h"

namespace kelo {

class RefinedDepth : public DepthSource {
 public:
  using DepthSource::DepthSource;
  ~RefinedDepth() override;

  Status init() override;
  Status process() override;

 private:
  std::optional<NoiseRefinement> noise_;
  std::optional<EdgeRefinement> edges_;
};

}  // namespace kelo
