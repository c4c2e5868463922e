// Result codes of the image library and the engines that share its conventions.
#pragma once

#include <cstdint>

namespace kelo {

enum Result : int64_t {
  kOk = 0,
  kNullArgument = -1,  // also a size below 1
  kOutOfMemory = -2,
  kFormatMismatch = -4,  // formats differ, or one that the function doesn't serve
  kDisabled = -5,        // a feature that is off, or a wrong count of points
  kInvalidValue = 2,     // sizes differ, or a value or mode without a meaning
};

}  // namespace kelo
