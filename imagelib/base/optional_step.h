#pragma once

#include "imagelib/base/status.h"

namespace kelo {

// How a step ended that the picture can do without: only a lack of memory counts, since nothing else would work either.
inline Status unlessForMemory(const Status& status) { return status == Cause::kNoMemory ? status : Status(); }

}  // namespace kelo
