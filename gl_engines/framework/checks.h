// What goes wrong in more than one engine, and is logged alike.
#pragma once

#include <source_location>

#include "gl_engines/framework/texture.h"
#include "imagelib/base/log.h"
#include "imagelib/base/status.h"

namespace kelo {

// What OpenGL has noted since the last look. Of several errors, a lack of memory counts before all others.
GLenum takeErrors();
inline Cause causeOf(GLenum error) { return error == GL_OUT_OF_MEMORY ? Cause::kNoMemory : Cause::kFailed; }

// The same, and the log gets it, with the name of the work, when it is an error.
GLenum checkGL(const EngineLog& log, const char* work, std::source_location at = std::source_location::current());

// Whether the driver has it, like "GL_OES_EGL_image_external".
bool hasExtension(const char* name);

// Whether the thread has a GL context, without which an engine can't start.
bool checkContext(const EngineLog& log, const char* engine);

// Whether an engine's input and output have a size. It goes by the name of its class.
bool checkSizes(const EngineLog& log, const char* engine, const TextureView& input, const TextureView& output);

}  // namespace kelo
