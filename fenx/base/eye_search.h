// Folds and glasses around the eyes, which the retouch library and several beauty modules want to know about.
#pragma once

#include <span>

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// Looks at the first five faces, unless somebody has looked at all of them before. What goes wrong is logged.
Status searchEyes(const VImage& image, std::span<Face> faces, Threads threads);

}  // namespace kelo
