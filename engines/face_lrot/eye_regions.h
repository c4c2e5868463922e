// Folds under the eyes and glasses, as the local rotation finds them.
#pragma once

#include <span>

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"

namespace kelo {

// Fills `folds` and `glasses` of the first five faces, all of which need 95 or 103 landmarks. kUnsupported where the
// engine can't be loaded.
Status findEyeRegions(const VImage& image, std::span<Face> faces);

}  // namespace kelo
