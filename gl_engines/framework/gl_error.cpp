/*
 * Takes one error from OpenGL, which clears it there, and logs it with the caller's line.
 */
#include "gl_engines/framework/gl_error.h"

namespace kelo {

GLenum checkGL(const EngineLog& log, const char* work, std::source_location at) {
  const GLenum error = glGetError();
  if (error != GL_NO_ERROR)
    log.error("Func:%s, line:%d, GL error: %d \n", work, static_cast<int>(at.line()), static_cast<int>(error));
  return error;
}

}  // namespace kelo
