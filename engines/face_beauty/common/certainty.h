#pragma once

#include "imagelib/base/level_curve.h"

namespace kelo {

// How strongly a part of a face is retouched that was found with this confidence.
inline float strengthAt(float confidence) {
  return confidence >= 1 ? 1.0f : static_cast<float>(logistic(confidence, 0.6, 16));
}

}  // namespace kelo
