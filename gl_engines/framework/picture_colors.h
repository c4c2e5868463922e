// How a caller's picture holds its colours, and how they are written. Without anything, both are RGBA.
#pragma once

#include <string>

#include "gl_engines/framework/gl_context.h"

namespace kelo {

// What the red, green and blue of a texture hold.
enum class TextureColors { kRGB, kYVU, kYUV };

// As all engines number them. The last is for inputs only.
enum PictureLocation { kInTexture = 0, kInYuvBuffer = 1, kInExternalTexture = 2 };

// Where a picture lies, and what it holds there.
struct PictureSide {
  // Shared buffers have no RGB: they hold V before U unless they are said to be YUV.
  PictureSide(int32_t at, TextureColors held = TextureColors::kRGB)
      : location(at), colors(at == kInYuvBuffer && held == TextureColors::kRGB ? TextureColors::kYVU : held) {}
  bool isYuv() const { return colors != TextureColors::kRGB; }

  int32_t location;
  TextureColors colors;
};

struct PictureColors {
  PictureColors() = default;
  // Shared buffers and external textures need extensions of the processor.
  PictureColors(const PictureSide& from, const PictureSide& to);
  void define(const char* name, const char* value = "") {
    defines += std::string("#define ") + name + " " + value + "\n";
  }

  std::string defines = {}, extensions = {};  // of shaders that include picture.glsl
  bool readsYuv = false;                      // as what they get, whichever order it has in the picture
  TextureView chroma = {};                    // where the picture's own texture holds the luma only
  // A small picture before and after it was retouched: the result gets this one's details.
  TextureView smallBefore = {}, smallAfter = {};
};

// The picture in other colours, over all of the target. Its alpha stays.
Status convert(GLContext& gl, const TextureView& picture, const PictureColors& colors, const Framebuffer& target);

// NV21 with both planes side by side, four values to a pixel: the target is half as wide as the picture.
Status packNv21(GLContext& gl, const TextureView& picture, TextureColors colors, const Framebuffer& target);

}  // namespace kelo
