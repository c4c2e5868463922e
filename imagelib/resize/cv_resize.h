// The computer-vision base's resizes over ranges of target rows, for callers that split an image into strips.
#pragma once

#include "imagelib/base/status.h"
#include "kelo/resize.h"

namespace kelo {

Status ozkResizeBilinearRange(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager);
Status ozkResizeNearestRange(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager);

}  // namespace kelo
