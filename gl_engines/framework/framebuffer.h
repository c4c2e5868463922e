// What the graphics processor draws into.
#pragma once

#include <array>
#include <compare>

#include "gl_engines/framework/texture.h"
#include "imagelib/base/status.h"

namespace kelo {

struct FramebufferKind {
  int width = 0;
  int height = 0;
  GLenum format = GL_RGBA8;  // or GL_RGBA16F
  int textures = 1;          // that one pass fills together, up to 5
  bool hasDepth = false;

  friend auto operator<=>(const FramebufferKind&, const FramebufferKind&) = default;
};

class Framebuffer {
 public:
  Framebuffer() = default;
  ~Framebuffer();
  Framebuffer(const Framebuffer&) = delete;
  Framebuffer& operator=(const Framebuffer&) = delete;

  // With textures of its own. kNoMemory where the graphics processor has none left for them.
  Status create(const FramebufferKind& kind);
  // Into somebody else's texture, which may be another one each time.
  Status attach(const TextureView& texture, bool hasDepth = false);
  // The same with a framebuffer that stays theirs, if they have one. Without a texture it keeps those that it has.
  Status borrow(GLuint framebuffer, const TextureView& texture);

  // What is drawn next goes there and covers all of it.
  void bind() const;
  const TextureView& texture(int index = 0) const { return views_[index]; }
  VRECT whole() const { return {0, 0, views_[0].width, views_[0].height}; }
  GLuint id() const { return id_; }

 private:
  enum { kMostTextures = 5 };
  Status complete(int textures, bool hasDepth);
  void release();

  GLuint id_ = 0;
  bool isBorrowed_ = false;
  GLuint depth_ = 0;
  std::array<Texture, kMostTextures> own_;
  std::array<TextureView, kMostTextures> views_;
};

// One area of a picture into one of another.
void copy(const Framebuffer& from, const VRECT& source, const Framebuffer& to, const VRECT& target);

}  // namespace kelo
