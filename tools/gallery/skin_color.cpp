// Skin moved towards its target colour, in the whole picture.
#include "kelo/skin_color.h"
#include "kelo/color.h"
#include "testing/new_image.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

const GalleryRow kHsv("skin_color_hsv", kBeforeAndAfter, [](testing::Portrait& portrait, VImage& picture) {
  VImage even = imagePart(picture, 0, 0, picture.i32Width & ~1, picture.i32Height & ~1);
  OwnedImage frame = testing::newImage(even.i32Width, even.i32Height, kPixelNV21);
  VImgFmtTransfer(&even, frame.get());
  const VOUTLINES outlines = portrait.outlines();
  SkinColorHandle* engine = nullptr;
  SkinColorParam param = {};
  OSCH_Create(&engine, 0);
  OSCH_GetDefaultParam(engine, &param);
  VImage skin = {};
  OSCH_GetSkinSegMask(engine, frame.get(), &outlines, &skin);
  OSCH_Preprocess(engine, frame.get(), &outlines, &skin);
  OSCH_RunSkinColor(engine, frame.get(), frame.get(), &param);
  OSCH_Release(engine);
  VImgFmtTransfer(frame.get(), &even);
});

}  // namespace
}  // namespace kelo
