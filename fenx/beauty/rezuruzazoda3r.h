// Soft light and shadow on faces, which turn with the head.
#pragma once

#include <array>

#include "fenx/beauty/beauty_module.h"
#include "gl_engines/rezuruzazoda3r/light_fit.h"

namespace kelo {

class RezuruZazoda3R : public BeautyModule {
 public:
  static std::unique_ptr<BeautyModule> make(void* pool);

  const char* name() const override { return "RezuruZazoda3R"; }
  const char* dumpName() const override { return "beauty_rezuruzazoda3r"; }
  bool begin(PortraitFrame& portrait) override;
  Status measure(PortraitFrame& portrait) override;
  Status paint(PortraitFrame& portrait) override;

 private:
  std::array<LightLevels, kMaxFaceMeshes> levels_;  // one a face
};

}  // namespace kelo
