// The first face at several levels of despot: everything goes, or what belongs to the face stays.
#include <utility>

#include "testing/skin_marks.h"
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

// The marks go onto the portrait itself, because showLevels takes what it retouches from
// portrait.rgb. The copy made beforehand is swapped back at the end, so the rows that run later on
// the same portrait don't inherit them.
void showDespot(testing::Portrait& portrait, VImage& picture, const AdvancedDespotParam& advanced) {
  OwnedImage clean = copyOf(*portrait.rgb);
  // Without spots, nothing is painted and the levels work on what the picture already has.
  if (!portrait.spots.empty()) {  // a drawn one
    const testing::MarkPainter painter(portrait);
    painter.paint(testing::freckles());
    painter.paint(testing::stubble());
    painter.paint(testing::blemishes());
  }
  showLevels(
      portrait, picture, {0, kFacePoints}, 1.3f,
      [](int level) { return FaceBeautyParam{.bEnableDespot = level > 0, .iDespotLevel = level}; }, advanced);
  std::swap(portrait.rgb, clean);
}

const GalleryRow kDespot("despot", kResult,
                         [](testing::Portrait& portrait, VImage& picture) { showDespot(portrait, picture, {}); });
// Same marks and same levels as the row above. Only the advanced options differ, so the two files
// can be compared tile by tile.
const GalleryRow kKeeping("despot_keeping", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showDespot(portrait, picture,
             {.bEnAdvancedOption = 1,
              .bDespotProtectMustache = 1,
              .bDespotDeBlackhead = 1,
              .bDespotDeBlacknevus = 0,
              .bDespotProtectfreckle = 1});
});

}  // namespace
}  // namespace kelo
