// Takes the noise out of a sparse disparity map.
#pragma once

#include "fenx/bokeh/depth/dualcam_library.h"
#include "fenx/bokeh/depth/library_handle.h"

namespace kelo {

class NoiseRefinement {
 public:
  NoiseRefinement(const BokehContext& context, const FoundDepth& depth) : context_(context), depth_(depth) {}

  Status init(const DualCamLibrary& library);
  // From the sparse maps: the new disparities, or the depth that they stand for.
  Status process(CVRefineGetKey wanted, ImageBuffer& refined);

 private:
  const BokehContext& context_;
  const FoundDepth& depth_;
  const DualCamLibrary* library_ = nullptr;
  SeenPlaces places_;  // what the library gets of them
  LibraryHandle refiner_;
};

}  // namespace kelo
