// The built-in document of the Lab engine.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"

namespace kelo {

struct SkinColorLabConfig {
  int32_t lightMaps = 0;  // none or one
};

const SkinColorLabConfig& skinColorLabConfig();

// Without a "SkinColorLab" section the record keeps its values, and so it does after a failure.
Status parseSkinColorLab(const char* text, SkinColorLabConfig& config);

}  // namespace kelo
