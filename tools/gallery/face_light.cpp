// Soft light and shadow on faces, as the main interface lays them over the heads.
#include <algorithm>

#include "tools/gallery/gallery.h"
#include "tools/gallery/main_interface.h"
#include "tools/gallery/retouch.h"

namespace kelo {
namespace {

void relight(VImage& picture, int32_t light, int32_t shadow) {
  KeloFenxBeautyParams beauty = {.shapeNum = kFenxBeautyFaces};
  std::ranges::fill(beauty.shape, KeloFenxShape{.facialStereoLight = light, .facialStereoShadow = shadow});
  processPicture(picture, kKFAShape, {.beautyParams = &beauty});
}

const GalleryRow kLight("face_light", kBeforeAndAfter,
                        [](testing::Portrait&, VImage& picture) { relight(picture, 100, 0); });
const GalleryRow kShadow("face_shadow", kBeforeAndAfter,
                         [](testing::Portrait&, VImage& picture) { relight(picture, 0, 100); });
const GalleryRow kBoth("face_light_and_shadow", kBeforeAndAfter,
                       [](testing::Portrait&, VImage& picture) { relight(picture, 100, 100); });
const GalleryRow kHalf("face_light_and_shadow_half", kBeforeAndAfter,
                       [](testing::Portrait&, VImage& picture) { relight(picture, 50, 50); });
// With the facial stereo of the face-beauty engine besides.
const GalleryRow kBothKinds("face_light_and_stereo", kBeforeAndAfter, [](testing::Portrait& portrait, VImage& picture) {
  retouch(portrait, {.bEnableFacialStereo = 1, .iFacialStereoLevel = 100, .iFacialStereoShadowLevel = 100}, picture);
  relight(picture, 100, 100);
});

}  // namespace
}  // namespace kelo
