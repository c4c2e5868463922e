#include "engines/face_beauty/stereo/stereo_feature.h"

#include "engines/face_beauty/common/certainty.h"
#include "engines/face_beauty/common/coarse_colors.h"
#include "engines/face_beauty/common/painted_part.h"
#include "engines/face_beauty/stereo/light_on_face.h"
#include "engines/face_beauty/stereo/shading.h"
#include "engines/face_beauty/stereo/stereo_param.h"
#include "face_model/face_outline.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

enum StereoTemplate { kLight, kShade };

// The levels that a caller gives a face take the place of the built-in ones.
FacialStereoParam paramOf(const FaceBeautyParam& wanted) {
  FacialStereoParam param = facialStereoParam();
  param.mergeLevel = {};
  if (wanted.bEnableFacialStereo) param.mergeLevel = {wanted.iFacialStereoLevel, wanted.iFacialStereoShadowLevel};
  return param;
}

bool isUsable(const Face& face) {
  KELO_TIME_STAGE(beautyLog, "FacialStereoPyramid_IsOutlineVaild");
  constexpr int kSmallest = 128;
  constexpr float kDoubtful = 0.45f;
  if (!face.hasOutline() || face.confidence() < kDoubtful) return false;
  const VRECT box = boxOf(face.outline());
  return widthOf(box) >= kSmallest && heightOf(box) >= kSmallest && framesItsFeatures(face.outline());
}

// Of the face and its forehead, with even sides.
VRECT rectOf(const Face& face, const VImage& image) {
  const VRECT box = boxOf(fullOutline(face.outline()));
  return {std::max(box.left, 0) & ~1, std::max(box.top, 0) & ~1, std::min(box.right + 1, image.i32Width) & ~1,
          std::min(box.bottom + 1, image.i32Height) & ~1};
}

// How clear the photo's light is, as the skin colour's engine has measured it.
float clearnessOf(const BeautyFrame& frame) {
  if (frame.skinColorLab) return frame.skinColorLab->clarity;
  return frame.skinColor ? frame.skinColor->backLightZoom : 1;
}

// What a photo bears from which stray light was taken. It has its dark places back, but not all of its colours.
float clearnessAfterFlare(const BeautyFrame& frame) {
  if (!frame.skinColorLab) return 1;
  return along({{30, 1}, {40, 0.9f}, {46, 0.55f}, {70, 0.4f}}, frame.findings.flare);
}

struct StereoStrength {
  float detail = 0;  // how much of the nose's texture goes
  Shading shading;
};

// `nose` is its light before any shading.
StereoStrength strengthFor(const BeautyFrame& frame, const Face& face, const FacialStereoParam& param,
                           const NoseLight& nose) {
  const LightOnFace light = lightOnFace(frame.image, frame.mattedPeople.samples, face, clearnessOf(frame));
  const float yaw = face.pose[1];
  const float lit = nose.whole ? std::max(rising(*nose.whole, 120, 0.125), 0.4f) : 0;
  const float strength = std::min(strengthAt(face.confidence()), lit) *
                         std::min(light.clearness, clearnessAfterFlare(frame)) *
                         along({{20, 1}, {26, 0.85f}, {42, 0}}, std::abs(yaw));
  // A ridge that has turned into the shade isn't lit again.
  const float turned = along({{10, 0}, {20, 1}}, yaw);
  const float ridge = 1 - turned + turned * (nose.ridge ? along({{100, 0}, {150, 0.4f}, {160, 1}}, *nose.ridge) : 1);

  const auto shadow = static_cast<float>(param.mergeLevel[kShade]);
  const auto highlight = static_cast<float>(param.mergeLevel[kLight]);
  const float byShadow = along({{0, 0}, {30, 0.8f}, {40, 0.95f}, {50, 1}}, shadow);
  const float byHighlight = along({{0, 0}, {25, 0.8f}, {32, 0.94f}, {40, 1}}, highlight);
  return {.detail = strength * byShadow,
          .shading = {.model = 0.4f * strength * std::min(byShadow, byHighlight) * ridge * light.shadow,
                      .shadow = strength * light.shadow * shadow / 100,
                      .highlight = strength * light.highlight * highlight / 100}};
}

constexpr int kHalvings = 3;  // of the pixels that are shaded

// Fits the masks to the face's coarse pixels, each of which lies on the first one that it stands for.
Status fitMasks(void* pool, const StereoMasks& masks, const VImage& picture, StereoMasks& fitted, CoarseFace& face) {
  const FramePart part = {.width = face.pixels.y.width,
                          .frameWidth = picture.i32Width,
                          .frameHeight = picture.i32Height,
                          .step = 1 << kHalvings};
  for (int i = 0; i < kStereoMasks; ++i) {
    KELO_RETURN_IF_ERROR(fitted[i].create(pool, part.width, face.pixels.y.height));
    copyWeights(*masks[i], part, plane(*fitted[i]));
    face.masks[i] = plane(*fitted[i]);
  }
  return {};
}

Status shadeFace(const BeautyFrame& frame, const Face& face, const FacialStereoParam& param) {
  constexpr float kDetail[] = {0.6f, 0.5f};  // at a half and a quarter of the size
  const VRECT rect = rectOf(face, frame.image);
  const VImage picture = imagePart(frame.image, rect);
  StereoMasks masks, fitted;
  OwnedBlock flat;
  CoarseColors colors;
  Status status =
      createStereoMasks(frame.pool, frame.threads, face, rect, frame.mattedPeople.samples, frame.image, masks);
  if (status.ok()) status = colors.create(frame.pool, frame.threads, picture, kHalvings);
  KELO_RETURN_IF_ERROR(status);
  CoarseFace coarse = {.pixels = colors.pixels()};
  KELO_RETURN_IF_ERROR(fitMasks(frame.pool, masks, picture, fitted, coarse));
  KELO_RETURN_IF_ERROR(findFlatSkin(frame.pool, frame.threads, colors.luma(2), *masks[kModelRegion], flat));

  const StereoStrength strength = strengthFor(frame, face, param, noseLight(coarse));
  KELO_TIME_STAGE(beautyLog, "FacialStereoPyramid_FacialMerge_MultiThread");
  for (int halvings = 1; halvings <= 2; ++halvings)
    calmDetail(frame.threads, colors.luma(halvings + 1), *flat, kDetail[halvings - 1] * strength.detail,
               colors.luma(halvings));
  shade(coarse, strength.shading);
  PaintedPart painted;
  KELO_RETURN_IF_ERROR(painted.begin(frame.pool, picture));
  colors.applyTo(frame.threads, picture);
  painted.finish();
  return {};
}

bool isWanted(const BeautyRequest& request) {
  return !request.faces.empty() && request.enabled(&FaceBeautyParam::bEnableFacialStereo);
}

// A face that fails is no reason to leave out the others.
Status process(const BeautyFrame& frame) {
  const BeautyRequest& request = frame.request;
  beautyLog.progress("\t%s Start! %s\n", "OZKFB_FacialStereoPyramid_Process", "OZK_FacialStereo2.0_1.0.5");
  const CallTimer timer(beautyLog, "OZKFB_FacialStereoPyramid_Process");
  if (!frame.mattedPeople) return Cause::kMissing;  // nobody knows what belongs to the person
  if (std::ranges::none_of(request.faces, &Face::hasOutline)) {
    beautyLog.progress("no Oulines ! FacialStereo is invalid!\n");
    return {};
  }
  const auto faces = static_cast<int>(request.faces.size());
  for (int i = 0; i < faces; ++i) {
    const FacialStereoParam param = paramOf(request.levels(i));
    beautyLog.progress("\tFacialStereoHighLightLevel Enabled. facenum = %d, level = %d\n", i, param.mergeLevel[kLight]);
    beautyLog.progress("\tFacialStereoShadowLevel Enabled. facenum = %d, level = %d\n", i, param.mergeLevel[kShade]);
    if (!param.areLevelsValid()) return Cause::kInvalid;
  }
  Status firstFailure;
  for (int i = 0; i < faces; ++i) {
    const FacialStereoParam param = paramOf(request.levels(i));
    if (std::ranges::all_of(param.levels(), [](int level) { return level == 0; })) continue;
    if (!isUsable(request.faces[i])) {
      logSkipped("OZKFB_FacialStereoPyramid_Process", i, request.faces[i]);
      continue;
    }
    const Status status = shadeFace(frame, request.faces[i], param);
    if (firstFailure.ok()) firstFailure = status;
  }
  timer.end(resultOf(firstFailure));
  return firstFailure;
}

}  // namespace

const BeautyFeature kFacialStereoFeature = {"FacialStereo",     "OZKFB_FacialStereoPyramid_Process",
                                            "_OutFacialStereo", kNeedsMattedPeople | kNeedsSkinColor | kNeedsEyeRegions,
                                            isWanted,           process};

}  // namespace kelo
