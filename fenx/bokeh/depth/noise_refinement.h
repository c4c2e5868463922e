// Takes the noise out of a sparse disparity map.
#pragma once

#include "fenx/bokeh/depth/dualcam_library.h"

namespace kelo {

class NoiseRefinement {
 public:
  explicit NoiseRefinement(BokehContext& context) : context_(context) {}
  ~NoiseRefinement();
  NoiseRefinement(const NoiseRefinement&) = delete;
  NoiseRefinement& operator=(const NoiseRefinement&) = delete;

  Status init(const DualCamLibrary& library);
  // From the context's sparse maps: the new disparities, or the depth that they stand for.
  Status process(CVRefineGetKey wanted, FenxImage& refined);

 private:
  Status run(const VImage& confidence);

  BokehContext& context_;
  const DualCamLibrary* library_ = nullptr;
  void* refiner_ = nullptr;
};

}  // namespace kelo
