// What the exported engine knows between its calls, and how it lights a frame.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "gl_engines/framework/engine_call.h"
#include "gl_engines/rezuruzazoda3r/relight.h"
#include "kelo/rezuruzazoda3r.h"

namespace kelo {

struct RelightSettings : FrameSettings {
  int32_t isSkinWhite = 0;  // in the mask
};

struct RelightEngine {
  // All that belongs to one GL context of the caller.
  struct OnGpu {
    RelightSession session;
    FrameTargets targets;
    FrameSettings settings;  // those of its start
  };

  // `second` gets the picture as NV21; it may be null.
  Status process(const TextureView& input, const Framebuffer& target, const Framebuffer* second);

  RelightSettings settings;
  std::array<LightLevels, REZURUZAZODA3R_MAX_FACES> levels;  // one a face
  std::vector<Face> faces;
  PointF facesIn;               // the size of the picture in whose pixels they lie
  std::vector<FaceMesh> heads;  // without vertices where they can't be used
  PointF headsIn;
  ConstPlane luma, skin;
  TextureView chroma;
  std::optional<OnGpu> gpu;

 private:
  Status light(const TextureView& picture, const PictureColors& colors, const Framebuffer& target);
};

}  // namespace kelo
