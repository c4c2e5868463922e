#pragma once

#include <chrono>

#include "imagelib/base/log.h"

namespace kelo {

inline constexpr EngineLog shapeLog("OZK_FaceShape");

// For the line that ends a step.
class StepTimer {
 public:
  double milliseconds() const {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start_).count();
  }

 private:
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

}  // namespace kelo
