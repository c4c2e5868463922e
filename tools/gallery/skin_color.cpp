// Skin moved towards its target colour in HSV, in the whole picture.
#include "kelo/skin_color.h"
#include "kelo/color.h"
#include "kelo/outline.h"
#include "testing/new_image.h"
#include "testing/portrait_canvas.h"
#include "tools/gallery/gallery.h"
#include "tools/picture.h"

namespace kelo {
namespace {

const GalleryRow kHsv("skin_color_hsv", kBeforeAndAfter, [](testing::Portrait& portrait, VImage& picture) {
  constexpr int kMaskSize = 512;
  VImage even = evenPart(picture);
  OwnedImage frame = testing::newImage(even.i32Width, even.i32Height, kPixelNV21);
  VImgFmtTransfer(&even, frame.get());
  const VOUTLINES outlines = portrait.outlines();
  OwnedBlock skin = testing::filledBlock(kMaskSize, kMaskSize, 0);
  VSegRot_BasedOutlineAndAngle(nullptr, frame.get(), skin.get(), &outlines, 0);
  VGuideMatting(nullptr, frame.get(), &outlines, skin.get(), skin.get());
  VCombineSkinMsk(nullptr, skin.get(), frame.get(), &outlines, skin.get());
  const VImage mask = VBlk2Img(skin.get());

  SkinColorHandle* engine = nullptr;
  SkinColorParam param = {};
  OSCH_Create(&engine, 0);
  OSCH_GetDefaultParam(engine, &param);
  OSCH_Preprocess(engine, frame.get(), &outlines, &mask);
  OSCH_RunSkinColor(engine, frame.get(), frame.get(), &param);
  OSCH_Release(engine);
  VImgFmtTransfer(frame.get(), &even);
});

}  // namespace
}  // namespace kelo
