#pragma once

#include "imagelib/base/log.h"

namespace kelo {

inline constexpr EngineLog aiSkinLog("OZK_FaceBeauty");

}  // namespace kelo
