// Faces in another shape: slimmer, with larger eyes, a higher nose and more, before a background that stays straight.
#pragma once

#include <optional>

#include "engines/face_shape/engine.h"
#include "fenx/beauty/beauty_module.h"
#include "gl_engines/tavrin/picture_warp.h"

namespace kelo {

class Shape : public BeautyModule {
 public:
  static std::unique_ptr<BeautyModule> make(void* pool);

  const char* name() const override { return "Shape"; }
  const char* dumpName() const override { return "beauty_shape"; }
  bool begin(PortraitFrame& portrait) override;
  Status measure(PortraitFrame& portrait) override;
  // Masks and outlines go with the faces.
  Status paint(PortraitFrame& portrait) override;

 private:
  std::vector<ReshapedHead> reshapedHeads(const PortraitFrame& portrait) const;
  // `profiles` tells where the heads' change has taken what lies around them.
  Status paintOnGpu(PortraitFrame& portrait, std::span<const ReshapedHead> heads, const WarpGrid* grid,
                    std::optional<WarpGrid>& profiles) const;

  FaceShapeEngine engine_;
  ProfileLevels profile_;
};

}  // namespace kelo
