// The main interface's codes, and what they mean inside.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"
#include "kelo/fenx.h"

namespace kelo {

constexpr int32_t fenxResultOf(Status status) {
  if (status.foreign != 0) return static_cast<int32_t>(status.foreign);
  switch (status.cause) {
    case Cause::kNone:
      return kFenxOk;
    case Cause::kMissing:
    case Cause::kInvalid:
    case Cause::kNoPixels:
      return kFenxBadArgument;
    case Cause::kUnsupported:
      return kFenxUnsupported;
    case Cause::kMismatch:
      return kFenxMismatch;
    case Cause::kNoMemory:
      return kFenxOutOfMemory;
    case Cause::kWrongState:
      return kFenxWrongState;
    case Cause::kFailed:
      break;
  }
  return kFenxFailed;
}

// A phone that lacks one of its libraries isn't short of memory, though both have one code.
inline constexpr Status kNoLibrary = Status::ofLibrary(kFenxOutOfMemory);
// Files fail in ways that have codes of their own here.
inline constexpr Status kFileTooLarge = Status::ofLibrary(kFenxFileTooLarge);
inline constexpr Status kFileNotOpened = Status::ofLibrary(kFenxFileNotOpened);

}  // namespace kelo
