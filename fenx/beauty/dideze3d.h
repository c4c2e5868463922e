// Makeup in three dimensions: gloss, shimmer, light, artwork and lashes on heads, and brightened eyes.
#pragma once

#include <array>

#include "fenx/beauty/beauty_module.h"
#include "gl_engines/dideze3d/makeup_3d.h"

namespace kelo {

class Dideze3D : public BeautyModule {
 public:
  static std::unique_ptr<BeautyModule> make(void* pool);
  explicit Dideze3D(void* pool) : makeup_(pool) {}

  const char* name() const override { return "Dideze3D"; }
  const char* dumpName() const override { return "beauty_dideze3d"; }
  bool begin(PortraitFrame& portrait) override;
  // Follows what flat makeup has found out about the faces.
  Status measure(PortraitFrame& portrait) override;
  Status paint(PortraitFrame& portrait) override;

 private:
  Status takeTemplates(const MakeupLook& look);

  Makeup3D makeup_;
  uint32_t edition_ = 0;  // of the look whose templates it has
  bool wantsHeads_ = false, wantsArtwork_ = false;
  FaceMeshes covered_ = {};  // the heads that wear artwork
  std::array<MakeupLevels, kMaxFaceMeshes> levels_ = {};
};

}  // namespace kelo
