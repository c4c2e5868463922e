/*
 * Gives the engine's files one log object to share, under one name.
 */
#pragma once

#include "imagelib/base/log.h"

namespace kelo {

inline constexpr EngineLog beautyLog("OZK_FaceBeauty");

}  // namespace kelo
