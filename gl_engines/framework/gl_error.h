#pragma once

#include <GLES3/gl31.h>

#include <source_location>

#include "imagelib/base/log.h"

namespace kelo {

// What OpenGL has noted since the last look; the log gets it, with the name of the work, when it is an error.
GLenum checkGL(const EngineLog& log, const char* work, std::source_location at = std::source_location::current());

}  // namespace kelo
