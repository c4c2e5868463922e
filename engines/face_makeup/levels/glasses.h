// Glasses, as far as they hide makeup or it would hide them.
#pragma once

#include "imagelib/base/face.h"

namespace kelo {

// Whether nothing shows through the lens before an eye.
bool isBehindDarkLens(const EyeRegions& glasses, int eye);
// Whether the upper rim runs across the upper lid of an eye, where it would be painted over.
bool crossesUpperLid(const EyeRegions& glasses, int eye, OutlinePoints landmarks, bool isFrontal);

}  // namespace kelo
