// Photos through the main interface, as a large lens would take them.
#include "fenx/base/image_descriptor.h"
#include "imagelib/base/face.h"
#include "kelo/color.h"
#include "testing/log_capture.h"
#include "tools/gallery/gallery.h"
#include "tools/picture.h"

namespace kelo {
namespace {

// Without a place of its own the sharp one is the first face.
void blur(VImage& picture, int intensity, OutlinePoint focus = {}) {
  const testing::LogCapture quiet;
  const OwnedImage frame = frameOf(picture);
  const KeloFenxCreateParam create = {.ability = kKFABokehMask};
  const KeloFenxInitParam init = {};
  void* handle = keloFenxCreate(&create);
  keloFenxInit(handle, &init);
  const KeloFenxBokehParams wishes = {.depthType = 5,
                                      .spotThreshDay = 250,
                                      .spotThreshNight = 250,
                                      .focusPtX = focus.x,
                                      .focusPtY = focus.y,
                                      .intensity = intensity,
                                      .spotZoomRatio = 1};
  KeloFenxProcParam param = {.srcImg = VImage2VImageF(*frame), .uiZoom = 1, .bokehParams = &wishes};
  param.dstImg = param.srcImg;
  keloFenxProcess(handle, &param);
  keloFenxDestroy(handle);
  VImage pixels = evenPart(picture);
  VImgFmtTransfer(frame.get(), &pixels);
}

const GalleryRow kSlight("background_blur_25", kBeforeAndAfter,
                         [](testing::Portrait&, VImage& picture) { blur(picture, 25); });
const GalleryRow kUsual("background_blur_50", kBeforeAndAfter,
                        [](testing::Portrait&, VImage& picture) { blur(picture, 50); });
const GalleryRow kStrong("background_blur_100", kBeforeAndAfter,
                         [](testing::Portrait&, VImage& picture) { blur(picture, 100); });
const GalleryRow kBehind("background_sharp", kBeforeAndAfter, [](testing::Portrait&, VImage& picture) {
  blur(picture, 50, {picture.i32Width / 20, picture.i32Height / 20});
});

}  // namespace
}  // namespace kelo
