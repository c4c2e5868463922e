/*
 * Shades a small copy of a face in place, steered by the masks that lie over it. The caller first
 * lets noseLight measure the untouched nose and turns the result into the strengths that shade
 * takes. shade then pulls the nose's luma towards a drawn model, darkens under one mask and
 * lightens under another, with tints made from the face's own mean colours. findFlatSkin and
 * calmDetail work on finer luma levels: the first yields weights for flat skin, the second uses
 * them to weaken texture there.
 */
#include "engines/face_beauty/stereo/shading.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engines/face_beauty/common/beauty_log.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/color/color_model.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/filters/pyramid.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// Calls visit(x, y, weight) where a mask has any.
template <class Visit>
void forMask(ConstPlane mask, Visit&& visit) {
  // Each pixel is visited once at most, so the visitors below can change the planes in place.
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x)
      if (mask.row(y)[x]) visit(x, y, mask.row(y)[x]);
}

Yuv colorAt(const CoarseFace& face, int x, int y) {
  const auto [luma, u, v] = face.pixels;
  return {static_cast<float>(luma.row(y)[x]), static_cast<float>(u.row(y)[x]), static_cast<float>(v.row(y)[x])};
}

void setColor(const CoarseFace& face, int x, int y, const Yuv& color) {
  face.pixels.y.row(y)[x] = toByte(color.y);
  face.pixels.u.row(y)[x] = toByte(color.u);
  face.pixels.v.row(y)[x] = toByte(color.v);
}

// The mean skin under a mask, a little darker. None where it is all in the dark.
std::optional<Bgr> meanUnder(const CoarseFace& face, ConstPlane mask) {
  constexpr float kLit = 80, kDarker = 0.9f;
  Yuv sum = {};
  float weights = 0;
  forMask(mask, [&](int x, int y, uint8_t weight) {
    const Yuv color = colorAt(face, x, y);
    // A pixel too dark to count adds nothing to the weights either, so it doesn't drag the mean
    // down.
    if (color.y < kLit) return;
    weights += weight;
    sum = {sum.y + color.y * weight, sum.u + color.u * weight, sum.v + color.v * weight};
  });
  // An empty mask ends here too, before a division by 0, and shade then leaves out the step that
  // needs this colour.
  if (weights == 0) return std::nullopt;
  return toBgr({kDarker * sum.y / weights, sum.u / weights, sum.v / weights});
}

// Deeper than the skin, and warmer the more colour it has.
Bgr shadowOn(const Bgr& skin) {
  const auto [least, most] = std::minmax({skin.b, skin.g, skin.r});
  // Skin of b 120, g 150, r 200 has a spread of 80, and 60 is cut to 30: the shadow is 90, 120,
  // 183.5. Red loses least, which makes it warmer.
  const float deeper = std::clamp((most - least) * 0.75f, 5.0f, 30.0f);
  return {skin.b - deeper, skin.g - deeper, skin.r - 0.55f * deeper};
}

// Lifted towards white, and brought nearer to it once more.
Bgr highlightOn(const Bgr& skin) {
  // The lift is the room that the strongest channel has left, so at a factor of 1 that channel
  // lands on 255 exactly. With 120, 150, 200 the lift is 55, and blue goes to 175 and then to
  // 188.3.
  const float lift = along({{140, 0.85f}, {150, 1}}, toYuv(skin).y) * (255 - std::max({skin.b, skin.g, skin.r}));
  const auto lit = [=](float value) { return value + lift + (255 - value - lift) / 6; };
  return {lit(skin.b), lit(skin.g), lit(skin.r)};
}

void followModel(const CoarseFace& face, float strength) {
  KELO_TIME_STAGE(beautyLog, "_FacialMerge_ROI_VMergeByModel_Base");
  const ConstPlane light = face.masks[kModelLight];
  forMask(face.masks[kModelRegion], [&](int x, int y, uint8_t weight) {
    Yuv color = colorAt(face, x, y);
    // The product starts with a float, so weight / 255 isn't cut to 0 by integer division. Luma at
    // 94 or 232 isn't moved at all, and from 141 to 182 it moves most.
    const float share = strength * along({{94, 0}, {141, 1}, {182, 1}, {232, 0}}, color.y) * weight / 255;
    if (share == 0) return;
    color.y += share * (light.row(y)[x] - color.y);
    setColor(face, x, y, color);
  });
}

void darken(const CoarseFace& face, const Bgr& shadow, float strength) {
  KELO_TIME_STAGE(beautyLog, "_FacialMerge_MergeImg_RGB_S");
  forMask(face.masks[kShadow], [&](int x, int y, uint8_t weight) {
    const Yuv color = colorAt(face, x, y);
    const float share = strength * weight / 255 *
                        along({{150, 0.5f}, {170, 1}, {180, 1}, {193, 0.89f}, {205, 0.6f}, {215, 0.3f}}, color.y);
    const Bgr skin = toBgr(color);
    // A channel that is already darker than the shadow keeps its value. At a share of 0.5 and a
    // target of 180, 200 becomes 190 and 170 stays.
    const auto tinted = [=](float from, float to) { return from + share * std::min(to - from, 0.0f); };
    setColor(face, x, y, toYuv({tinted(skin.b, shadow.b), tinted(skin.g, shadow.g), tinted(skin.r, shadow.r)}));
  });
}

// What shines already stays as light as it is.
void lighten(const CoarseFace& face, const Bgr& highlight, float strength) {
  KELO_TIME_STAGE(beautyLog, "_FacialMerge_ROI_MergeImg_RGB_L");
  forMask(face.masks[kHighlight], [&](int x, int y, uint8_t weight) {
    const Yuv color = colorAt(face, x, y);
    const float share = strength * weight / 255 * along({{75, 0}, {85, 0.8f}, {150, 1}}, color.y);
    const Bgr skin = toBgr(color);
    const auto tinted = [=](float from, float to) { return from + share * std::max(to - from, 0.0f); };
    setColor(face, x, y,
             toYuv({tinted(skin.b, highlight.b), tinted(skin.g, highlight.g), tinted(skin.r, highlight.r)}));
  });
}

// From 255 at 0 towards 255 * (1 - steepness), with half of the way done at `half`.
uint8_t falling(float value, float steepness, float half) {
  // Past `half` a steepness above 2 would go below 0, so the tables in findFlatSkin rely on toByte
  // to stop there.
  return toByte(255 - steepness * 255 * value / (value + half));
}

}  // namespace

NoseLight noseLight(const CoarseFace& face) {
  KELO_TIME_STAGE(beautyLog, "FacialStereoPyramid_GetFacialAdaptiveZoom");
  constexpr int kRidge = 190;  // in the model's light
  float sum = 0, count = 0, ridgeSum = 0, ridgeCount = 0;
  // The weight is ignored: the faint rim of the region counts as much as its middle.
  forMask(face.masks[kModelRegion], [&](int x, int y, uint8_t) {
    const float luma = face.pixels.y.row(y)[x];
    sum += luma, ++count;
    // The comma keeps the sum and its count under the same condition.
    if (face.masks[kModelLight].row(y)[x] >= kRidge) ridgeSum += luma, ++ridgeCount;
  });
  NoseLight light;
  if (count > 0) light.whole = sum / count;
  if (ridgeCount > 0) light.ridge = ridgeSum / ridgeCount;
  return light;
}

void shade(const CoarseFace& face, const Shading& shading) {
  KELO_TIME_STAGE(beautyLog, "_FacialMerge_ROI_VMergeTemplSL_Base");
  // Both means are taken before any step writes, or the tints would come from skin that is already
  // shaded. The steps themselves build on each other's pixels.
  const std::optional<Bgr> dim = meanUnder(face, face.masks[kShadow]), lit = meanUnder(face, face.masks[kHighlight]);
  if (shading.model > 0) followModel(face, shading.model);
  if (dim && shading.shadow > 0) darken(face, shadowOn(*dim), shading.shadow);
  if (lit && shading.highlight > 0) lighten(face, highlightOn(*lit), shading.highlight);
}

Status findFlatSkin(void* pool, Threads threads, ConstPlane luma, const VBLK& region, OwnedBlock& flat) {
  KELO_TIME_STAGE(beautyLog, "_FacialMerge_ROI_VFacialBlkEdgeProtect_Src");
  constexpr int kRadius = 3;
  OwnedBlock inRegion;
  Status status = flat.create(pool, luma.width, luma.height);
  if (status.ok()) status = inRegion.create(pool, luma.width, luma.height);
  // `flat` serves as scratch space first: it holds the local mean, then the contrast weights, and
  // the result last.
  if (status.ok()) status = smoothBox(pool, threads, luma, plane(*flat), kRadius, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  std::array<uint8_t, 256> ofContrast, ofMean;
  for (int i = 0; i < 256; ++i) {
    const auto value = static_cast<float>(i);
    // Contrast 0 gives 255, 4 gives about 113, and from 8 on nothing is left.
    ofContrast[i] = falling(value, 5, 32);
    // Two falling curves make a rising one: a mean weight up to about 94 gives 0, and one from 180
    // on gives 255.
    ofMean[i] = falling(falling(value, 2, 180), 2, 80);
  }
  const Plane weights = plane(*flat);
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) weights.row(y)[x] = ofContrast[std::abs(weights.row(y)[x] - luma.row(y)[x])];
  // Averaging the weights lets an edge lower those of its neighbours, so the skin right beside it
  // is kept as well.
  status = smoothBox(pool, threads, weights, weights, kRadius, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  copyWeights(region, {.width = luma.width, .frameWidth = luma.width, .frameHeight = luma.height}, plane(*inRegion));
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x)
      weights.row(y)[x] = static_cast<uint8_t>(ofMean[weights.row(y)[x]] * plane(*inRegion).row(y)[x] / 255);
  return {};
}

// Moves each pixel towards the enlarged coarser level: 172 over a smooth 168, at strength 0.6 and
// weight 255, goes to 169.6. Levels must be done from fine to coarse, so that `coarser` still has
// its own detail when it is compared with.
void calmDetail(Threads threads, ConstPlane coarser, const VBLK& weights, float strength, Plane level) {
  KELO_TIME_STAGE(beautyLog, "_FacialMerge_ROI_VMergeByModel_Laplacian");
  parallelRows(threads, level.height, 1, [&](int first, int end) {
    // The row reader and the buffer belong to one strip of rows, so threads share nothing that
    // they write.
    MaskRows rows(weights, {.width = level.width, .frameWidth = level.width, .frameHeight = level.height});
    std::vector<uint8_t> smooth(level.width);
    for (int y = first; y < end; ++y) {
      const uint8_t* weight = rows.row(y);
      // No weights in this row, so it stays as it is and needn't be enlarged.
      if (!weight) continue;
      expandRow(coarser, y, 0, level.width, smooth.data());
      uint8_t* row = level.row(y);
      for (int x = 0; x < level.width; ++x)
        row[x] = toByte(row[x] + strength * weight[x] / 255 * static_cast<float>(smooth[x] - row[x]));
    }
  });
}

}  // namespace kelo
