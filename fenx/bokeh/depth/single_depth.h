// Dense depth from one picture by a large network, which may be guided by the masks of its people.
#pragma once

#include "fenx/base/runtime_library.h"
#include "fenx/bokeh/depth/library_handle.h"
#include "fenx/bokeh/depth_source.h"
#include "phone/ai_depth.h"

namespace kelo {

struct AIDepthLibrary : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(keloAIDepthGetVersion);
  KELO_SYMBOL(keloAIDepthGetVersion2);
  KELO_SYMBOL(keloAIDepthCreate);
  KELO_SYMBOL(keloAIDepthSetDebugLevel);
  KELO_SYMBOL(keloAIDepthSetParam);
  KELO_SYMBOL(keloAIDepthGetParam);
  KELO_SYMBOL(keloAIDepthInit);
  KELO_SYMBOL(keloAIGetDepthSize);
  KELO_SYMBOL(keloAIDepthProcess);
  KELO_SYMBOL(keloAIDepthGetResult);
  KELO_SYMBOL(keloAIDepthGetFocal);
  KELO_SYMBOL(keloAIDepthAbort);
  KELO_SYMBOL(keloAIDepthUninit);
  KELO_SYMBOL(keloAIDepthDestroy);
};

class SingleDepth : public DepthSource {
 public:
  using DepthSource::DepthSource;

  Status init() override;
  Status process() override;

 private:
  void set(AIDepthKey key, const char* name, const void* value) const;
  void measure();
  void giveMasks();
  // With the focal length, and how sure each pixel of the depth is.
  Status findDepth(ImageBuffer& confidence);
  Status findFocalLength(const VImageEx& output, ImageBuffer& confidence);
  Status refine(const ImageBuffer& confidence);

  SeenPlaces places_;  // what the libraries get of them
  AIDepthLibrary library_;
  LibraryHandle network_;
  AIDepthType type_ = kAIDepthPlain;
};

}  // namespace kelo
