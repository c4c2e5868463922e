/*
 * Gives the engine's files one shared log under a single tag.
 */
#pragma once

#include "imagelib/base/log.h"
#include "imagelib/base/stopwatch.h"

namespace kelo {

inline constexpr EngineLog shapeLog("OZK_FaceShape");

}  // namespace kelo
