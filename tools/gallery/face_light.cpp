// Soft light and shadow on faces, as the main interface lays them over the heads.
#include <algorithm>

#include "tools/gallery/gallery.h"
#include "tools/gallery/main_interface.h"
#include "tools/gallery/retouch.h"

namespace kelo {
namespace {

template <int32_t kLight, int32_t kShadow>
void relight(testing::Portrait&, VImage& picture) {
  KeloFenxBeautyParams beauty = {.shapeNum = kFenxBeautyFaces};
  std::ranges::fill(beauty.shape, KeloFenxShape{.facialStereoLight = kLight, .facialStereoShadow = kShadow});
  processPicture(picture, kKFAShape, {.beautyParams = &beauty});
}

const GalleryRow kRows[] = {
    {"face_light_50", kBeforeAndAfter, relight<50, 0>},
    {"face_light_100", kBeforeAndAfter, relight<100, 0>},
    {"face_shadow_50", kBeforeAndAfter, relight<0, 50>},
    {"face_shadow_100", kBeforeAndAfter, relight<0, 100>},
    {"face_light_and_shadow_50", kBeforeAndAfter, relight<50, 50>},
    {"face_light_and_shadow_100", kBeforeAndAfter, relight<100, 100>},
};

// With the facial stereo of the face-beauty engine besides.
const GalleryRow kBothKinds("face_light_and_stereo", kBeforeAndAfter, [](testing::Portrait& portrait, VImage& picture) {
  retouch(portrait, {.bEnableFacialStereo = 1, .iFacialStereoLevel = 100, .iFacialStereoShadowLevel = 100}, picture);
  relight<100, 100>(portrait, picture);
});

}  // namespace
}  // namespace kelo
