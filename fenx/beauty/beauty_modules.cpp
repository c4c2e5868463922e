#include "fenx/beauty/basic_beauty.h"
#include "fenx/beauty/beauty_module.h"

namespace kelo {

std::span<const BeautyModuleKind> beautyModules() {
  static constexpr BeautyModuleKind kModules[] = {{kKFABasicBeauty, BasicBeauty::make}};
  return kModules;
}

}  // namespace kelo
