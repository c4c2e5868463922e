// Flat makeup on a frame's texture, by the phone's makeup library.
#pragma once

#include "fenx/beauty/frame_texture.h"
#include "imagelib/base/symbol_library.h"
#include "phone/kelo_makeup.h"

namespace kelo {

struct MakeupLibrary : SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
  KELO_SYMBOL(keloMakeupEngineCreate);
  KELO_SYMBOL(keloMakeupEngineDestroy);
  KELO_SYMBOL(keloMakeupDataEngineCreate);
  KELO_SYMBOL(keloMakeupDataEngineDestory);
  KELO_SYMBOL(keloMakeupEffectInit);
  KELO_SYMBOL(keloMakeupEffectUninit);
  KELO_SYMBOL(keloMakeupEffectSetParam);
  KELO_SYMBOL(keloMakeupEffectProcess);
};

// The library's engine for one frame, in whose GL context it lives.
class MakeupRenderer {
 public:
  explicit MakeupRenderer(const MakeupLibrary& library) : library_(library) {}
  ~MakeupRenderer();
  MakeupRenderer(const MakeupRenderer&) = delete;
  MakeupRenderer& operator=(const MakeupRenderer&) = delete;

  Status start(int width, int height);
  // The frame stays as it is where this fails.
  Status paint(const MakeupDeformOutput& makeup, FrameTexture& frame);

 private:
  const MakeupLibrary& library_;
  void* engine_ = nullptr;
  bool hasEffect_ = false;
};

}  // namespace kelo
