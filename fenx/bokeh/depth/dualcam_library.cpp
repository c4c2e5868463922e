#include "fenx/bokeh/depth/dualcam_library.h"

#include "fenx/base/runtime_library.h"

namespace kelo {

const DualCamLibrary* dualCamLibrary(BokehContext& context) {
  if (!context.dualCamLibrary) {
    constexpr char kPath[] = "libkelo_dualcam_depth.so";
    const auto library = std::make_shared<const DualCamLibrary>(kPath);
    (void)isComplete(*library, kPath);
    context.dualCamLibrary = library;
  }
  return context.dualCamLibrary->complete() ? context.dualCamLibrary.get() : nullptr;
}

}  // namespace kelo
