/*
 * Translates the caller's levels into the settings of the face-beauty engine and runs the engine
 * as one of the beauty modules. begin() replaces the settings and says whether there is work,
 * measure() switches off what is already done to the eyes and prepares the engine, and paint()
 * changes the picture in place. They have to come in this order, since each builds on what the one
 * before left in engine_.
 */
#include "fenx/beauty/basic_beauty.h"

#include <algorithm>

#include "engines/skin_color/common/interface.h"
#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"

namespace kelo {
namespace {

// Of a list with room for kFenxBeautyFaces, as many entries as the engine knows faces.
int countOf(int32_t given) { return std::clamp<int32_t>(given, 0, FB_MAX_FACES); }

// Eye shine is on when either its level or its clarity is above zero, while iris shine depends on
// its level alone. Fields not set here stay zero.
FaceBeautyParam levelsOf(const KeloFenxBasicBeauty& levels) {
  FaceBeautyParam param = {};
  param.bEnableEyeShine = levels.eyeShine > 0 || levels.eyeClarity > 0;
  param.iEyeShineLevel = levels.eyeShine;
  param.iEyeShineClarity = levels.eyeClarity;
  param.bEnableIrisShine = levels.irisShine > 0;
  param.iIrisShineLevel = levels.irisShine;
  return param;
}

SkinColorParam colorOf(const KeloFenxSkinColor& color) {
  // The caller gives the targets in hundredths: 42 becomes 0.42.
  const auto hundredth = [](int32_t value) { return static_cast<float>(value) / 100.0f; };
  return withinRange({.bEnabled = color.enabled,
                      .iSkinColorMode = color.skinColorMode,
                      .fTargetH = hundredth(color.targetH),
                      .fTargetS = hundredth(color.targetS),
                      .fTargetV = hundredth(color.targetV),
                      .iLevelH = color.levelH,
                      .iLevelS = color.levelS,
                      .iLevelV = color.levelV,
                      .iSkinContrastLevel = color.skinContrastLevel,
                      .iBackgroundContrastLevel = color.backgroundContrastLevel,
                      .iSkinShadingLevel = color.skinShadingLevel,
                      .bEnableHsvDistanceAdjust = color.enableHsvDistanceAdjust});
}

}  // namespace

BeautySettings engineSettings(const KeloFenxBeautyParams& params) {
  BeautySettings settings;
  const int faces = countOf(params.basicBeautyNum);
  std::transform(params.basicBeauty, params.basicBeauty + faces, settings.faces.begin(), levelsOf);
  const int colors = countOf(params.skinColorNum);
  std::transform(params.labSkinColor, params.labSkinColor + colors, settings.skinColors.begin(), colorOf);
  settings.perFaceSkinColor = colors > 1;
  const KeloFenxSkinConsistency& consistency = params.skinConsistency;
  settings.skinConsistency = {consistency.enabled, consistency.levelH, consistency.levelS, consistency.levelV};
  return settings;
}

std::unique_ptr<BeautyModule> BasicBeauty::make(void* pool) {
  FENX_LOG(Debug, "FB version: %s", OZKFB_GetVersion()->name);
  return std::make_unique<BasicBeauty>(pool);
}

bool BasicBeauty::begin(PortraitFrame& portrait) {
  // Skin colours and consistency depend on this too: without a basic beauty entry they are never
  // applied, whatever their own settings say.
  if (portrait.faces().empty() || portrait.settings.basicBeautyNum < 1) return false;
  engine_.settings = engineSettings(portrait.settings);
  return engine_.hasWork(portrait.faces());
}

Status BasicBeauty::measure(PortraitFrame& portrait) {
  // The flags are read here and not in begin(), so they may still be set between the two calls.
  for (size_t i = 0; i < engine_.settings.faces.size(); ++i)
    if (portrait.hasBrightenedEyes[i])
      engine_.settings.faces[i].bEnableEyeShine = engine_.settings.faces[i].bEnableIrisShine = 0;
  VImage image;
  KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
  engine_.threads = portrait.threads;
  const Faces faces = portrait.faces();
  const uint32_t needs = engine_.neededFor(faces);
  // The portrait finds the eyes itself, which is why the bit is taken out of the needs handed to
  // prepare(). Only a lack of memory ends the step here; after any other cause the engine is
  // prepared all the same.
  if (needs & kNeedsEyeRegions && portrait.findEyes() == Cause::kNoMemory) return Cause::kNoMemory;
  // Everyone detected, the wanted faces first. prepare() also gets those behind the ones it
  // treats: with 2 wanted of 5, the last three. Wanted faces beyond FB_MAX_FACES fall into that
  // rest as well.
  const Faces everybody(portrait.vision.faces.begin(), portrait.vision.faces.end());
  const Status status =
      engine_.prepare(image, faces, portrait.vision.mask(kSegBody), needs & ~kNeedsEyeRegions,
                      everybody.subspan(std::min<size_t>(faces.size(), FB_MAX_FACES)), portrait.vision.mask(kSegHair));
  if (!status.ok()) FENX_LOG(Warning, "OZKFB_PreProcess failed, ret=%ld", static_cast<long>(resultOf(status)));
  return status;
}

Status BasicBeauty::paint(PortraitFrame& portrait) {
  VImage image;
  KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
  // Source and target are the same image, so the result is in the picture without a copy.
  const Status status = engine_.process(image, image);
  dumpImageIfEnabled("basicbeauty", image, portrait.isDumped);
  return status;
}

}  // namespace kelo
