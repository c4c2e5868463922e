#pragma once

#include "imagelib/base/log.h"

namespace kelo {

inline constexpr EngineLog makeupLog("RareVuvaro");

}  // namespace kelo
