// Results of the computer-vision base, and how it reports them: each line goes to the log and to standard output.
#pragma once

#include <cstdint>
#include <source_location>

#include "imagelib/base/log.h"

namespace kelo {

enum CvResult : int32_t {
  kCvOk = 0,
  kCvInvalid = 3,      // a missing record or plane, a bad size, pitch or row range
  kCvUnsupported = 4,  // formats or a mode that a function doesn't serve
  kCvOutOfMemory = 5,
};

void cvPrint(LogPriority priority, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Both return the result, so that a failure is logged where it leaves: `return cvFailure(kCvInvalid)`.
int32_t cvFailure(int32_t result, std::source_location at = std::source_location::current());
int32_t cvAllocationFailure(std::source_location at = std::source_location::current());

}  // namespace kelo
