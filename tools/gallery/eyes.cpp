// The eyes of the first face before, and with each level of each eye feature.
#include <initializer_list>

#include "face_model/standard_face.h"
#include "kelo/face_beauty.h"
#include "kelo/resize.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

// The box around both eyes, as wide against its height as a strip of the picture.
VRECT eyeRect(const VOUTLINES& outlines, const VImage& strip) {
  constexpr int kOuterCorner = 6;  // of the right eye, counted from its first point
  const int32_t* left = outlines.pptOutlines + 2 * kLeftEye.first;
  const int32_t* right = outlines.pptOutlines + 2 * (kRightEye.first + kOuterCorner);
  const int margin = (right[0] - left[0]) / 6, width = right[0] - left[0] + 2 * margin;
  const int height = width * strip.i32Height / strip.i32Width, top = (left[1] + right[1] - height) / 2;
  return {left[0] - margin, top, left[0] - margin + width, top + height};
}

void showLevels(testing::Portrait& portrait, VImage& picture, FaceBeautyParam (*paramOf)(int level)) {
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  FaceBeautyEngine* engine = nullptr;
  OZKFB_CreateEngine(&engine, 0);
  int top = 0;
  for (const int level : {0, 25, 50, 100}) {
    const FaceBeautyParam param = paramOf(level);
    OwnedImage retouched;
    retouched.create(nullptr, picture.i32Width, picture.i32Height, kPixelRGB);
    OZKFB_SetParam(engine, &param);
    OZKFB_PreProcess(engine, portrait.rgb.get(), &faces, &outlines, nullptr, nullptr);
    OZKFB_Process(engine, portrait.rgb.get(), retouched.get());

    const int height = picture.i32Height / 4;
    VImage strip = imagePart(picture, 0, top, picture.i32Width, height);
    const VRECT rect = eyeRect(outlines, strip);
    const VImage eyes = VImgCrop(retouched.get(), &rect);
    VImgResize(nullptr, &eyes, &strip, kResizeBilinear);
    top += height;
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
