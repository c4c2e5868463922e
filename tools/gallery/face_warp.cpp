// Faces in another shape, as the main interface bends them on the graphics processor.
#include <algorithm>

#include "tools/gallery/gallery.h"
#include "tools/gallery/main_interface.h"

namespace kelo {
namespace {

// The parameters are taken by value, and the address of this copy is passed on; it lives until
// processPicture has returned.
void reshape(VImage& picture, KeloFenxBeautyParams beauty) {
  processPicture(picture, kKFAShape, {.beautyParams = &beauty});
}

const GalleryRow kSlimmer("face_warp_slimmer", kBeforeAndAfter, [](testing::Portrait&, VImage& picture) {
  KeloFenxBeautyParams beauty = {.shapeNum = kFenxBeautyFaces};
  // Every entry is filled and shapeNum counts them all, so the shape isn't limited to the first
  // one.
  std::ranges::fill(beauty.shape, KeloFenxShape{.faceThin = 60, .eyeBig = 50, .noseThin = 50, .chinLong = 30});
  reshape(picture, beauty);
});

// These amounts are set beside the shape array, not in its entries, and shapeNum is 1.
const GalleryRow kHigher("face_warp_profile_more", kBeforeAndAfter, [](testing::Portrait&, VImage& picture) {
  reshape(picture, {.noseHigh = 100, .mouthBulge = 100, .chin = 100, .shapeNum = 1});
});
const GalleryRow kLower("face_warp_profile_less", kBeforeAndAfter, [](testing::Portrait&, VImage& picture) {
  reshape(picture, {.mouthBulge = -100, .chin = -100, .shapeNum = 1});
});

}  // namespace
}  // namespace kelo
