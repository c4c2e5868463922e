#pragma once

#include "engines/face_beauty/common/beauty_log.h"
#include "imagelib/base/status.h"

namespace kelo {

// What a document of the library itself says. One that can't be read leaves the defaults, and a line in the log.
template <class Param>
Param builtInParam(Status (*parse)(const char* text, Param& param), const char* document) {
  Param param;
  if (const Status status = parse(document, param); !status.ok()) beautyLog.failure(__func__, status);
  return param;
}

}  // namespace kelo
