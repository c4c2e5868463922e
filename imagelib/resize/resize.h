// The resizes for code inside the library; the target says how large the result is to be. Each rounds in its own way,
// since callers of the exported functions rely on the values.
#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "kelo/resize.h"

namespace kelo {

// Two images of one format, nearest or bilinear.
Status resizeImage(const VImage& source, const VImage& target, uint32_t mode);

// Bilinear, for planes of interleaved channels.
Status resizePixels(ConstPlane source, Plane target, int channels, Threads threads = {});

// Blocks and masks, by any VResizeMode.
Status resizeBlock(void* pool, ConstPlane source, Plane target, uint32_t mode);

// By any OzkResizeFixMode, rounded down.
Status resizeFixed(const VImage& source, const VImage& target, uint32_t mode);

// Bilinear and rounded; what resizeImage calls.
Status resizeNV21(const VImage& source, const VImage& target);

}  // namespace kelo
