// The lips of the first face at several levels of each effect.
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"

namespace kelo {
namespace {

void showLips(testing::Portrait& portrait, VImage& picture, FaceBeautyParam (*paramOf)(int level)) {
  showLevels(portrait, picture, kOuterLip, 1.3f, paramOf);
}

const GalleryRow kColor("lip_color", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLips(portrait, picture,
           [](int level) { return FaceBeautyParam{.bEnableLipBeauty = 1, .iLipColorLevel = level}; });
});
const GalleryRow kSmooth("lip_smooth", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLips(portrait, picture,
           [](int level) { return FaceBeautyParam{.bEnableLipBeauty = 1, .iLipSmoothLevel = level}; });
});
const GalleryRow kMoisten("lip_moisten", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLips(portrait, picture,
           [](int level) { return FaceBeautyParam{.bEnableLipBeauty = 1, .iLipMoistenLevel = level}; });
});
const GalleryRow kGloss("lip_gloss", kResult, [](testing::Portrait& portrait, VImage& picture) {
  // Gloss brings back the light that another effect has taken.
  showLips(portrait, picture, [](int level) {
    return FaceBeautyParam{.bEnableLipBeauty = 1, .iLipColorLevel = 100, .iLipGlossLevel = level};
  });
});

}  // namespace
}  // namespace kelo
