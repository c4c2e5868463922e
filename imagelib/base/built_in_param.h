#pragma once

#include <new>

#include "imagelib/base/status.h"

namespace kelo {

// What a document of the library itself says. All of them can be read, so only memory can be missing; then this throws,
// and a static variable that was to keep the value for good gets it from the next photo.
template <class Param>
Param builtInParam(Status (*parse)(const char* text, Param& param), const char* document) {
  Param param;
  if (!parse(document, param).ok()) throw std::bad_alloc();
  return param;
}

}  // namespace kelo
