#include <array>

#include "engines/face_beauty/engine.h"
#include "engines/face_beauty/eyes/eye_feature.h"

namespace kelo {

BeautyFeatures beautyFeatures() {
  static constexpr std::array kFeatures = {&kEyeFeature};
  return kFeatures;
}

}  // namespace kelo
