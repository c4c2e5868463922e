// An eye of the first face before and with three levels of each eye feature: 25, 50 and 100.
#include "face_model/standard_face.h"
#include "kelo/face_beauty.h"
#include "kelo/resize.h"
#include "tools/gallery/gallery.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

constexpr int kTiles = 2;  // on each axis
constexpr int kLevels[kTiles * kTiles] = {0, 25, 50, 100};

// The box around the left eye, in the shape of the picture.
VRECT eyeRect(const VOUTLINES& outlines, const VImage& picture) {
  constexpr int kInnerCorner = 6;  // counted from the eye's first point
  const int32_t* outer = outlines.pptOutlines + 2 * kLeftEye.first;
  const int32_t* inner = outer + 2 * kInnerCorner;
  const int width = (inner[0] - outer[0]) * 5 / 4, height = width * picture.i32Height / picture.i32Width;
  const int left = (outer[0] + inner[0] - width) / 2, top = (outer[1] + inner[1] - height) / 2;
  return {left, top, left + width, top + height};
}

void showLevels(testing::Portrait& portrait, VImage& picture, FaceBeautyParam (*paramOf)(int level)) {
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  const VRECT rect = eyeRect(outlines, picture);
  const int width = picture.i32Width / kTiles, height = picture.i32Height / kTiles;
  OwnedImage retouched = copyOf(picture);
  FaceBeautyEngine* engine = nullptr;
  OZKFB_CreateEngine(&engine, 0);
  OZKFB_PreProcess(engine, portrait.rgb.get(), &faces, &outlines, nullptr, nullptr);
  for (int i = 0; i < kTiles * kTiles; ++i) {
    const FaceBeautyParam param = paramOf(kLevels[i]);
    OZKFB_SetParam(engine, &param);
    OZKFB_Process(engine, portrait.rgb.get(), retouched.get());
    const VImage eye = VImgCrop(retouched.get(), &rect);
    VImage tile = imagePart(picture, i % kTiles * width, i / kTiles * height, width, height);
    VImgResize(nullptr, &eye, &tile, kResizeBilinear);
  }
  OZKFB_ReleaseEngine(engine);
}

const GalleryRow kShine("eye_shine", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLevels(portrait, picture,
             [](int level) { return FaceBeautyParam{.bEnableEyeShine = 1, .iEyeShineLevel = level}; });
});
const GalleryRow kClarity("eye_clarity", kResult, [](testing::Portrait& portrait, VImage& picture) {
  // Without any shine there is no sharpening.
  showLevels(portrait, picture, [](int level) {
    return FaceBeautyParam{.bEnableEyeShine = level > 0, .iEyeShineLevel = 1, .iEyeShineClarity = level};
  });
});
const GalleryRow kIris("iris_shine", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLevels(portrait, picture,
             [](int level) { return FaceBeautyParam{.bEnableIrisShine = 1, .iIrisShineLevel = level}; });
});

}  // namespace
}  // namespace kelo
