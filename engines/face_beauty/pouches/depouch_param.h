#pragma once

#include <cstdint>

#include "imagelib/base/status.h"

namespace kelo {

struct DepouchParam {
  bool bEnable = false;
  int32_t iDiffthrehold = 0;  // skin that is darker than wanted by no more than this stays
};

// Reads the "Depouch" section of a document. The record stays as it was without one.
Status readDepouchParam(const char* text, DepouchParam& param);

// The built-in parameters.
const DepouchParam& depouchParam();

}  // namespace kelo
