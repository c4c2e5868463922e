#pragma once

#include "imagelib/base/log.h"

namespace kelo {

inline constexpr EngineLog shapeLog("OZK_FaceShape");

}  // namespace kelo
