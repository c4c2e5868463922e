// The state of the caller's GL context, which an engine gives back as it found it.
#pragma once

#include <GLES3/gl31.h>

#include <array>
#include <cstddef>

namespace kelo {

// While it lives, everything is drawn, cleared, uploaded and read as it is, over the whole target.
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
  enum { kBindingCount = 20, kTextureUnits = 16 };
  static constexpr std::array kSwitches = {GL_BLEND,
                                           GL_CULL_FACE,
                                           GL_DEPTH_TEST,
                                           GL_DITHER,
                                           GL_POLYGON_OFFSET_FILL,
                                           GL_PRIMITIVE_RESTART_FIXED_INDEX,
                                           GL_RASTERIZER_DISCARD,
                                           GL_SAMPLE_ALPHA_TO_COVERAGE,
                                           GL_SAMPLE_COVERAGE,
                                           GL_SAMPLE_MASK,
                                           GL_SCISSOR_TEST,
                                           GL_STENCIL_TEST};

  struct TextureUnit {
    GLint texture, external, sampler;
  };

  const bool hasExternalTextures_;
  const bool isFeedbackPaused_;  // the caller's, by us: what it records can't be drawn with another program
  std::array<GLint, kBindingCount> bindings_ = {};
  std::array<TextureUnit, kTextureUnits> textures_ = {};
  std::array<GLint, 4> viewport_ = {}, scissor_ = {};
  std::array<GLint, 6> blending_ = {};  // factors of colours and of alpha, then the equations of both
  std::array<GLfloat, 4> clearColor_ = {};
  GLfloat clearDepth_ = 1;
  std::array<GLfloat, 2> depthRange_ = {};
  std::array<GLboolean, 4> colorMask_ = {};
  std::array<GLboolean, kSwitches.size()> switches_ = {};
  GLuint ownVertexArray_ = 0;  // the caller's may have inputs that our programs lack
};

// Into which of its textures a caller's framebuffer draws. 0 stands for none.
class SavedDrawBuffers {
 public:
  explicit SavedDrawBuffers(GLuint framebuffer);
  ~SavedDrawBuffers();
  SavedDrawBuffers(const SavedDrawBuffers&) = delete;
  SavedDrawBuffers& operator=(const SavedDrawBuffers&) = delete;

 private:
  const GLuint framebuffer_;
  std::array<GLenum, 4> buffers_ = {};  // as many as every processor has
};

}  // namespace kelo
