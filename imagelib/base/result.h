// Result codes of the image library and the engines that share its conventions.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"

namespace kelo {

enum Result : int64_t {
  kOk = 0,
  kNullArgument = -1,  // also a size below 1
  kOutOfMemory = -2,
  kFormatMismatch = -4,  // formats differ, or one that the function doesn't serve
  kDisabled = -5,        // a feature that is off, an image without pixels, or a wrong count of points
  kInvalidValue = 2,     // sizes differ, or a value or mode without a meaning
};

// What an exported function of this family returns.
constexpr int64_t resultOf(Status status) {
  if (status.foreign != 0) return status.foreign;
  switch (status.cause) {
    case Cause::kNone:
      return kOk;
    case Cause::kMissing:
      return kNullArgument;
    case Cause::kNoMemory:
      return kOutOfMemory;
    case Cause::kUnsupported:
      return kFormatMismatch;
    case Cause::kNoPixels:
      return kDisabled;
    default:
      return kInvalidValue;
  }
}

}  // namespace kelo
