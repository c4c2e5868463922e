// The background of a portrait, or its people, out of focus.
#include "tools/gallery/blurred_photo.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

using testing::Portrait;

// The first three rows differ in level alone, 25, 50 and 100, and keep the person sharp.
const GalleryRow kSlight("background_blur_25", kBeforeAndAfter,
                         [](Portrait&, VImage& picture) { blurPhoto(picture, 25, kOnPerson); });
const GalleryRow kUsual("background_blur_50", kBeforeAndAfter,
                        [](Portrait&, VImage& picture) { blurPhoto(picture, 50, kOnPerson); });
const GalleryRow kStrong("background_blur_100", kBeforeAndAfter,
                         [](Portrait&, VImage& picture) { blurPhoto(picture, 100, kOnPerson); });
// The focus moves to the background here, so the people blur, at the level of the usual row.
const GalleryRow kBehind("background_sharp", kBeforeAndAfter,
                         [](Portrait&, VImage& picture) { blurPhoto(picture, 50, kOnBackground); });
// The same level and focus as the row before, but reached in two passes, the second of which is
// given the depth data of the first.
const GalleryRow kRefocused("background_refocused", kBeforeAndAfter,
                            [](Portrait&, VImage& picture) { refocusPhoto(picture, 50, kOnBackground); });

}  // namespace
}  // namespace kelo
