// A texture as cameras hand them out: it shows what lies in memory that others own, here in one of our textures.
#pragma once

#include <EGL/egl.h>
#include <EGL/eglext.h>

#include "gl_engines/framework/texture.h"

namespace kelo::testing {

// The EGL image shares the memory of the shown texture instead of copying it. The context has to
// be current during construction, since display_ and the image are taken from it.
class ExternalTexture {
 public:
  explicit ExternalTexture(const TextureView& shown) {
    const auto create = function<PFNEGLCREATEIMAGEKHRPROC>("eglCreateImageKHR");
    const auto show = function<PFNGLEGLIMAGETARGETTEXTURE2DOESPROC>("glEGLImageTargetTexture2DOES");
    // Drawing into the shown texture has to be done before its memory is shared.
    glFinish();
    // EGL_GL_TEXTURE_2D makes EGL read the buffer argument as a texture's number, so `shown` must
    // be a GL_TEXTURE_2D.
    image_ = create(display_, eglGetCurrentContext(), EGL_GL_TEXTURE_2D,
                    reinterpret_cast<EGLClientBuffer>(static_cast<uintptr_t>(shown.id)), nullptr);
    glGenTextures(1, &id_);
    glBindTexture(GL_TEXTURE_EXTERNAL_OES, id_);
    show(GL_TEXTURE_EXTERNAL_OES, image_);
    // Clears the active unit's external binding; tests bind id() afterwards.
    glBindTexture(GL_TEXTURE_EXTERNAL_OES, 0);
  }
  ~ExternalTexture() {
    glDeleteTextures(1, &id_);
    function<PFNEGLDESTROYIMAGEKHRPROC>("eglDestroyImageKHR")(display_, image_);
  }
  ExternalTexture(const ExternalTexture&) = delete;
  ExternalTexture& operator=(const ExternalTexture&) = delete;

  GLuint id() const { return id_; }

 private:
  template <class Function>
  static Function function(const char* name) {
    return reinterpret_cast<Function>(eglGetProcAddress(name));
  }

  const EGLDisplay display_ = eglGetCurrentDisplay();
  EGLImageKHR image_ = EGL_NO_IMAGE_KHR;
  GLuint id_ = 0;
};

}  // namespace kelo::testing
