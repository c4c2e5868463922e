// Disparities of a rectified pair by a network.
#pragma once

#include "fenx/base/runtime_library.h"
#include "fenx/bokeh/depth/loading_model.h"
#include "fenx/bokeh/depth/rectification.h"
#include "phone/ai_binocular.h"

namespace kelo {

// init asks isComplete about these before it loads anything and returns kNoLibrary where the
// answer is no.
struct BinocularLibrary : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(keloAIBinocularCreate);
  KELO_SYMBOL(keloAIBinocularInit);
  KELO_SYMBOL(keloAIBinocularSetParam);
  KELO_SYMBOL(keloAIBinocularGetParam);
  KELO_SYMBOL(keloAIBinocularProcess);
  KELO_SYMBOL(keloAIBinocularAbort);
  KELO_SYMBOL(keloAIBinocularDeinit);
  KELO_SYMBOL(keloAIBinocularDestroy);
  KELO_SYMBOL(keloAIBinocularGetLastError);
  KELO_SYMBOL(keloAIBinocularGetVersion);
  KELO_SYMBOL(keloAIBinocularGetVersion2);
};

class AIStereo {
 public:
  explicit AIStereo(const BokehContext& context) : context_(context) {}

  // Begins to load the network.
  Status init();
  // Waits for the load that init began, then creates disparity in the size of the master picture.
  Status match(const RectifiedPair& pair, ImageBuffer& disparity);

 private:
  const BokehContext& context_;
  BinocularLibrary library_;
  // Comes after library_ so that it is destroyed first, while the functions that end the network
  // are still loaded.
  LoadingModel network_;
};

}  // namespace kelo
