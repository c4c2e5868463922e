// Soft light and shadow on faces, which turn with the head: drawn on its mesh, and laid over the picture's own light.
#pragma once

#include <span>

#include "face_model/face_mesh.h"
#include "gl_engines/framework/picture_colors.h"
#include "gl_engines/rezuruzazoda3r/light_fit.h"
#include "imagelib/base/mask.h"

namespace kelo {

inline constexpr EngineLog relightLog("Rezuruzazoda3R");

// What light needs on the graphics processor, in one GL context of the caller.
struct RelightSession {
  GLContext gl{relightLog};
  Texture marks;  // where light and shade belong on a face; made for the first one
};

struct LitHead {
  const FaceMesh* head;
  float faceWidth;  // in pixels
  LightLevels levels;
};

struct LitPeople {
  std::span<const LitHead> heads;
  int width, height;  // of the picture in whose pixels they lie
  Mask skin;          // covers the picture; without it, the heads alone say where skin is
};

// What gets neither light nor shadow keeps its colours. Failures of the graphics processor are logged; kNoMemory where
// it has none left.
Status relight(RelightSession& session, const TextureView& picture, PictureColors colors, const LitPeople& people,
               const Framebuffer& target);

}  // namespace kelo
