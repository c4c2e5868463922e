#include "engines/face_beauty/stereo/stereo_feature.h"

#include "engines/face_beauty/common/certainty.h"
#include "engines/face_beauty/common/cheek_color.h"
#include "engines/face_beauty/common/coarse_colors.h"
#include "engines/face_beauty/common/painted_part.h"
#include "engines/face_beauty/stereo/light_on_face.h"
#include "engines/face_beauty/stereo/shading.h"
#include "face_model/face_outline.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

struct StereoLevels {
  int highlight, shadow;

  bool any() const { return highlight > 0 || shadow > 0; }
  bool areValid() const { return std::min(highlight, shadow) >= 0 && std::max(highlight, shadow) <= 100; }
};

// 0 where the face's own switch is off.
StereoLevels levelsOf(const FaceBeautyParam& param) {
  if (!param.bEnableFacialStereo) return {};
  return {param.iFacialStereoLevel, param.iFacialStereoShadowLevel};
}

bool isUsable(const Face& face) {
  constexpr int kSmallest = 128;
  constexpr float kDoubtful = 0.45f;
  if (!face.hasOutline() || face.confidence() < kDoubtful) return false;
  const VRECT box = boxOf(face.outline());
  return box.right - box.left >= kSmallest && box.bottom - box.top >= kSmallest && framesItsFeatures(face.outline());
}

// Of the face and its forehead, with even sides.
VRECT rectOf(const Face& face, const VImage& image) {
  const VRECT box = boxOf(fullOutline(face.outline()));
  return {std::max(box.left, 0) & ~1, std::max(box.top, 0) & ~1, std::min(box.right + 1, image.i32Width) & ~1,
          std::min(box.bottom + 1, image.i32Height) & ~1};
}

// How clear the photo's light is, as the skin colour's engine has measured it.
float clearnessOf(const BeautyFrame& frame) {
  if (frame.skinColorLab) return frame.skinColorLab->fClarity;
  return frame.skinColor ? frame.skinColor->fBackLightZoom : 1;
}

// What a photo bears from which stray light was taken. It has its dark places back, but not all of its colours.
float clearnessAfterFlare(const BeautyFrame& frame) {
  if (!frame.skinColorLab || !frame.findings) return 1;
  return along({{30, 1}, {40, 0.9f}, {46, 0.55f}, {70, 0.4f}}, frame.findings->flare);
}

struct StereoStrength {
  float detail = 0;  // how much of the nose's texture goes
  Shading shading;
};

// `nose` is its light before any shading.
StereoStrength strengthFor(const BeautyFrame& frame, const Face& face, const StereoLevels& levels,
                           const NoseLight& nose) {
  const LightOnFace light = lightOnFace(frame.image, frame.mattedSkin.samples, face, clearnessOf(frame));
  const float yaw = face.pose[1];
  const float lit = std::max(rising(nose.whole, 120, 0.125), 0.4f);
  const float strength = std::min(strengthAt(face.confidence()), lit) *
                         std::min(light.clearness, clearnessAfterFlare(frame)) *
                         along({{20, 1}, {26, 0.85f}, {42, 0}}, std::abs(yaw));
  // A ridge that has turned into the shade isn't lit again.
  const float turned = along({{10, 0}, {20, 1}}, yaw);
  const float ridge = 1 - turned + turned * along({{100, 0}, {150, 0.4f}, {160, 1}}, nose.ridge);

  const auto shadow = static_cast<float>(levels.shadow), highlight = static_cast<float>(levels.highlight);
  const float byShadow = along({{0, 0}, {30, 0.8f}, {40, 0.95f}, {50, 1}}, shadow);
  const float byHighlight = along({{0, 0}, {25, 0.8f}, {32, 0.94f}, {40, 1}}, highlight);
  return {.detail = strength * byShadow,
          .shading = {.model = 0.4f * strength * std::min(byShadow, byHighlight) * ridge * light.shadow,
                      .shadow = strength * light.shadow * shadow / 100,
                      .highlight = strength * light.highlight * highlight / 100}};
}

// Fits the masks to the face's coarse pixels.
Status fitMasks(void* pool, const StereoMasks& masks, StereoMasks& fitted, CoarseFace& face) {
  const int width = face.pixels.y.width, height = face.pixels.y.height;
  for (int i = 0; i < kStereoMasks; ++i) {
    KELO_RETURN_IF_ERROR(fitted[i].create(pool, width, height));
    copyWeights(*masks[i], {.width = width, .frameWidth = width, .frameHeight = height}, plane(*fitted[i]));
    face.masks[i] = plane(*fitted[i]);
  }
  return {};
}

Status shadeFace(const BeautyFrame& frame, const Face& face, const StereoLevels& levels) {
  constexpr float kDetail[] = {0.6f, 0.5f};  // at a half and a quarter of the size
  constexpr float kLightSkin = 160, kMostGain = 4;
  const VRECT rect = rectOf(face, frame.image);
  const VImage picture = imagePart(frame.image, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
  StereoMasks masks, fitted;
  CoarseColors colors;
  Status status =
      createStereoMasks(frame.pool, frame.threads, face, rect, frame.mattedSkin.samples, frame.image, masks);
  if (status.ok()) status = colors.create(frame.pool, frame.threads, picture, 3);
  KELO_RETURN_IF_ERROR(status);
  const float skin = toYuv(cheekColor(frame.image, face.outline())).y;
  CoarseFace coarse = {.pixels = colors.pixels(),
                       .gain = std::clamp(kLightSkin / std::max(skin, 1.0f), 1.0f, kMostGain)};
  KELO_RETURN_IF_ERROR(fitMasks(frame.pool, masks, fitted, coarse));

  const StereoStrength strength = strengthFor(frame, face, levels, noseLight(coarse));
  for (int halvings = 1; halvings <= 2 && status.ok(); ++halvings)
    status = calmDetail(frame.pool, frame.threads, colors.luma(halvings + 1), *masks[kModelRegion],
                        kDetail[halvings - 1] * strength.detail, colors.luma(halvings));
  KELO_RETURN_IF_ERROR(status);
  shade(coarse, strength.shading);
  PaintedPart painted;
  KELO_RETURN_IF_ERROR(painted.begin(frame.pool, picture));
  colors.applyTo(frame.threads, picture);
  painted.finish();
  return {};
}

bool isWanted(const BeautyFrame& frame) {
  return !frame.faces.empty() && frame.enabled(&FaceBeautyParam::bEnableFacialStereo);
}

// A face that fails is no reason to leave out the others.
Status process(const BeautyFrame& frame) {
  beautyLog.progress("\t%s Start! %s\n", "OZKFB_FacialStereoPyramid_Process", "OZK_FacialStereo2.0_1.0.5");
  const CallTimer timer(beautyLog, "OZKFB_FacialStereoPyramid_Process");
  if (!frame.mattedSkin) return {};  // nobody knows what belongs to the person
  const auto faces = static_cast<int>(frame.faces.size());
  for (int i = 0; i < faces; ++i) {
    const StereoLevels levels = levelsOf(frame.levels(i));
    beautyLog.progress("\tFacialStereoHighLightLevel Enabled. facenum = %d, level = %d\n", i, levels.highlight);
    beautyLog.progress("\tFacialStereoShadowLevel Enabled. facenum = %d, level = %d\n", i, levels.shadow);
    if (!levels.areValid()) return Cause::kInvalid;
  }
  Status firstFailure;
  for (int i = 0; i < faces; ++i) {
    const StereoLevels levels = levelsOf(frame.levels(i));
    if (!levels.any()) continue;
    if (!isUsable(frame.faces[i])) {
      logSkipped("OZKFB_FacialStereoPyramid_Process", i, frame.faces[i]);
      continue;
    }
    const Status status = shadeFace(frame, frame.faces[i], levels);
    if (firstFailure.ok()) firstFailure = status;
  }
  timer.end(resultOf(firstFailure));
  return firstFailure;
}

}  // namespace

const BeautyFeature kFacialStereoFeature = {"FacialStereo",     "OZKFB_FacialStereoPyramid_Process",
                                            "_OutFacialStereo", kNeedsMattedSkin | kNeedsSkinColor | kNeedsEyeRegions,
                                            isWanted,           process};

}  // namespace kelo
