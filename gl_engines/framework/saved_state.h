// The state of the caller's GL context, which an engine gives back as it found it.
#pragma once

#include <GLES3/gl31.h>

#include <array>
#include <cstddef>

namespace kelo {

// While it lives, everything is drawn as it is, over the whole target.
class SavedState {
 public:
  SavedState();
  ~SavedState();
  SavedState(const SavedState&) = delete;
  SavedState& operator=(const SavedState&) = delete;

 private:
  // Most other state belongs to one of these.
  struct Binding {
    GLenum name;
    void (*set)(GLint value);
    GLint neutral = 0;
  };
  static const Binding kBindings[];
  enum { kBindingCount = 15, kTextureUnits = 16 };
  static constexpr std::array kSwitches = {GL_BLEND,        GL_CULL_FACE,    GL_DEPTH_TEST,
                                           GL_SCISSOR_TEST, GL_STENCIL_TEST, GL_DITHER};

  struct TextureUnit {
    GLint texture, external, sampler;
  };

  const bool hasExternalTextures_;
  std::array<GLint, kBindingCount> bindings_ = {};
  std::array<TextureUnit, kTextureUnits> textures_ = {};
  std::array<GLint, 4> viewport_ = {};
  std::array<GLint, 4> blending_ = {};  // factors of colours and of alpha
  std::array<GLfloat, 4> clearColor_ = {};
  std::array<GLboolean, 4> colorMask_ = {};
  std::array<GLboolean, kSwitches.size()> switches_ = {};
  GLuint ownVertexArray_ = 0;  // the caller's may have inputs that our programs lack
};

}  // namespace kelo
