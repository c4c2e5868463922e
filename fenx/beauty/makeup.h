// Lipstick, blush, eye shadow and more, from templates that lie flat on the face.
#pragma once

#include "engines/face_makeup/engine.h"
#include "fenx/beauty/beauty_module.h"
#include "fenx/beauty/makeup_renderer.h"

namespace kelo {

class Makeup : public BeautyModule {
 public:
  static std::unique_ptr<BeautyModule> make(void* pool);
  explicit Makeup(void* pool) : mEngine(false, pool) {}

  const char* name() const override { return "Makeup"; }
  const char* dumpName() const override { return "beauty_makeup"; }
  bool begin(Portrait& portrait) override;
  // Leaves the levels that suit the faces, for makeup in three dimensions.
  Status measure(Portrait& portrait) override;
  Status paint(Portrait& portrait) override;

 private:
  Status takeTemplates(Portrait& portrait);
  Status startRenderer(Portrait& portrait, MakeupRenderer& renderer, FrameTexture*& frame);

  MakeupEngine mEngine;
  uint32_t mEdition = 0;             // of the look whose templates the engine has
  MakeupDeformOutput mEntries = {};  // the engine's, for this frame
  MakeupLibrary mLibrary;
};

}  // namespace kelo
