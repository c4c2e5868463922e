// How both cameras took their pictures, in the words of the library for pairs.
#pragma once

#include <vector>

#include "fenx/bokeh/bokeh_context.h"
#include "phone/dualcam_depth.h"

namespace kelo {

struct CaptureRecords {
  explicit CaptureRecords(const BokehContext& context);

  uint8_t isZoomed;
  uint8_t isPeriscopePortrait;
  DualCamFrameInfo master, slave;
  std::vector<DualCamGyroSample> masterGyro, slaveGyro;
  std::vector<DualCamOisSample> masterOis, slaveOis;
};

// `format` is that of the picture that goes in.
DualCamRectifyInitParam rectifyInitParam(const BokehContext& context, const FoundDepth& depth, uint32_t format);

}  // namespace kelo
