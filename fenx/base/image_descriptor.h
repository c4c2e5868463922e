// The image records of the main interface. Inside, images are a VImage; VImageF is the record of callers and of some of
// the phone's libraries.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "kelo/fenx.h"
#include "phone/image_ex.h"

namespace kelo {

// All share the planes of their source.
VImage VImageF2VImage(const VImageF& image);
VImageEx VImageF2VImageEx(const VImageF& image);
VImageF VImage2VImageF(const VImage& image);

// The bytes of a row of each plane, without a gap. False, and nothing written, for an unknown format.
bool getPlaneSizes(int32_t width, uint32_t format, int32_t strides[4]);

// Copies gray images of any depth and frames (4:2:0) into one of the same format and size. kMismatch when they differ
// or lack a plane, kUnsupported for other formats.
Status copyImage(const VImage& source, const VImage& destination, Threads threads = {});
Status copyImage(const VImageF& source, const VImageF& destination, Threads threads = {});

}  // namespace kelo
