#pragma once

#include <cstdint>

#include "imagelib/base/status.h"

namespace kelo {

struct FBBlushParam {
  bool isEnabled = false;
  uint32_t mergeType = 0;  // VMergeMode; others blend nothing
};

// Reads the "Blush" section of a document. The record stays as it was without one, or after a failure.
Status readBlushParam(const char* text, FBBlushParam& param);

// The built-in parameters.
const FBBlushParam& blushParam();

}  // namespace kelo
