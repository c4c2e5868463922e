// The sample looks on the road that a photo takes.
#include <fstream>
#include <iterator>
#include <string>

#include "fenx/agtool/agtool_json_parser.h"
#include "kelo/resize.h"
#include "testing/log_capture.h"
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"
#include "tools/gallery/main_interface.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

void makeUp(const std::string& look, int percent, VImage& picture) {
  std::ifstream file(std::string(LOOKS "/") + look + ".json");
  const std::string json{std::istreambuf_iterator<char>(file), {}};
  KeloFenxProcParam param = {};
  AGToolParamBlock block;
  block.makeupBaseDir = MAKEUP_SAMPLES;
  const testing::LogCapture quiet;
  parseAndApply(json, param, block);
  KeloFenxBeautyParams wishes = {.makeupNum = block.beauty.makeupNum, .makeupTemplate = block.beauty.makeupTemplate};
  for (int i = 0; i < wishes.makeupNum; ++i) {
    wishes.makeup[i] = block.beauty.makeup[i];
    int32_t* level = &wishes.makeup[i].lightLip3D;
    for (int kind = 0; kind < kMakeupKinds; ++kind) level[kind] = level[kind] * percent / 100;
  }
  processPicture(picture, kKFAMakeup, {.beautyParams = &wishes});
}

// Before and half as strong, below that as it is and its eyes.
void show(testing::Portrait& portrait, VImage& picture, const std::string& look) {
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  const VRECT face = rectAround(outlines, kContour, 1.5f, picture),
              eyes = rectAround(outlines, {kLeftBrow.first, kRightEye.end}, 1.3f, picture);
  const int width = picture.i32Width / 2, height = picture.i32Height / 2;
  for (int i = 0; i < 4; ++i) {
    OwnedImage painted = copyOf(*portrait.rgb);
    if (i > 0) makeUp(look, i == 1 ? 50 : 100, *painted);
    const VImage part = VImgCrop(painted.get(), i == 3 ? &eyes : &face);
    VImage tile = imagePart(picture, i % 2 * width, i / 2 * height, width, height);
    VImgResize(nullptr, &part, &tile, kResizeBilinear);
  }
}

const GalleryRow kRows[] = {
    {"look_day", kResult, [](testing::Portrait& portrait, VImage& picture) { show(portrait, picture, "day_makeup"); }},
    {"look_evening", kResult,
     [](testing::Portrait& portrait, VImage& picture) { show(portrait, picture, "evening_makeup"); }},
    {"look_stage", kResult,
     [](testing::Portrait& portrait, VImage& picture) { show(portrait, picture, "stage_makeup"); }},
};

}  // namespace
}  // namespace kelo
