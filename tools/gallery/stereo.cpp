// The first face at several levels of light and shadow.
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"

namespace kelo {
namespace {

const GalleryRow kStereo("facial_stereo", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLevels(portrait, picture, kContour, 1.3f, [](int level) {
    return FaceBeautyParam{.bEnableFacialStereo = 1, .iFacialStereoLevel = level, .iFacialStereoShadowLevel = level};
  });
});

}  // namespace
}  // namespace kelo
