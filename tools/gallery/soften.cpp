// The skin soften: whole pictures at two levels, then the cheeks, the corner of an eye and the beard at several.
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"
#include "tools/gallery/retouch.h"

namespace kelo {
namespace {

// Level 0 switches the soften off altogether. As a plain function from level to settings it also
// serves showLevels.
FaceBeautyParam softened(int level) { return {.bEnableSkinSoften = level > 0, .iSkinSoftLevel = level}; }

// Calls retouch directly, because the whole picture is wanted and not a section at several levels.
const GalleryRow kHalf("skin_soften_50", kResult,
                       [](testing::Portrait& portrait, VImage& picture) { retouch(portrait, softened(50), picture); });
const GalleryRow kFull("skin_soften_100", kResult,
                       [](testing::Portrait& portrait, VImage& picture) { retouch(portrait, softened(100), picture); });

// The cheeks have no range of their own here; a zoom of 3 around the nose takes them in.
const GalleryRow kCheeks("skin_soften_cheeks", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLevels(portrait, picture, kNose, 3, softened);
});
const GalleryRow kEyeCorner("skin_soften_eye_corner", kResult, [](testing::Portrait& portrait, VImage& picture) {
  // The end is exclusive, so these are two neighbouring points. They lie close together, hence the
  // large zoom.
  constexpr PointRange kOuterCorner = {kOuterEyeCorners[0], kOuterEyeCorners[0] + 2};
  showLevels(portrait, picture, kOuterCorner, 12, softened);
});
const GalleryRow kBeard("skin_soften_beard", kResult, [](testing::Portrait& portrait, VImage& picture) {
  // Five points, from two before the chin to two after it.
  constexpr PointRange kAroundChin = {kChin - 2, kChin + 3};
  showLevels(portrait, picture, kAroundChin, 1.2f, softened);
});

}  // namespace
}  // namespace kelo
