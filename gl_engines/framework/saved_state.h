// The state of the caller's GL context, which an engine gives back as it found it.
#pragma once

#include <GLES3/gl31.h>

#include <array>
#include <cstddef>

namespace kelo {

class SavedState {
 public:
  SavedState();
  ~SavedState();
  SavedState(const SavedState&) = delete;
  SavedState& operator=(const SavedState&) = delete;

 private:
  static constexpr std::array kSwitches = {GL_BLEND,        GL_CULL_FACE,    GL_DEPTH_TEST,
                                           GL_SCISSOR_TEST, GL_STENCIL_TEST, GL_DITHER};

  GLint framebuffer_ = 0, program_ = 0, vertexArray_ = 0, arrayBuffer_ = 0, textureUnit_ = 0;
  GLuint ownVertexArray_ = 0;  // the caller's may have inputs that our programs lack
  std::array<GLint, 4> viewport_ = {};
  std::array<GLboolean, kSwitches.size()> switches_ = {};
};

}  // namespace kelo
