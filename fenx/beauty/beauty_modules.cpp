#include <algorithm>

#include "engines/face_lrot/eye_regions.h"
#include "fenx/beauty/basic_beauty.h"
#include "fenx/beauty/beauty_module.h"

namespace kelo {

std::span<const BeautyModuleKind> beautyModules() {
  static constexpr BeautyModuleKind kModules[] = {{kKFABasicBeauty, BasicBeauty::make}};
  return kModules;
}

void Portrait::searchEyes() {
  const std::span<Face> all(vision.faces.begin(), static_cast<size_t>(vision.wanted));
  if (std::ranges::none_of(all, &Face::eyesSearched)) (void)findEyeRegions(picture.measured(), all);
}

}  // namespace kelo
