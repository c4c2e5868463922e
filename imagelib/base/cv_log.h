// Results of the computer-vision base, and how it reports them: each line goes to the log and to standard output.
#pragma once

#include <cstdint>
#include <source_location>

#include "imagelib/base/log.h"
#include "imagelib/base/status.h"

namespace kelo {

enum CvResult : int32_t {
  kCvOk = 0,
  kCvInvalid = 3,      // a missing record or plane, a bad size, pitch or row range
  kCvUnsupported = 4,  // formats or a mode that a function doesn't serve
  kCvOutOfMemory = 5,
};

// What an exported function of this family returns.
constexpr int32_t cvResultOf(Status status) {
  if (status.foreign != 0) return static_cast<int32_t>(status.foreign);
  switch (status.cause) {
    case Cause::kNone:
      return kCvOk;
    case Cause::kUnsupported:
      return kCvUnsupported;
    case Cause::kNoMemory:
      return kCvOutOfMemory;
    default:
      return kCvInvalid;
  }
}

// What such a function has answered. Its code stays in the status, since functions of other families hand it on.
constexpr Status cvStatusOf(int32_t result) {
  Status status = Status::ofLibrary(result);
  if (result == kCvInvalid) status.cause = Cause::kInvalid;
  if (result == kCvUnsupported) status.cause = Cause::kUnsupported;
  if (result == kCvOutOfMemory) status.cause = Cause::kNoMemory;
  return status;
}

void cvPrint(LogPriority priority, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Both return the status, so that a failure is logged where it leaves: `return cvFailure(Cause::kInvalid)`.
Status cvFailure(Status status, std::source_location at = std::source_location::current());
Status cvAllocationFailure(std::source_location at = std::source_location::current());

}  // namespace kelo
