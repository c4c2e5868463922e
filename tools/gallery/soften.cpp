// The skin soften at three levels: whole pictures first, then a cheek enlarged.
#include "kelo/face_beauty.h"
#include "tools/gallery/gallery.h"
#include "tools/gallery/retouch.h"

namespace kelo {
namespace {

void soften(testing::Portrait& portrait, VImage& picture, int level) {
  retouch(portrait, {.bEnableSkinSoften = 1, .iSkinSoftLevel = level}, picture);
}

const GalleryRow kHalf("skin_soften_50", kResult,
                       [](testing::Portrait& portrait, VImage& picture) { soften(portrait, picture, 50); });
const GalleryRow kFull("skin_soften_100", kResult,
                       [](testing::Portrait& portrait, VImage& picture) { soften(portrait, picture, 100); });

}  // namespace
}  // namespace kelo
