// The computer-vision base's resizes over ranges of target rows, for callers that split an image into strips.
#pragma once

#include "imagelib/base/status.h"
#include "kelo/resize.h"

namespace kelo {

Status cvResizeBilinear(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager);
Status cvResizeNearest(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager);

}  // namespace kelo
