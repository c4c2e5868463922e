// The first face at several levels of blush.
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"

namespace kelo {
namespace {

const GalleryRow kBlush("blush", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLevels(portrait, picture, kContour, 1.3f,
             [](int level) { return FaceBeautyParam{.bEnableBlush = level > 0, .iBlushLevel = level}; });
});

}  // namespace
}  // namespace kelo
