#include <array>

#include "engines/face_beauty/eyes/eye_feature.h"
#include "engines/face_beauty/process.h"

namespace kelo {

BeautyFeatures beautyFeatures() {
  static constexpr std::array kFeatures = {&kEyeFeature};
  return kFeatures;
}

}  // namespace kelo
