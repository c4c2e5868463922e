// Skin moved towards its target colour in HSV, in the whole picture.
#include "kelo/skin_color.h"

#include <memory>

#include "kelo/color.h"
#include "kelo/outline.h"
#include "testing/new_image.h"
#include "testing/portrait_canvas.h"
#include "tools/check.h"
#include "tools/gallery/gallery.h"
#include "tools/picture.h"

namespace kelo {
namespace {

const GalleryRow kHsv("skin_color_hsv", kBeforeAndAfter, [](testing::Portrait& portrait, VImage& picture) {
  constexpr int kMaskSize = 512;
  // NV21 keeps one pair of colour values for 2 x 2 pixels, so both sides have to be even. This
  // part shares its pixels with the picture.
  VImage even = evenPart(picture);
  OwnedImage frame = testing::newImage(even.i32Width, even.i32Height, kPixelNV21);
  VImgFmtTransfer(&even, frame.get());
  const VOUTLINES outlines = portrait.outlines();
  OwnedBlock skin = testing::filledBlock(kMaskSize, kMaskSize, 0);
  // The three calls refine one mask: segmentation fills it, matting reads and rewrites it, and the
  // last step combines it with the outlines. Their order matters, since each takes the result
  // before it.
  VSegRot_BasedOutlineAndAngle(nullptr, frame.get(), skin.get(), &outlines, 0);
  VGuideMatting(nullptr, frame.get(), &outlines, skin.get(), skin.get());
  VCombineSkinMsk(nullptr, skin.get(), frame.get(), &outlines, skin.get());
  const VImage mask = VBlk2Img(skin.get());

  SkinColorHandle* created = nullptr;
  SkinColorParam param = {};
  check(OSCH_Create(&created, 0), "the engine's creation");
  const std::unique_ptr<SkinColorHandle, decltype(&OSCH_Release)> engine(created, OSCH_Release);
  OSCH_GetDefaultParam(created, &param);
  // Has to come before the run, which takes neither outlines nor mask.
  check(OSCH_Preprocess(created, frame.get(), &outlines, &mask), "the look at the skin");
  // The frame is both source and target.
  check(OSCH_RunSkinColor(created, frame.get(), frame.get(), &param), "the new colour");
  // Brings the result back into the picture, which the engine hasn't touched so far.
  VImgFmtTransfer(frame.get(), &even);
});

}  // namespace
}  // namespace kelo
