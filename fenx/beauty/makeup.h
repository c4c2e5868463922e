// Lipstick, blush, eye shadow and more, from templates that lie flat on the face.
#pragma once

#include <optional>

#include "engines/face_makeup/engine.h"
#include "fenx/beauty/beauty_module.h"
#include "fenx/beauty/makeup_renderer.h"

namespace kelo {

class Makeup : public BeautyModule {
 public:
  static std::unique_ptr<BeautyModule> make(void* pool);
  explicit Makeup(void* pool) : engine_(false, pool) {}

  const char* name() const override { return "Makeup"; }
  const char* dumpName() const override { return "beauty_makeup"; }
  bool begin(PortraitFrame& portrait) override;
  // Leaves the levels that suit the faces, for makeup in three dimensions.
  Status measure(PortraitFrame& portrait) override;
  Status paint(PortraitFrame& portrait) override;

 private:
  Status takeTemplates(PortraitFrame& portrait);
  // The frame's next one is a copy of it then.
  Status startRenderer(PortraitFrame& portrait, std::optional<MakeupRenderer>& renderer, FrameTexture*& frame);

  MakeupEngine engine_;
  uint32_t edition_ = 0;             // of the look whose templates the engine has
  MakeupDeformOutput entries_ = {};  // the engine's, for this frame
  MakeupLibrary library_;
};

}  // namespace kelo
