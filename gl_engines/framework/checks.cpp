/*
 * Collects OpenGL's errors into a single one and checks what engines need before they draw.
 * Reading an error also clears it, so each check reports what has happened since the one before,
 * whoever caused it.
 */
#include "gl_engines/framework/checks.h"

#include <EGL/egl.h>

#include <algorithm>
#include <cstring>

namespace kelo {

GLenum takeErrors() {
  GLenum taken = GL_NO_ERROR;
  constexpr int kMostErrors = 8;  // a lost context may go on reporting for ever
  for (int i = 0; i < kMostErrors; ++i) {
    const GLenum error = glGetError();
    if (error == GL_NO_ERROR) break;
    // The first error stays, unless a lack of memory comes later: GL_INVALID_ENUM and then
    // GL_OUT_OF_MEMORY gives the latter, and so does the reverse order.
    if (taken == GL_NO_ERROR || error == GL_OUT_OF_MEMORY) taken = error;
  }
  return taken;
}

GLenum checkGL(const EngineLog& log, const char* work, std::source_location at) {
  const GLenum error = takeErrors();
  if (error != GL_NO_ERROR)
    log.error("Func:%s, line:%d, GL error: %d \n", work, static_cast<int>(at.line()), static_cast<int>(error));
  return error;
}

bool hasExtension(const char* name) {
  const auto* extensions = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
  // Without a current context there is no list, and the answer is no.
  return extensions && std::strstr(extensions, name);
}

bool checkContext(const EngineLog& log, const char* engine) {
  // EGL keeps the current context for each thread, so this must run on the thread that will draw.
  if (eglGetCurrentContext() != EGL_NO_CONTEXT) return true;
  log.error("Fail to %s::init, texWhite == 0, please init in opengl context! ", engine);
  return false;
}

bool checkSizes(const EngineLog& log, const char* engine, const TextureView& input, const TextureView& output) {
  // The smallest of the four decides, so a single size of 0 or below is enough to fail.
  if (std::min({input.width, input.height, output.width, output.height}) >= 1) return true;
  log.error(
      "Fail to %s::run, inputTexture.nWidth = %d, inputTexture.nHeight = %d, outputFramebuffer.nWidth = %d, "
      "outputFramebuffer.nHeight = %d \n",
      engine, input.width, input.height, output.width, output.height);
  return false;
}

}  // namespace kelo
