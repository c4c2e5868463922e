// An eye of the first face at several levels of each eye feature.
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"

namespace kelo {
namespace {

void showEye(testing::Portrait& portrait, VImage& picture, FaceBeautyParam (*paramOf)(int level)) {
  showLevels(portrait, picture, kLeftEye, 1.25f, paramOf);
}

const GalleryRow kShine("eye_shine", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showEye(portrait, picture, [](int level) { return FaceBeautyParam{.bEnableEyeShine = 1, .iEyeShineLevel = level}; });
});
const GalleryRow kClarity("eye_clarity", kResult, [](testing::Portrait& portrait, VImage& picture) {
  // Without any shine there is no sharpening.
  showEye(portrait, picture, [](int level) {
    return FaceBeautyParam{.bEnableEyeShine = level > 0, .iEyeShineLevel = 1, .iEyeShineClarity = level};
  });
});
const GalleryRow kIris("iris_shine", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showEye(portrait, picture,
          [](int level) { return FaceBeautyParam{.bEnableIrisShine = 1, .iIrisShineLevel = level}; });
});

}  // namespace
}  // namespace kelo
