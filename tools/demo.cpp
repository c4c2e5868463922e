// demo OUT.png PHOTO: sends a photo through everything that the library can do, as people like to see themselves:
// spots, skin and lips through the beauty engine, all else through the main interface. Writes one picture for a screen:
// the photo before and after, and beside it the first face in the same way.
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <memory>
#include <stdexcept>

#include "fenx/agtool/agtool_json_parser.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/color.h"
#include "kelo/face_beauty.h"
#include "testing/log_capture.h"
#include "tools/check.h"
#include "tools/gallery/main_interface.h"
#include "tools/people.h"
#include "tools/picture.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

// A friend should say that they look well, and not see why. Lips get their colour from the makeup.
constexpr FaceBeautyParam kLevels = {.bEnableDespot = 1,
                                     .iDespotLevel = 80,
                                     .bEnableSkinSoften = 1,
                                     .iSkinSoftLevel = 2,
                                     .bEnableLipBeauty = 1,
                                     .iLipMoistenLevel = 20,
                                     .iLipGlossLevel = 20,
                                     .iLipSmoothLevel = 30};
// What belongs to a face stays.
constexpr AdvancedDespotParam kDespot = {.bEnAdvancedOption = 1,
                                         .bDespotProtectMustache = 1,
                                         .bDespotProtectTilak = 1,
                                         .bDespotDeBlackhead = 1,
                                         .bDespotProtectfreckle = 1};
// Whiter and livelier, with the least clarity there is (0 means 50): sharpening closes brown irises up to black.
constexpr KeloFenxBasicBeauty kEyes = {.eyeShine = 40, .eyeClarity = 1, .irisShine = 40};
// The skin keeps its own tone and only leaves the light's cast.
constexpr KeloFenxSkinColor kSkinColor = {
    .enabled = 1, .skinColorMode = 1, .targetH = 60, .targetS = 27, .targetV = 85, .levelH = 15, .levelS = 15};

void retouch(VImage& frame, const People& people) {
  const Faces faces = people.faces().first(std::min<size_t>(people.faces().size(), FB_MAX_FACES));
  const OutlineRecord outlines(faces);
  std::vector<VRECT> boxes;
  for (const Face& face : faces) boxes.push_back(face.box);
  const VFACES rects = {.pRects = boxes.data(), .iFaceNum = static_cast<int32_t>(boxes.size())};
  const FBPreProcessOption option = {.bUsingSkinSegment = 1, .bEnableLRot1 = 1, .bInvertSkinSegment = 1};

  FaceBeautyEngine* created = nullptr;
  check(OZKFB_CreateEngine(&created, 0), "the engine's creation");
  const std::unique_ptr<FaceBeautyEngine, decltype(&OZKFB_ReleaseEngine)> engine(created, OZKFB_ReleaseEngine);
  OZKFB_SetParam(created, &kLevels);
  OZKFB_SetAdvancedDespotParam_EXT(created, &kDespot, -1);
  check(OZKFB_PreProcess(created, &frame, &rects, &*outlines, &option, &people.mask()), "the look at the faces");
  check(OZKFB_Process(created, &frame, &frame), "the retouch");
}

// A sample of the tool's settings for everybody, with what only callers in C can ask for.
void dressUp(VImage& picture) {
  std::ifstream file(SAMPLE);
  const std::string json{std::istreambuf_iterator<char>(file), {}};
  KeloFenxProcParam wishes = {};
  AGToolParamBlock block;
  block.makeupBaseDir = MAKEUP_SAMPLES;
  parseAndApply(json, wishes, block);
  wishes.faces = {.faceNum = -1};
  KeloFenxBeautyParams& beauty = block.beauty;
  beauty.shape[0].facialStereoLight = 40;
  beauty.shape[0].facialStereoShadow = 30;
  beauty.basicBeauty[0] = kEyes;
  beauty.labSkinColor[0] = kSkinColor;
  beauty.makeup[0].lightLip3D = beauty.makeup[0].lightFaceWhole3D = 20;
  beauty.makeupTemplate.lightLip3D = MAKEUP_SAMPLES "/kelo_fmTemplate_lightLip3D_satin.fmd";
  beauty.makeupTemplate.lightFaceWhole3D = MAKEUP_SAMPLES "/kelo_fmTemplate_lightFaceWhole3D_silk.fmd";
  beauty.skinColorNum = beauty.basicBeautyNum = beauty.shapeNum = beauty.makeupNum = kFenxBeautyFaces;
  block.gtr.gtrParamNum = kFenxBeautyFaces;
  for (int i = 1; i < kFenxBeautyFaces; ++i) {
    beauty.labSkinColor[i] = beauty.labSkinColor[0];
    beauty.basicBeauty[i] = beauty.basicBeauty[0];
    beauty.shape[i] = beauty.shape[0];
    beauty.makeup[i] = beauty.makeup[0];
    block.gtr.gtrParam[i] = block.gtr.gtrParam[0];
  }
  processPicture(picture, kKFABeautyMask | kKFAGtrMask | kKFABokehMask, wishes);
}

// Around the face, in the shape of a portrait; less where the picture ends.
VImage closeUp(const VImage& picture, const Face& face) {
  constexpr int kWide = 4, kHigh = 5;
  const VRECT box = boxOf(face.outline());
  const int unit = std::min({widthOf(box) * 3 / 2 / kWide, picture.i32Width / kWide, picture.i32Height / kHigh});
  const int width = std::max(unit * kWide, 1), height = std::max(unit * kHigh, 1);
  const int left = std::clamp((box.left + box.right - width) / 2, 0, picture.i32Width - width);
  const int top = std::clamp((box.top + box.bottom - height) / 2, 0, picture.i32Height - height);
  return imagePart(picture, left, top, width, height);
}

void run(const char* out, const char* photo) {
  const testing::LogCapture quiet;
  const OwnedImage picture = readPicture(photo);
  OwnedImage frame = frameOf(*picture);
  OwnedImage before = createRgb(frame->i32Width, frame->i32Height);
  OwnedImage after = createRgb(frame->i32Width, frame->i32Height);
  VImgFmtTransfer(frame.get(), before.get());  // so that a frame's coarser colours aren't taken for retouching
  const People people(*frame);
  if (people.faces().empty()) throw std::runtime_error(std::string(photo) + ": no face was found in it");
  retouch(*frame, people);
  VImgFmtTransfer(frame.get(), after.get());
  dressUp(*after);

  constexpr int kFaceWidth = 640, kFaceHeight = 800, kWholeWidth = 640, kWholeHeight = 396;
  const auto whole = [&](const VImage& rgb) { return fitted(rgb, kWholeWidth, kWholeHeight); };
  const auto face = [&](const VImage& rgb) { return fitted(closeUp(rgb, people.faces()[0]), kFaceWidth, kFaceHeight); };
  writePng(out, *sideBySide({stacked({whole(*before).get(), whole(*after).get()}).get(), face(*before).get(),
                             face(*after).get()}));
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
  } catch (const std::exception& error) {
    std::fprintf(stderr, "demo: %s\n", error.what());
    return 1;
  }
}
