// OpenGL ES without a window.
#pragma once

#include <EGL/egl.h>

#include <utility>

#include "imagelib/base/status.h"

namespace kelo {

// Current on the thread that made it for as long as it lives; then the caller's own is current again.
class OffscreenContext {
 public:
  OffscreenContext() = default;
  ~OffscreenContext();
  OffscreenContext(const OffscreenContext&) = delete;
  OffscreenContext& operator=(const OffscreenContext&) = delete;

  // kFailed, with a reason for the log, where the machine has no graphics processor for us.
  Status create();
  std::pair<EGLint, EGLint> version() const { return version_; }
  const char* failure() const { return failure_; }
  EGLint error() const { return error_; }

 private:
  Status failed(const char* reason);

  EGLDisplay display_ = EGL_NO_DISPLAY;
  EGLSurface surface_ = EGL_NO_SURFACE;
  EGLContext context_ = EGL_NO_CONTEXT;
  std::pair<EGLint, EGLint> version_;
  const char* failure_ = "";
  EGLint error_ = EGL_SUCCESS;

  struct {
    EGLenum api = EGL_NONE;  // on a desktop it may be OpenGL
    EGLDisplay display = EGL_NO_DISPLAY;
    EGLSurface draw = EGL_NO_SURFACE, read = EGL_NO_SURFACE;
    EGLContext context = EGL_NO_CONTEXT;
  } callers_;
};

}  // namespace kelo
