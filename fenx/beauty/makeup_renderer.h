// Flat makeup on a frame's texture, by the phone's makeup library.
#pragma once

#include "fenx/beauty/frame_texture.h"
#include "gl_engines/framework/saved_state.h"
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

// The library's engine for one frame, whose GL context has to be current. While it lives, nobody else draws there: the
// library finds OpenGL as if it were alone, and may draw with what it has set up at its start.
class MakeupRenderer {
 public:
  explicit MakeupRenderer(const MakeupLibrary& library);
  ~MakeupRenderer();
  MakeupRenderer(const MakeupRenderer&) = delete;
  MakeupRenderer& operator=(const MakeupRenderer&) = delete;

  Status start(int width, int height);
  // In place. Where this fails, the frame may be half painted.
  Status paint(const MakeupDeformOutput& makeup, const FrameTexture& frame);

 private:
  const SavedState ours_;
  const MakeupLibrary& library_;
  void* engine_ = nullptr;
  bool hasEffect_ = false;
};

}  // namespace kelo
