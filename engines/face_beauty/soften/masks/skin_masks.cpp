/*
 * Makes the weight masks by which a face is softened, recoloured, brightened and given texture.
 * makeSkinMasks chooses a working size, lets findSkin fill the MaskScene, and then runs the
 * builders side by side on it. Most of them copy the skin that was found, limit it by a face
 * template, and correct the result for light, glasses or hair. They share the scene, so each
 * writes masks of its own and none may read a mask that another one makes.
 */
#include "engines/face_beauty/soften/masks/skin_masks.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engines/face_beauty/soften/light/light_curves.h"
#include "engines/face_beauty/soften/light/spots.h"
#include "engines/face_beauty/soften/masks/mask_scene.h"
#include "face_model/standard_face.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/masks/dilate.h"

namespace kelo {
namespace {

// Multiplies each weight by the curve's value for the luma at the same pixel, over 255: a weight
// of 200 where the curve gives 138 becomes 108. A curve value of 255 changes nothing and 0 removes
// the pixel.
void weighByLuma(const MaskScene& scene, std::span<const uint8_t, 256> curve, const OwnedBlock& mask) {
  const Plane weights = scene.at(mask), luma = scene.at(scene.preview.luma());
  for (int y = 0; y < weights.height; ++y)
    for (int x = 0; x < weights.width; ++x)
      weights.row(y)[x] = static_cast<uint8_t>(weights.row(y)[x] * curve[luma.row(y)[x]] / 255);
}

// All that has the colour of the faces' skin, and the spots in it.
Status closeTones(const MaskScene& scene, OwnedBlock& closed) {
  const auto invert = [&] { changeWeights(scene.at(closed), [](int weight) { return 255 - weight; }); };
  // Works on a copy, because other builders use the scene at the same time.
  Status status = scene.copy(scene.tones, closed);
  // The second pass grows the inverted mask, which shrinks the mask itself, and the second
  // inversion turns it upright again. Gaps narrower than the growth stay filled.
  for (int i = 0; i < 2 && status.ok(); ++i) {  // grown, then shrunk again
    status = dilate(scene.pool(), scene.at(closed), scene.at(closed), scene.largestFace() / 12);
    invert();
  }
  return status;
}

// A face that comes retouched brings its neck.
Status addNeckToFusion(const MaskScene& scene) {
  const BeautySettings& settings = scene.frame.settings();
  // Without a retouched face or aiSkin the fusion mask stays as it was drawn, which is no error.
  if (settings.retouchedFaces.bEnable != 1 && !settings.aiSkin) return {};
  OwnedBlock skin, head;
  KELO_RETURN_IF_ERROR(closeTones(scene, skin));
  KELO_RETURN_IF_ERROR(scene.drawOn(skin, headTemplate(), head));
  KELO_RETURN_IF_ERROR(scene.limit(skinColorTemplate(), head));
  // The larger weight wins, so the neck can only add to what the fusion mask already has.
  fuse({.mask = std::move(head)}, Fuse::kMax, plane(*scene.frame.masks.fusion));
  return {};
}

// Inside contours that is the soften's skin. Elsewhere, and without a mask of people, its tests would cut out the spots
// that are to go.
Status makeFusionMask(const MaskScene& scene) {
  const SkinMaskSet& masks = scene.frame.masks;
  // This has to come first: the neck is fused into the mask that is made here.
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.people, wholeSkinTemplate(), scene.frame.masks.fusion));
  KELO_RETURN_IF_ERROR(addNeckToFusion(scene));
  const Plane fusion = plane(*masks.fusion), skin = plane(*masks.skin), inside = plane(*scene.contours.mask);
  fuse(scene.neck, Fuse::kMax, fusion);
  if (!scene.knowsPeople) return {};
  for (int y = 0; y < fusion.height; ++y) {
    const uint8_t *shares = inside.row(y), *skins = skin.row(y);
    uint8_t* fused = fusion.row(y);
    // Mixes by the contour's share: with a share of 51, skin of 200 and a fused weight of 100, (51
    // * 200 + 204 * 100) / 255 = 120. The sum is at most 255 * 255 = 65025, which fits 16 bits.
    for (int x = 0, width = fusion.width; x < width; ++x)
      fused[x] = static_cast<uint16_t>(shares[x] * skins[x] + (255 - shares[x]) * fused[x]) / 255;
  }
  return {};
}

// Gives the caller its own copy of the skin, cut to the template only if faces limit the masks.
// Otherwise all skin in the picture stays, features included.
Status takeSkin(const MaskScene& scene, const FaceTemplate& face, OwnedBlock& mask) {
  KELO_RETURN_IF_ERROR(scene.copy(scene.skin, mask));
  return scene.goesByFaces() ? scene.limit(face, mask) : Status();
}

Status makeFineMasks(MaskScene& scene) {
  KELO_TIME_STAGE(beautyLog, "update skin mask");
  SkinMaskSet& masks = scene.frame.masks;
  // Skin comes before fusion, which mixes it in.
  KELO_RETURN_IF_ERROR(takeSkin(scene, skinTemplate(), masks.skin));
  KELO_RETURN_IF_ERROR(makeFusionMask(scene));
  // Copied before share changes the skin, so wholeSkin keeps the weights from before. Fusion is
  // also made from skin that is not yet shared, or that part would go through share twice.
  KELO_RETURN_IF_ERROR(scene.copy(masks.skin, masks.wholeSkin));
  scene.share(masks.fusion), scene.share(masks.skin);
  return {};
}

Status makeCoarseMask(MaskScene& scene) {
  KELO_TIME_STAGE(beautyLog, "update low freq skin mask");
  OwnedBlock& mask = scene.frame.masks.coarseSkin;
  KELO_RETURN_IF_ERROR(takeSkin(scene, coarseSkinTemplate(), mask));
  weighByLuma(scene, scene.frame.param.noiseLut, mask);
  KELO_RETURN_IF_ERROR(fadeAtGlasses(scene.pool(), scene.image(), scene.faces(), plane(*mask)));
  scene.share(mask);
  return {};
}

Status makeSpotMask(MaskScene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get CF mask");
  SkinMaskSet& masks = scene.frame.masks;
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.skin, spotTemplate(), masks.spots));
  KELO_RETURN_IF_ERROR(scene.withoutGlasses(masks.spots));
  // Copied after the glasses are taken out, so the shrunken mask lacks them as well.
  KELO_RETURN_IF_ERROR(scene.copy(masks.spots, masks.spotsInside));
  return shrinkMask(scene.pool(), scene.at(masks.spotsInside));
}

using LumaCurve = std::array<uint8_t, 256>;

// Tabulates a curve through the given points for all 256 lumas. The half rounds to the nearest
// value, since the cast cuts off. The cast does not clamp, so the points' values have to stay
// within 0 to 255.
LumaCurve lumaCurve(std::initializer_list<PointF> points) {
  LumaCurve curve;
  for (int i = 0; i < 256; ++i) curve[i] = static_cast<uint8_t>(along(points, static_cast<float>(i)) + 0.5f);
  return curve;
}

// Where skin is far from its target in hue and value, what is only partly skin changes its colour along.
int moreOnDoubtfulSkin(const HsvSkin& skin, const SkinColorParam& target) {
  // Nothing up to the least difference, then a square ramp to 0.65 at the most: a hue 21 degrees
  // off is halfway from 12 to 30 and gives 0.65 * 0.25 = 0.1625.
  const auto weight = [](float difference, float least, float most) {
    const float share = std::clamp((std::abs(difference) - least) / (most - least), 0.0f, 1.0f);
    return 0.65f * share * share;
  };
  const float byHue = weight((target.fTargetH - skin.color.h) * 360, 12, 30);
  const float byValue = weight((target.fTargetV - skin.color.v + skin.tune.offsetV) * 100, 25, 40);
  // The smaller of the two counts, so a target far off in hue alone adds nothing. The result is at
  // most 165, in 255ths of the weight.
  return static_cast<int>(std::min(byHue, byValue) * 255);
}

Status makeColorMasks(MaskScene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get color mask");
  // Built on the first call and kept. From luma 159 on, the weight falls until white gets none.
  static const LumaCurve hsvCurve =
      lumaCurve({{159, 255}, {175, 243}, {179, 235}, {189, 204}, {214, 138}, {246, 42}, {255, 0}});
  static const LumaCurve labCurve =
      lumaCurve({{182, 255}, {197, 243}, {202, 233}, {212, 205}, {222, 167}, {230, 128}, {255, 0}});
  SkinMaskSet& masks = scene.frame.masks;
  const BeautyFrame& beauty = scene.frame.beauty;
  const bool inLab = scene.frame.settings().skinColorInLab();
  KELO_RETURN_IF_ERROR(scene.copy(scene.skin, masks.color));
  if (!inLab && beauty.skinColor) {
    const int more = moreOnDoubtfulSkin(*beauty.skinColor, scene.frame.settings().skinColors[0]);
    // In proportion to the weight, so what is no skin stays at 0: with more = 41, a weight of 200
    // becomes 232. The limit of 255 keeps strong weights from wrapping around.
    changeWeights(scene.at(masks.color), [=](int weight) { return std::min(weight + weight * more / 255, 255); });
  }
  KELO_RETURN_IF_ERROR(scene.limit(skinColorTemplate(), masks.color));
  // Copied while still sharp, so that each of the two masks is smoothed once, after the luma has
  // been applied.
  KELO_RETURN_IF_ERROR(scene.copy(masks.color, masks.colorByLuma));
  weighByLuma(scene, inLab ? labCurve : hsvCurve, masks.colorByLuma);
  constexpr int kSoftness = 3;
  KELO_RETURN_IF_ERROR(scene.smooth(masks.color, kSoftness));
  return scene.smooth(masks.colorByLuma, kSoftness);
}

Status makeBlotchMask(MaskScene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get decolor mask");
  OwnedBlock& mask = scene.frame.masks.blotches;
  constexpr int kSoftness = 3;
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.skin, blotchTemplate(), mask));
  fuse(scene.neck, Fuse::kMax, plane(*mask));
  scene.share(mask);
  KELO_RETURN_IF_ERROR(scene.smooth(mask, kSoftness));
  // Comes after the smoothing, which would otherwise spread weight from the skin back into the
  // hair.
  scene.removeHair(mask);
  return {};
}

// Of effects that work on faces alone: each is switched off when there is no clear one.
Status makeTextureMasks(MaskScene& scene) {
  // Points to the members of an effect, its switch and its mask, so that one loop can serve all
  // the effects in the table.
  struct Effect {
    bool SkinSoftenParam::*isOn;
    OwnedBlock SkinMaskSet::*mask;
    const FaceTemplate& (*face)();
    StageTotal time;
  };
  // Static, so that the stages' times outlast the call.
  static constinit Effect effects[] = {
      {&SkinSoftenParam::bUsingDeCoarseTex, &SkinMaskSet::coarseTexture, skinQualityTemplate,
       StageTotal("Get skin coarse texture mask")},
      {&SkinSoftenParam::bUsingDeBlackHead, &SkinMaskSet::blackHeads, blackHeadTemplate,
       StageTotal("Get black head mask")},
      {&SkinSoftenParam::bUsingAddTexture, &SkinMaskSet::addedTexture, detailWeightTemplate,
       StageTotal("_GetCurrentMask_Single AddTexture mask Warp")}};
  SkinSoftenParam& param = scene.frame.param;
  SkinMaskSet& masks = scene.frame.masks;
  // Added texture is made for a face that is alone; with none or several it is switched off before
  // the loop.
  if (scene.faces().size() != 1) param.bUsingAddTexture = false;
  for (auto& [isOn, maskOfEffect, face, time] : effects) {
    if (!(param.*isOn)) continue;
    const StageTimer timer(beautyLog, time);
    OwnedBlock& mask = masks.*maskOfEffect;
    const Status status = scene.draw(face(), mask);
    param.*isOn = status.ok();
    KELO_RETURN_IF_ERROR(unlessForMemory(status));
    KELO_RETURN_IF_ERROR(scene.withoutGlasses(mask));
    KELO_RETURN_IF_ERROR(scene.smooth(plane(*mask), 1));
  }
  // Past this line the mask for added texture is sure to have been drawn. The two steps below read
  // it.
  if (!param.bUsingAddTexture) return {};
  intersect(plane(*masks.addedTexture), plane(*scene.skin));
  fadeInExtremeLight(scene.image(), *masks.addedTexture);
  return {};
}

// Full up to most of its radius; spots that overlap add up.
void addSpot(const Plane& mask, PointF middle, float radius) {
  constexpr float kEdge = 0.2f;
  // The bounds are cut to the mask, so a spot at the border loses its outer part, and one wholly
  // outside leaves the loops empty.
  const auto first = [](float place) { return std::max(static_cast<int>(place), 0); };
  const auto end = [](float place, int size) { return std::min(static_cast<int>(place) + 1, size); };
  for (int y = first(middle.y - radius); y < end(middle.y + radius, mask.height); ++y)
    for (int x = first(middle.x - radius); x < end(middle.x + radius, mask.width); ++x) {
      const float distance = length(PointF{static_cast<float>(x), static_cast<float>(y)} - middle) / radius;
      // Full weight up to 0.8 of the radius, then a smooth fall to 0 at its edge: at 0.9 half is
      // missing, and 1 - 0.25 = 0.75 gives 191. Two such weights at one pixel add up to the limit
      // of 255.
      const float missing = 1 - std::clamp((1 - distance) / kEdge, 0.0f, 1.0f);
      uint8_t& weight = mask.row(y)[x];
      weight = static_cast<uint8_t>(std::min(weight + 255 * (1 - missing * missing), 255.0f));
    }
}

// Soft spots beside nose, mouth, eyes and brows of a face that is alone. Only colours in Lab ask for them.
Status makeBrightenMask(MaskScene& scene) {
  constexpr int kLeftCheekbone = 1, kRightCheekbone = 17;
  constexpr float kClear = 0.6f;
  if (!scene.frame.beauty.skinColorLab) return {};
  OwnedBlock& mask = scene.frame.masks.brighten;
  KELO_RETURN_IF_ERROR(scene.create(mask));
  // Blank before the face is checked, so that an unsuitable face leaves a mask that brightens
  // nothing.
  fillPlane(plane(*mask), 0);
  if (scene.faces().size() != 1) return {};
  const Face& face = scene.faces()[0];
  if (!face.hasIrises() || face.confidence(kNosePart) < kClear || face.confidence(kLipsPart) < kClear) return {};
  // Landmarks are in pixels of the frame. The sides are rounded to even numbers separately, so
  // each needs its own scale.
  const PointF scale = {static_cast<float>(scene.width) / static_cast<float>(scene.image().i32Width),
                        static_cast<float>(scene.height) / static_cast<float>(scene.image().i32Height)};
  const auto at = [&](int point) {
    return PointF{static_cast<float>(face.points[point].x) * scale.x,
                  static_cast<float>(face.points[point].y) * scale.y};
  };
  const float radius = length(at(kRightCheekbone) - at(kLeftCheekbone)) / 10;
  for (const auto& places : {kNoseWings, kMouthCorners, kInnerEyeCorners, kInnerBrows})
    for (int i = 0; i < 2; ++i) addSpot(plane(*mask), at(places[i]), radius);
  constexpr int kSoftness = 5;
  KELO_RETURN_IF_ERROR(scene.smooth(mask, kSoftness));
  OwnedBlock skin;
  // Takes the skin anew instead of reading masks.skin, which makeFineMasks may be writing at this
  // moment. Applied after the smoothing, it trims whatever has spread beyond the skin.
  KELO_RETURN_IF_ERROR(takeSkin(scene, skinTemplate(), skin));
  intersect(plane(*mask), plane(*skin));
  return {};
}

}  // namespace

Status makeSkinMasks(SoftenFrame& frame) {
  if (!frame.param.bUsingSkinMask) return Cause::kNoPixels;
  KELO_TIME_STAGE(beautyLog, "VGetCurrentMask");
  const VImage& image = frame.image();
  MaskScene scene = {.frame = frame, .width = image.i32Width, .height = image.i32Height};
  constexpr int kLongestSide = 1024, kFace = 120, kCoarsest = 3;
  // Halves until the longest side is at most 1024, and then up to a shift of 3 while the largest
  // face keeps at least 120 pixels. For 4000 by 3000 with a face of 1000, the side asks for a
  // shift of 2; the face is then 250, so it goes on to 3, and the masks get 500 by 374.
  int shift = 0;
  while (std::max(image.i32Width, image.i32Height) >> shift > kLongestSide ||
         (shift < kCoarsest && scene.largestFace() >> shift >= 2 * kFace))
    ++shift;
  // Even, as the sides of the NV21 image in which skin is looked for by its colour.
  scene.width = (scene.width >> shift) & ~1, scene.height = (scene.height >> shift) & ~1;
  scene.part = {0, 0, scene.width, scene.height};
  // Has to be done before the builders start, since they all read what it finds.
  KELO_RETURN_IF_ERROR(findSkin(scene));
  constexpr std::array kBuilders = {makeColorMasks, makeFineMasks,    makeCoarseMask,
                                    makeSpotMask,  // the longest first
                                    makeBlotchMask, makeTextureMasks, makeBrightenMask};
  // The builders use the local scene by reference, so they have to be done when parallelFor
  // returns. Its status is that of the whole call.
  return parallelFor(frame.beauty.threads, static_cast<int>(kBuilders.size()),
                     [&](int i) { return kBuilders[i](scene); });
}

}  // namespace kelo
