// Disparities guessed from one picture by a small network, and the lens that a pair of cameras would have had.
#pragma once

#include "fenx/base/runtime_library.h"
#include "fenx/bokeh/depth/loading_model.h"
#include "fenx/bokeh/depth_source.h"
#include "phone/mono_depth.h"

namespace kelo {

struct MonoDepthLibrary : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(keloMonoDepthCreate);
  KELO_SYMBOL(keloMonoDepthSetParam);
  KELO_SYMBOL(keloMonoDepthGetParam);
  KELO_SYMBOL(keloMonoDepthInit);
  KELO_SYMBOL(keloMonoDepthProcess);
  KELO_SYMBOL(keloMonoDepthAbort);
  KELO_SYMBOL(keloMonoDepthUninit);
  KELO_SYMBOL(keloMonoDepthDestroy);
  KELO_SYMBOL(keloMonoDepthGetLastError);
  KELO_SYMBOL(keloMonoDepthGetVersion);
};

class MonoDepth : public DepthSource {
 public:
  using DepthSource::DepthSource;

  Status init() override;
  Status process() override;

 private:
  MonoDepthLibrary library_;
  LoadingModel model_;
};

}  // namespace kelo
