// Soft light and shadow on faces, which turn with the head: drawn on its mesh, and laid over the picture's own light.
#pragma once

#include <span>

#include "face_model/face_mesh.h"
#include "gl_engines/framework/gl_context.h"
#include "imagelib/base/mask.h"

namespace kelo {

struct LitHead {
  const FaceMesh* head;
  float faceWidth;  // in pixels
  float light;      // both from 0 to 1
  float shadow;
};

// Both textures are RGBA and of one size. The mask covers the picture and has the skin; without one, the heads alone
// say where that is. kFailed, with a log line, where the graphics processor fails.
Status relight(GLContext& gl, const TextureView& picture, std::span<const LitHead> heads, const Mask& skin,
               const Framebuffer& target);

}  // namespace kelo
