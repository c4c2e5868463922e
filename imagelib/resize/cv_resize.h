// The computer-vision base's resizes over ranges of target rows, for callers that split an image into strips.
#pragma once

#include <cstdint>

#include "kelo/resize.h"

namespace kelo {

int32_t ozkResizeBilinearRange(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager);
int32_t ozkResizeNearestRange(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager);

}  // namespace kelo
