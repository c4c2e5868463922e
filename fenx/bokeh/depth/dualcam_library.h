// The library for pairs of cameras; see phone/dualcam_depth.h.
#pragma once

#include "fenx/base/runtime_library.h"
#include "fenx/bokeh/bokeh_context.h"
#include "phone/dualcam_depth.h"

namespace kelo {

struct DualCamLibrary : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(RUDADualCamCVRefineCreate);
  KELO_SYMBOL(RUDADualCamCVRefineSetParam);
  KELO_SYMBOL(RUDADualCamCVRefineGetParam);
  KELO_SYMBOL(RUDADualCamCVRefineInit);
  KELO_SYMBOL(RUDADualCamCVRefineProcess);
  KELO_SYMBOL(RUDADualCamCVRefineAbort);
  KELO_SYMBOL(RUDADualCamCVRefineUninit);
  KELO_SYMBOL(RUDADualCamCVRefineDestroy);
  KELO_SYMBOL(RUDADualCamCVRefineGetVersion);
  KELO_SYMBOL(RUDADualCamGetDepthSize);
  KELO_SYMBOL(RUDADualCamStereoMatch);
  KELO_SYMBOL(RUDASingleCamDenseDepth);
  KELO_SYMBOL(keloDualCamCaptureRectifyVersion);
  KELO_SYMBOL(keloDualCamCaptureRectifyCreate);
  KELO_SYMBOL(keloDualCamCaptureRectifyInit);
  KELO_SYMBOL(keloDualCamCaptureRectifySetParam);
  KELO_SYMBOL(keloDualCamCaptureRectifyProcess);
  KELO_SYMBOL(keloDualCamCaptureRectifyGetParam);
  KELO_SYMBOL(keloDualCamCaptureRectifyUnInit);
  KELO_SYMBOL(keloDualCamCaptureRectifyDestory);
  KELO_SYMBOL(keloDualCamCaptureInvRectifyCreate);
  KELO_SYMBOL(keloDualCamCaptureInvRectifyInit);
  KELO_SYMBOL(keloDualCamCaptureInvRectifySetParam);
  KELO_SYMBOL(keloDualCamCaptureInvRectifyGetParam);
  KELO_SYMBOL(keloDualCamCaptureInvRectifyProcess);
  KELO_SYMBOL(keloDualCamCaptureInvRectifyUnInit);
  KELO_SYMBOL(keloDualCamCaptureInvRectifyDestroy);
};

// Opened by the first photo that needs it and can, and open as long as the handle. Null on phones without it.
const DualCamLibrary* dualCamLibrary(const BokehContext& context);

}  // namespace kelo
