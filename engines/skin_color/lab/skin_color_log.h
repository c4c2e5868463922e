/*
 * Provides one log object, shared by the code that includes it.
 */
#pragma once

#include "imagelib/base/log.h"

namespace kelo {

inline constexpr EngineLog skinColorLog("OZK_FaceBeauty");

}  // namespace kelo
