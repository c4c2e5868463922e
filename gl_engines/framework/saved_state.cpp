#include "gl_engines/framework/saved_state.h"

namespace kelo {

// Then everything is drawn as it is, over the whole target.
SavedState::SavedState() {
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &framebuffer_);
  glGetIntegerv(GL_CURRENT_PROGRAM, &program_);
  glGetIntegerv(GL_VERTEX_ARRAY_BINDING, &vertexArray_);
  glGetIntegerv(GL_ARRAY_BUFFER_BINDING, &arrayBuffer_);
  glGetIntegerv(GL_ACTIVE_TEXTURE, &textureUnit_);
  glGetIntegerv(GL_VIEWPORT, viewport_.data());
  for (size_t i = 0; i < kSwitches.size(); ++i) {
    switches_[i] = glIsEnabled(kSwitches[i]);
    glDisable(kSwitches[i]);
  }
  glGenVertexArrays(1, &ownVertexArray_);
  glBindVertexArray(ownVertexArray_);
}

SavedState::~SavedState() {
  glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(framebuffer_));
  glUseProgram(static_cast<GLuint>(program_));
  glBindVertexArray(static_cast<GLuint>(vertexArray_));
  glDeleteVertexArrays(1, &ownVertexArray_);
  glBindBuffer(GL_ARRAY_BUFFER, static_cast<GLuint>(arrayBuffer_));
  glActiveTexture(static_cast<GLenum>(textureUnit_));
  glViewport(viewport_[0], viewport_[1], viewport_[2], viewport_[3]);
  for (size_t i = 0; i < kSwitches.size(); ++i) switches_[i] ? glEnable(kSwitches[i]) : glDisable(kSwitches[i]);
}

}  // namespace kelo
