#pragma once

#include <cmath>

namespace kelo {

// 0 to 1, half at the middle.
inline double logistic(double value, double middle, double steepness) {
  return 1 / (1 + std::exp(-steepness * (value - middle)));
}

// How strongly a part of a face is retouched that was found with this confidence.
inline float strengthAt(float confidence) {
  return confidence >= 1 ? 1.0f : static_cast<float>(logistic(confidence, 0.6, 16));
}

}  // namespace kelo
