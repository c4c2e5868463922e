// Fits a disparity map to the edges of its photo, by a network.
#pragma once

#include <vector>

#include "fenx/base/runtime_library.h"
#include "fenx/bokeh/bokeh_context.h"
#include "fenx/bokeh/depth/library_handle.h"
#include "phone/ai_refine.h"

namespace kelo {

struct AIRefineLibrary : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(keloAIRefineGetVersion);
  KELO_SYMBOL(keloAIRefineCreate);
  KELO_SYMBOL(keloAIRefineSetDebugLevel);
  KELO_SYMBOL(keloAIRefineSetParam);
  KELO_SYMBOL(keloAIRefineGetParam);
  KELO_SYMBOL(keloAIRefineInit);
  KELO_SYMBOL(keloAIRefineProcess);
  KELO_SYMBOL(keloAIRefineAbort);
  KELO_SYMBOL(keloAIRefineUninit);
  KELO_SYMBOL(keloAIRefineDestroy);
};

class EdgeRefinement {
 public:
  EdgeRefinement(const BokehContext& context, FoundDepth& depth) : context_(context), depth_(depth) {}

  Status init();
  // Writes the dense maps.
  Status process(const VImage& disparity);

 private:
  Status start();

  const BokehContext& context_;
  FoundDepth& depth_;
  std::vector<Face> faces_;  // in pixels of the picture that the library sees, as all places that it gets
  std::vector<VRECT> matted_;
  SeenPlaces places_;
  AIRefineLibrary library_;
  LibraryHandle network_;
};

}  // namespace kelo
