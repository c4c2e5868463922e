// The log lines of the eye search, which has a level of its own.
#pragma once

#include <cstdint>

#include "imagelib/base/log.h"

namespace kelo {

// From 0 for none over errors, warnings and the course of things to 4 for all.
void setLrotLogLevel(int32_t level);

void lrotLog(LogPriority priority, const char* format, ...) __attribute__((format(printf, 2, 3)));

}  // namespace kelo
