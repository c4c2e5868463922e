/*
 * Runs the softening of one frame from the request to the finished pixels. process wraps soften in
 * log lines and a timer; soften turns the request into parameters, makes masks, measures light
 * curves, prepares colours, fuses in the retouched skin and then hands everything to softenImage.
 * The stages share one SoftenFrame, which later ones read and extend, so their order matters.
 * Failures end the run early, except that of the fusion, which is logged and passed over.
 */
#include "engines/face_beauty/soften/soften_feature.h"

#include <algorithm>

#include "engines/face_beauty/soften/fusion/fusion.h"
#include "engines/face_beauty/soften/light/light_curves.h"
#include "engines/face_beauty/soften/masks/skin_masks.h"
#include "engines/face_beauty/soften/masks/templates.h"
#include "engines/face_beauty/soften/opencl/skin_soften_cl.h"
#include "engines/face_beauty/soften/parameters.h"
#include "engines/face_beauty/soften/soften_image.h"
#include "engines/skin_color/common/face_size.h"
#include "face_model/standard_face.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/threads/probe_section.h"

namespace kelo {
namespace {

// A frame of 15 by 400 pixels is refused as invalid, one of 16 by 400 is not.
constexpr int kSmallestSide = 16;

// Gives 0 for a face that is switched off, has a level below 1, lacks an outline or was found with
// too little confidence. Otherwise the level is cut to the highest, so 200 becomes 150.
int levelOf(const BeautyRequest& request, int index) {
  const FaceBeautyParam& param = request.levels(index);
  beautyLog.progress("\t   FaceID = %d , SkinSoften Enable = %d ,level = %d\n", index, param.bEnableSkinSoften,
                     param.iSkinSoftLevel);
  if (!param.bEnableSkinSoften || param.iSkinSoftLevel < 1) return 0;
  const Face& face = request.faces[index];
  if (face.hasOutline() && face.confidence() >= kClearFace) return std::min(param.iSkinSoftLevel, kHighestSoftenLevel);
  logSkipped("OZKCSS_Process", index, face);
  return 0;
}

// The skin's colour is corrected on the way, whether or not it is softened too.
bool changesSkin(const BeautyRequest& request) {
  // Points of any number are enough here; soften checks for a full outline later.
  return std::ranges::any_of(request.faces, [](const Face& face) { return !face.points.empty(); }) &&
         (request.enabled(&FaceBeautyParam::bEnableSkinSoften) || request.settings.skinColors[0].bEnabled == 1);
}

// The larger side of the largest face.
int largestFace(Faces faces) {
  int largest = 0;
  for (const Face& face : faces)
    if (face.hasOutline()) largest = std::max(largest, largerSide(boxOf(face.outline().first(kContour.end))));
  return largest;
}

// The strongest face decides; the others' masks are weaker.
SkinSoftenParam paramOf(const BeautyFrame& frame) {
  const BeautyRequest& request = frame.request;
  // One slot per possible face, so a request must not hold more than FB_MAX_FACES. Unused slots
  // stay 0, which also makes 0 the maximum when no face counts.
  std::array<int32_t, FB_MAX_FACES> levels = {};
  for (size_t i = 0; i < request.faces.size(); ++i) levels[i] = levelOf(request, static_cast<int>(i));
  int level = *std::ranges::max_element(levels);
  const auto [width, height] = std::pair(frame.image.i32Width, frame.image.i32Height);
  if (request.settings.advancedSoften.bEnableDistanceAdjust == 1) {
    constexpr FaceProportionCurve kSoftenProportion = {0.01f, 0.005f, 0.003f, 1, 0.5f, 0};
    // The cast rounds down, so level 1 becomes 0 with a factor below 1, and small faces are then
    // left unsoftened.
    level = static_cast<int>(strengthByFaceSize(width, height, request.faces, kSoftenProportion) *
                             static_cast<float>(level));
  }
  const bool softens = request.enabled(&FaceBeautyParam::bEnableSkinSoften);  // else there are only colours to correct
  // Plain settings keep advanced ones such as sharpening out of a run that is for colours alone.
  const AdvancedSoftenParam advanced = softens ? request.settings.advancedSoften : AdvancedSoftenParam{};
  // A face at the frame's edge changes nothing for the others.
  const int ownWidth = width - frame.corner.x - frame.farMargin.x;
  // The margins on both sides don't count towards the pyramid's depth. A width of 1500 with
  // margins of 60 in all counts as 1440, which as the shorter side means three levels instead of
  // four.
  const int ownHeight = height - frame.corner.y - frame.farMargin.y;
  SkinSoftenParam param = softenParamOf(level, advanced, ownWidth, ownHeight);
  fitToFrame(param, ownWidth, ownHeight);
  // These are the levels from before the distance adjustment, which changes the common level
  // alone.
  param.faceSoftenLevel = levels;
  for (size_t i = 0; i < levels.size(); ++i) {
    constexpr int kUsualFusion = 30;
    const int level = request.levels(static_cast<int>(i)).iAISkinFullFusionTag;
    // Values outside 1 to 100, such as an unset 0, mean the usual 30.
    param.faceFullFusionLevel[i] = level >= 1 && level <= 100 ? level : kUsualFusion;
  }
  constexpr int kShowsBlackHeads = 455;  // pixels of a face
  if (frame.findings.removesBlackHeads && largestFace(request.faces) >= kShowsBlackHeads)
    param.bUsingDeBlackHead = true;
  return param;
}

Status soften(const BeautyFrame& beauty) {
  const VImage& image = beauty.image;
  if (std::ranges::none_of(beauty.request.faces, &Face::hasOutline)) return {};  // as the engine reports
  // Comes after the check for faces, so a tiny frame without an outlined face still succeeds.
  if (std::min(image.i32Width, image.i32Height) < kSmallestSide) return Cause::kInvalid;
  ProbeSection stage("init");
  SoftenFrame frame = {.beauty = beauty, .param = paramOf(beauty), .masks = {}};
  if (frame.param.bEnableGpuPro) SkinSoftenCL::shared();  // builds its program while the masks are made
  stage.next("VGetCurrentMask");
  KELO_RETURN_IF_ERROR(makeSkinMasks(frame));
  // Reads the spots mask, so makeSkinMasks has to succeed first.
  KELO_RETURN_IF_ERROR(measureLightCurves(image, *frame.masks.spots, frame.curves));
  stage.next("SkinColorParamPre");
  SoftenColors colors;
  KELO_RETURN_IF_ERROR(colors.prepare(frame));
  // Reported as soon as it is known, so it is set even if a later stage fails.
  beauty.findings.flare = colors.flare().strength;
  stage.next("UpdateForAISkin");
  // A photo without the retouched skin is still worth softening.
  if (const Status status = fuseRetouchedSkin(frame); !status.ok()) beautyLog.failure("_UpdateForAISkin", status);
  stage.next("VProCurrentSkinArea");
  return softenImage(frame, colors);
}

Status process(const BeautyFrame& beauty) {
  beautyLog.progress("    OZKFB_SkinSoften:  Start! OZK_skinSoften_3.0.0\n");
  const CallTimer timer(beautyLog, "OZKFB_SkinSoften:");
  const Status status = soften(beauty);
  // Reached on failure as well, so the log gets the result of each run.
  timer.end(resultOf(status));
  return status;
}

}  // namespace

// The only way to reach process and changesSkin from other files. A const object is local to its
// file by default; the extern declaration in the header makes this one visible outside.
const BeautyFeature kSoftenFeature = {"skinsoften",     "OZKFB_SkinSoften_Process",
                                      "_OutSkinSoften", kNeedsMattedPeople | kNeedsEyeRegions | kNeedsSkinColor,
                                      changesSkin,      process};

}  // namespace kelo
