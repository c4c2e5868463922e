/*
 * Gives the engine one log, whose level can change while it runs.
 */
#pragma once

#include "imagelib/base/log.h"

namespace kelo {

extern int32_t tavrinLogLevel;
inline constexpr EngineLog tavrinLog("TAVRINFILTER", tavrinLogLevel);

}  // namespace kelo
