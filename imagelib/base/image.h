// Makes and copies images and blocks. Their owners are in owned.h.
#pragma once

#include "imagelib/base/status.h"
#include "kelo/image.h"

namespace kelo {

Status createImage(void* pool, VImage* image, int64_t width, int64_t height, int64_t format);
Status createBlock(void* pool, VBLK* block, int64_t width, int64_t height);
Status createFloatBlock(void* pool, VVAR* block, int64_t width, int64_t height);

// Between images of one format and size; kUnsupported for formats without 8-bit planes.
Status copyPixels(const VImage& source, const VImage& target);

}  // namespace kelo
