// How a picture's colours lie in its textures, and how they are written. Without anything, both are RGBA.
#pragma once

#include <string>

#include "gl_engines/framework/texture.h"

namespace kelo {

struct PictureColors {
  std::string defines = {}, extensions = {};  // of shaders that include picture.glsl
  TextureView chroma = {};                    // where the picture's own texture holds the luma only
  // A small picture before and after it was retouched: the result gets this one's details.
  TextureView smallBefore = {}, smallAfter = {};
};

}  // namespace kelo
