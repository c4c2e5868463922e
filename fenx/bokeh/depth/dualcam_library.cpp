/*
 * Opens the library on the first call and keeps it even when it is incomplete, so later calls
 * return null without trying again.
 */
#include "fenx/bokeh/depth/dualcam_library.h"

#include "fenx/base/runtime_library.h"

namespace kelo {

const DualCamLibrary* dualCamLibrary(const BokehContext& context) {
  if (!context.dualCamLibrary) {
    const auto library = std::make_shared<const DualCamLibrary>("libkelo_dualcam_depth.so");
    (void)isComplete(*library);
    context.dualCamLibrary = library;
  }
  return context.dualCamLibrary->complete() ? context.dualCamLibrary.get() : nullptr;
}

}  // namespace kelo
