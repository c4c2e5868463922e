// Each kind of makeup alone, and a whole look, from template files.
#include <memory>
#include <stdexcept>
#include <string>

#include "engines/face_makeup/templates/template_file.h"
#include "kelo/face_makeup.h"
#include "kelo/outline.h"
#include "tools/check.h"
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"
#include "tools/picture.h"

namespace kelo {
namespace {

// Ties a template file to the MakeupParam field that sets its strength. Through the member pointer
// makeUp can set the level of whatever kind it is given without a branch for it. kLips and
// kCoveringLips share iLip and differ in the template alone.
struct Kind {
  const char* file;
  int32_t MakeupParam::*level;
};
using P = MakeupParam;
// Constants with static storage, so that a reference to one can be the template argument of
// showEyes and showFace.
constexpr Kind kBrow = {"eyebrow_qise", &P::iEyebrow}, kLine = {"eyeline_qise", &P::iEyeline},
               kLash = {"eyelash_qise", &P::iEyelash}, kShadow = {"eyeshadow_qise", &P::iEyeshadow},
               kLight = {"eyelight_twoPoints", &P::iEyelight}, kIris = {"iris_babi", &P::iIris},
               kBlush = {"blush_qise", &P::iBlush}, kLips = {"lipcolor_qise", &P::iLip},
               kCoveringLips = {"lipcolor_gangfeng", &P::iLip}, kContourShade = {"faceshadow_qise", &P::iFaceshadow},
               kGlitter = {"bling_qingxin", &P::iBling};

// Paints the kinds over the picture in place, with a new engine on each call. Templates, levels
// and the skin mask go in first, then the look at the faces, then the run.
void makeUp(testing::Portrait& portrait, std::initializer_list<Kind> kinds, int level, const VImage& picture) {
  const VOUTLINES outlines = portrait.outlines();
  MakeupEngine* engine = nullptr;
  check(KELOFM_CreateMakeupEngine(&engine, 0), "the engine's creation");
  // Owned at once, so that the engine is released also when a template can't be read or a check
  // throws.
  const std::unique_ptr<MakeupEngine, decltype(&KELOFM_ReleaseMakeupEngine)> owner(engine, KELOFM_ReleaseMakeupEngine);
  // Kinds that aren't in the list stay at level 0.
  MakeupParam param = {};
  for (const Kind& kind : kinds) {
    const std::string path = std::string(MAKEUP_SAMPLES "/kelo_fmTemplate_") + kind.file + ".fmd";
    TemplateSet set;
    if (!readTemplateFile(path.c_str(), set).ok()) throw std::runtime_error("can't read " + path);
    check(KELOFM_UpdateMakeupTemplate(engine, set.templates().data(), static_cast<uint32_t>(set.templates().size())),
          kind.file);
    // With kBrow and level 50 this sets param.iEyebrow to 50.
    param.*kind.level = level;
  }
  KELOFM_SetParam(engine, &param, -1);
  // Declared outside the condition, so that the mask's pixels live until the makeup has run.
  OwnedBlock skin;
  // The mask is a quarter as wide and high as the picture: 1000 x 750 for 4000 x 3000. If it can't
  // be made, the makeup goes on without one.
  if (skin.create(nullptr, picture.i32Width / 4, picture.i32Height / 4).ok() &&
      VSegRot_BasedOutlineAndAngle(nullptr, frameOf(picture).get(), skin.get(), &outlines, 0) == kOk) {
    const VImage mask = VBlk2Img(skin.get());
    KELOFM_SetSegmentParam(engine, &mask);
  }
  // The copied descriptor names the same pixels, so the result lands in the caller's picture.
  VImage target = picture;
  check(KELOFM_PreMakeup(engine, &picture, &outlines), "the look at the faces");
  check(KELOFM_RunMakeup(engine, &picture, &target), "the makeup");
}

// Before, at 50 and at 100.
void show(testing::Portrait& portrait, VImage& picture, std::initializer_list<Kind> kinds, PointRange points,
          float zoom) {
  showPainted(portrait, picture, points, zoom,
              [&](int tile, const VImage& painted) { makeUp(portrait, kinds, kTileLevels[tile], painted); });
}

// The kind is a template argument, which leaves a function of portrait and picture alone, as the
// rows need it.
template <const Kind& kKind>
void showEyes(testing::Portrait& portrait, VImage& picture) {
  show(portrait, picture, {kKind}, {kLeftBrow.first, kRightEye.end}, 1.2f);
}
template <const Kind& kKind>
void showFace(testing::Portrait& portrait, VImage& picture) {
  show(portrait, picture, {kKind}, kContour, 1.3f);
}

// The whole look loads eight templates into one engine and gives them one common level, where the
// other rows load a single template.
const GalleryRow kRows[] = {
    {"makeup_brow", kResult, showEyes<kBrow>},
    {"makeup_eyeline", kResult, showEyes<kLine>},
    {"makeup_eyelash", kResult, showEyes<kLash>},
    {"makeup_eyeshadow", kResult, showEyes<kShadow>},
    {"makeup_eyelight", kResult, showEyes<kLight>},
    {"makeup_iris", kResult, showEyes<kIris>},
    {"makeup_glitter", kResult, showEyes<kGlitter>},
    {"makeup_blush", kResult, showFace<kBlush>},
    {"makeup_contour", kResult, showFace<kContourShade>},
    {"makeup_lips", kResult,
     [](testing::Portrait& portrait, VImage& picture) { show(portrait, picture, {kLips}, kOuterLip, 1.6f); }},
    {"makeup_covering_lips", kResult,
     [](testing::Portrait& portrait, VImage& picture) { show(portrait, picture, {kCoveringLips}, kOuterLip, 1.6f); }},
    {"makeup_look", kResult,
     [](testing::Portrait& portrait, VImage& picture) {
       show(portrait, picture, {kBrow, kShadow, kLine, kLash, kLight, kBlush, kContourShade, kLips}, kContour, 1.4f);
     }},
};

}  // namespace
}  // namespace kelo
