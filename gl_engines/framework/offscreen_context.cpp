/*
 * Makes an OpenGL ES context with a tiny surface of its own and makes it current. create first
 * notes the API, surfaces and context that the caller had, and the destructor puts them back after
 * letting go of its own. Call create once per object, since a second call would overwrite the
 * handles that the destructor frees. If it stops halfway, the destructor frees what had been made
 * by then.
 */
#include "gl_engines/framework/offscreen_context.h"

#include <EGL/eglext.h>

namespace kelo {
namespace {

// A display is never closed: it belongs to the whole process, whose other parts may draw with it.
EGLDisplay openDisplay(std::pair<EGLint, EGLint>& version) {
  const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
  if (display != EGL_NO_DISPLAY && eglInitialize(display, &version.first, &version.second)) return display;
  // A desktop or a server without a screen.
  const auto getPlatformDisplay =
      reinterpret_cast<PFNEGLGETPLATFORMDISPLAYEXTPROC>(eglGetProcAddress("eglGetPlatformDisplayEXT"));
  if (!getPlatformDisplay) return EGL_NO_DISPLAY;
  const EGLDisplay surfaceless = getPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
  if (surfaceless != EGL_NO_DISPLAY && eglInitialize(surfaceless, &version.first, &version.second)) return surfaceless;
  return EGL_NO_DISPLAY;
}

}  // namespace

Status OffscreenContext::create() {
  // Read before ES is bound, because eglBindAPI changes what eglQueryAPI answers, and the current
  // context is asked for by the bound API.
  callers_ = {eglQueryAPI(), eglGetCurrentDisplay(), eglGetCurrentSurface(EGL_DRAW), eglGetCurrentSurface(EGL_READ),
              eglGetCurrentContext()};
  eglBindAPI(EGL_OPENGL_ES_API);
  display_ = openDisplay(version_);
  if (display_ == EGL_NO_DISPLAY) return failed("eglInitialize failed");

  constexpr EGLint kConfig[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT, EGL_NONE};
  constexpr EGLint kSurface[] = {EGL_WIDTH, 1, EGL_HEIGHT, 1, EGL_NONE};  // nobody draws there
  constexpr EGLint kContext[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
  EGLConfig config = nullptr;
  EGLint configs = 0;
  if (!eglChooseConfig(display_, kConfig, &config, 1, &configs)) return failed("eglChooseConfig failed");
  // Finding no config that fits is a success for eglChooseConfig, so the count needs its own
  // check. error() is then EGL_SUCCESS, and only the reason tells what happened.
  if (configs < 1) return failed("numConfigs < 1");
  surface_ = eglCreatePbufferSurface(display_, config, kSurface);
  if (surface_ == EGL_NO_SURFACE) return failed("eglCreatePbufferSurface failed");
  context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, kContext);
  if (context_ == EGL_NO_CONTEXT) return failed("eglCreateContext failed");
  if (!eglMakeCurrent(display_, surface_, surface_, context_)) return failed("eglMakeCurrent failed");
  return {};
}

Status OffscreenContext::failed(const char* reason) {
  failure_ = reason;
  // Must come before any other EGL call, which would replace the error.
  error_ = eglGetError();
  return Cause::kFailed;
}

OffscreenContext::~OffscreenContext() {
  // If somebody else's context has become current since, it is left alone.
  if (context_ != EGL_NO_CONTEXT && eglGetCurrentContext() == context_) {
    if (callers_.context != EGL_NO_CONTEXT)
      eglMakeCurrent(callers_.display, callers_.draw, callers_.read, callers_.context);
    else
      eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  }
  if (surface_ != EGL_NO_SURFACE) eglDestroySurface(display_, surface_);
  if (context_ != EGL_NO_CONTEXT) eglDestroyContext(display_, context_);
  // Last, because letting go with EGL_NO_CONTEXT acts on the API that is bound, which has to be ES
  // until then. It is still EGL_NONE when create never ran.
  if (callers_.api != EGL_NONE) eglBindAPI(callers_.api);
}

}  // namespace kelo
