// demo OUT.png PHOTO: takes the photo through the main interface and writes the first face before and after, then the
// whole photo with what the vision stage found in it: faces, outlines, and the masks of skin, hair, lips and
// background.
#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/vision/vision_stage.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/color.h"
#include "kelo/resize.h"
#include "standins/properties/set_property.h"
#include "testing/log_capture.h"
#include "testing/new_image.h"
#include "testing/temp_folder.h"
#include "tools/overlay.h"
#include "tools/picture.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

// Retouches the frame in place. The vision results stay in the folder.
void process(const VImage& frame, const std::string& folder) {
  const testing::LogCapture quiet;
  setSystemProperty(kDumpKey, std::to_string(kDumpSteps).c_str());
  const KeloFenxCreateParam create = {.dumpPath = folder.c_str(),
                                      .dumpPrefix = "demo",
                                      .logLevel = 1,
                                      .ability = kKFABasicBeauty | kKFAMakeup | kKFABokehMask};
  const KeloFenxInitParam init = {};
  KeloFenxBeautyParams beauty = {.skinColor = 50, .basicBeautyNum = 1};
  beauty.basicBeauty[0] = {.eyeShine = 100, .eyeClarity = 100, .irisShine = 100};
  KeloFenxProcParam param = {.srcImg = VImage2VImageF(frame), .uiZoom = 1, .beautyParams = &beauty};
  param.dstImg = param.srcImg;
  param.faces.faceNum = -1;

  void* handle = keloFenxCreate(&create);
  int32_t result = keloFenxInit(handle, &init);
  if (result == kFenxOk) result = keloFenxProcess(handle, &param);
  keloFenxDestroy(handle);
  if (result != kFenxOk) throw std::runtime_error("the library failed with " + std::to_string(result));
}

// The first face with as much around it as gives it the picture's shape and size; all of a picture without faces.
OwnedImage closeUp(const VImage& picture, const Vision& vision) {
  const VRECT face = vision.faces.empty() ? VRECT{0, 0, picture.i32Width, 0} : vision.faces[0].box;
  const int width = std::clamp(face.right - face.left, 2, picture.i32Width);
  const int height = std::max(width * picture.i32Height / picture.i32Width, 2);
  const int left = std::clamp(face.left, 0, picture.i32Width - width);
  const int top = std::clamp((face.top + face.bottom - height) / 2, 0, picture.i32Height - height);
  const VImage part = imagePart(picture, left, top, width, height);
  OwnedImage enlarged = createRgb(picture.i32Width, picture.i32Height);
  VImgResize(nullptr, &part, enlarged.get(), kResizeBilinear);
  return enlarged;
}

void drawFindings(const VImage& picture, const Vision& vision) {
  tint(picture, vision.mask(kSegBody).samples, {0, 60, 255});
  tint(picture, vision.mask(kSegSkin).samples, {0, 255, 90});
  tint(picture, vision.mask(kSegHair).samples, {255, 200, 0});
  for (const Face& face : vision.faces)
    if (face.lips) tint(VImgCrop(&picture, &face.lips.area), face.lips.samples, {255, 0, 60});
  drawOutlines(picture, *OutlineRecord({vision.faces.begin(), vision.faces.end()}));
}

void run(const char* out, const char* photo) {
  const OwnedImage picture = readPicture(photo);
  const VImage pixels = evenPart(*picture);
  OwnedImage frame = testing::newImage(pixels.i32Width, pixels.i32Height, kPixelNV21);
  OwnedImage before = createRgb(pixels.i32Width, pixels.i32Height);
  OwnedImage after = createRgb(pixels.i32Width, pixels.i32Height);
  VImgFmtTransfer(&pixels, frame.get());
  VImgFmtTransfer(frame.get(), before.get());  // so that a frame's coarser colours aren't taken for retouching
  const testing::TempFolder folder;
  process(*frame, folder.path());
  VImgFmtTransfer(frame.get(), after.get());

  FenxContext context(nullptr);
  VisionStage stage(context);
  const std::string results = folder.file("demo_fenx_zapt_res.json");
  if (!context.acquireFaceBuffers().ok() || !stage.loadZaptResult(results))
    throw std::runtime_error(results + ": no vision results");
  const OwnedImage faceBefore = closeUp(*before, *context.vision), faceAfter = closeUp(*after, *context.vision);
  drawFindings(*after, *context.vision);
  writePng(out, *sideBySide({faceBefore.get(), faceAfter.get(), after.get()}));
}

}  // namespace
}  // namespace kelo

int main(int argc, char** argv) {
  if (argc != 3) {
    std::fprintf(stderr, "usage: demo OUT.png PHOTO\n");
    return 2;
  }
  try {
    kelo::run(argv[1], argv[2]);
    std::printf("%s\n", argv[1]);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "demo: %s\n", error.what());
    return 1;
  }
}
