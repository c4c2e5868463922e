// How something inside the library ended. Exported functions turn it into the codes of their family.
#pragma once

#include <cstdint>

namespace kelo {

enum class Cause : uint8_t {
  kNone,         // it worked
  kMissing,      // something that has to be given wasn't
  kInvalid,      // a value without a meaning here, or sizes that don't fit each other
  kNoPixels,     // an image without planes, or an outline with a number of points that nobody knows
  kUnsupported,  // a format or a mode that isn't served
  kMismatch,     // an image that doesn't fit its copy or its file
  kNoMemory,
  kWrongState,
  kFailed,  // anything else
};

struct [[nodiscard]] Status {
  Cause cause = Cause::kNone;
  int64_t foreign = 0;  // the own code of an outside library or of another family, handed on as it is

  constexpr Status() = default;
  constexpr Status(Cause why) : cause(why) {}

  // Of a library whose 0 means success.
  static constexpr Status ofLibrary(int64_t code) {
    Status status;
    if (code != 0) status.cause = Cause::kFailed, status.foreign = code;
    return status;
  }

  constexpr bool ok() const { return cause == Cause::kNone; }
  friend constexpr bool operator==(const Status&, const Status&) = default;
  friend constexpr bool operator==(const Status& status, Cause cause) { return status.cause == cause; }
};

}  // namespace kelo

// Leaves the function with the status of an expression, unless it worked.
#define KELO_RETURN_IF_ERROR(...)                                                    \
  do {                                                                               \
    if (const ::kelo::Status outcome = (__VA_ARGS__); !outcome.ok()) return outcome; \
  } while (false)
