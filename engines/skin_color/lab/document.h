// The built-in document of the Lab engine.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"

namespace kelo {

struct SkinColorLabConfig {
  int32_t TemplNumber = 0;  // light maps: none or one
};

const SkinColorLabConfig& skinColorLabConfig();

// Without a "SkinColorLab" section the record keeps its values, and so it does after a failure.
Status OSCHLAB_ParseSkinColorLabJson(const char* text, SkinColorLabConfig& config);

}  // namespace kelo
