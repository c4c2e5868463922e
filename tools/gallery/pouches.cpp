// The eyes of the first face at several levels of the pouch removal.
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"

namespace kelo {
namespace {

const GalleryRow kPouches("pouches", kResult, [](testing::Portrait& portrait, VImage& picture) {
  constexpr PointRange kBothEyes = {kLeftEye.first, kRightEye.end};
  showLevels(portrait, picture, kBothEyes, 1.3f,
             [](int level) { return FaceBeautyParam{.bEnableDepouch = 1, .iDepouchLevel = level}; });
});

}  // namespace
}  // namespace kelo
