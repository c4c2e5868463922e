// What surrounds the work of an engine's exported functions.
#pragma once

#include "gl_engines/framework/framebuffer.h"
#include "gl_engines/framework/parameters.h"
#include "gl_engines/framework/saved_state.h"
#include "imagelib/base/exception_guard.h"
#include "kelo/gl_texture.h"

namespace kelo {

// Logs when the work starts and ends.
template <class Work>
Status runCall(const EngineLog& log, const char* function, Work&& work) {
  log.progress("%s Start\n", function);
  const Status status = guarded(work);
  log.progress("%s End\n", function);
  return status;
}

// What an engine draws into. It stays for the next frame, since callers may read from an engine's own framebuffer.
struct FrameTargets {
  Framebuffer output, second;

  // Without a framebuffer there is no second one.
  Status open(const GLFramebufferArg& givenOutput, int32_t location, const GLFramebufferArg& givenSecond);
};

// A caller's picture, which may lie in a shared buffer or come from the camera.
TextureView inputOf(const GLTextureArg& given, int32_t location);

// Draws one frame: `draw` gets the input, the output and the second one, which is null where nobody wants it. The
// caller's OpenGL is as it was afterwards.
template <class Draw>
Status drawFrame(const FrameSettings& settings, const GLTextureArg& input, const GLFramebufferArg& output,
                 const GLFramebufferArg& second, FrameTargets& targets, Draw&& draw) {
  const SavedState state;
  const SavedDrawBuffers outputBuffers(output.fbo), secondBuffers(second.fbo);
  KELO_RETURN_IF_ERROR(targets.open(output, settings.outputLocation, second));
  return draw(inputOf(input, settings.inputLocation), targets.output, second.fbo ? &targets.second : nullptr);
}

}  // namespace kelo
