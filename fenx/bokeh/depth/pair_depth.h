// Disparities from a pair of cameras, or from the main one where the pair can't be had.
#pragma once

#include <memory>

#include "fenx/bokeh/depth/ai_stereo.h"
#include "fenx/bokeh/depth/rectification.h"
#include "fenx/bokeh/depth_source.h"

namespace kelo {

class PairDepth : public DepthSource {
 public:
  using DepthSource::DepthSource;

  Status init() override;
  Status process() override;

 private:
  Status begin();
  Status match(ImageBuffer& disparity, ImageBuffer& confidence);
  Status matchBlocks(ImageBuffer& disparity, ImageBuffer& confidence);

  const DualCamLibrary* library_ = nullptr;
  std::unique_ptr<Rectification> rectification_;
  std::unique_ptr<AIStereo> network_;
  std::unique_ptr<DepthSource> mono_;  // in place of the others
};

}  // namespace kelo
