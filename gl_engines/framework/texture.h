// Pictures of the graphics processor. All work on them needs the GL context in which they were made.
#pragma once

#include <GLES3/gl31.h>

#include <GLES2/gl2ext.h>  // needs the other one before it

#include <utility>

#include "imagelib/base/plane.h"
#include "imagelib/base/point.h"

namespace kelo {

// A texture of ours or of somebody else.
struct TextureView {
  GLuint id = 0;
  int width = 0;
  int height = 0;
  GLenum target = GL_TEXTURE_2D;  // or GL_TEXTURE_EXTERNAL_OES

  explicit operator bool() const { return id != 0; }
};

inline PointF sizeOf(const TextureView& texture) {
  return {static_cast<float>(texture.width), static_cast<float>(texture.height)};
}

// Smooth between its pixels, unless they are whole numbers, and constant beyond its edge.
class Texture {
 public:
  Texture() = default;
  // GL_R8, GL_RG8, GL_RGBA8, GL_RGBA16F, GL_R11F_G11F_B10F (from three floats), GL_R16UI or GL_RG16UI.
  Texture(int width, int height, GLenum format);
  // With the rows as its pixels, as many bytes wide as the texture needs.
  Texture(int width, GLenum format, const ConstPlane& rows);
  Texture(Texture&& other) noexcept : view_(std::exchange(other.view_, {})) {}
  Texture& operator=(Texture&& other) noexcept {
    std::swap(view_, other.view_);
    return *this;
  }
  ~Texture();

  operator const TextureView&() const { return view_; }
  const TextureView& operator*() const { return view_; }
  const TextureView* operator->() const { return &view_; }

 private:
  TextureView view_;
};

}  // namespace kelo
