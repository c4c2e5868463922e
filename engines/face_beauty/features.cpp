#include <array>

#include "engines/face_beauty/process.h"

namespace kelo {

BeautyFeatures beautyFeatures() {
  static constexpr std::array<const BeautyFeature*, 0> kFeatures = {};
  return kFeatures;
}

}  // namespace kelo
