#include "engines/face_beauty/stereo/shading.h"

#include <algorithm>
#include <cmath>
#include <optional>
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
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x)
      if (mask.row(y)[x]) visit(x, y, mask.row(y)[x]);
}

// In the light of light skin.
Yuv colorAt(const CoarseFace& face, int x, int y) {
  const auto chroma = [&](ConstPlane samples) { return (samples.row(y)[x] - 128.0f) * face.gain + 128; };
  return {face.pixels.y.row(y)[x] * face.gain, chroma(face.pixels.u), chroma(face.pixels.v)};
}

void setColor(const CoarseFace& face, int x, int y, const Yuv& color) {
  const auto chroma = [&](float value) { return toByte((value - 128) / face.gain + 128); };
  face.pixels.y.row(y)[x] = toByte(color.y / face.gain);
  face.pixels.u.row(y)[x] = chroma(color.u);
  face.pixels.v.row(y)[x] = chroma(color.v);
}

// The mean skin under a mask, a little darker. None where it is all in the dark.
std::optional<Bgr> meanUnder(const CoarseFace& face, ConstPlane mask) {
  constexpr float kLit = 80, kDarker = 0.9f;
  Yuv sum = {};
  float weights = 0;
  forMask(mask, [&](int x, int y, uint8_t weight) {
    const Yuv color = colorAt(face, x, y);
    if (color.y < kLit) return;
    weights += weight;
    sum = {sum.y + color.y * weight, sum.u + color.u * weight, sum.v + color.v * weight};
  });
  if (weights == 0) return std::nullopt;
  return toBgr({kDarker * sum.y / weights, sum.u / weights, sum.v / weights});
}

// Deeper than the skin, and warmer the more colour it has.
Bgr shadowOn(const Bgr& skin) {
  const auto [least, most] = std::minmax({skin.b, skin.g, skin.r});
  const float deeper = std::clamp((most - least) * 0.75f, 5.0f, 30.0f);
  return {skin.b - deeper, skin.g - deeper, skin.r - 0.55f * deeper};
}

// Lifted towards white. Red, which is first to reach its end, is taken to be as strong as in light skin.
Bgr highlightOn(const Bgr& skin) {
  constexpr float kRedOfLuma = 1.2f;
  const float luma = toYuv(skin).y;
  const float lift = along({{140, 0.85f}, {150, 1}}, luma) * std::max(255 - kRedOfLuma * luma, 0.0f) * 7 / 6;
  return {skin.b + lift, skin.g + lift, skin.r + lift};
}

void followModel(const CoarseFace& face, float strength) {
  const ConstPlane light = face.masks[kModelLight];
  forMask(face.masks[kModelRegion], [&](int x, int y, uint8_t weight) {
    Yuv color = colorAt(face, x, y);
    const float share = strength * along({{94, 0}, {141, 1}, {182, 1}, {232, 0}}, color.y) * weight / 255;
    if (share == 0) return;
    color.y += share * (light.row(y)[x] - color.y);
    setColor(face, x, y, color);
  });
}

void darken(const CoarseFace& face, float strength) {
  const std::optional<Bgr> mean = meanUnder(face, face.masks[kShadow]);
  if (!mean) return;
  const Bgr shadow = shadowOn(*mean);
  forMask(face.masks[kShadow], [&](int x, int y, uint8_t weight) {
    const Yuv color = colorAt(face, x, y);
    const float share =
        strength * weight / 255 * along({{150, 0.5f}, {170, 1}, {180, 1}, {205, 0.6f}, {215, 0.3f}}, color.y);
    const Bgr skin = toBgr(color);
    const auto tinted = [=](float from, float to) { return from + share * std::min(to - from, 0.0f); };
    setColor(face, x, y, toYuv({tinted(skin.b, shadow.b), tinted(skin.g, shadow.g), tinted(skin.r, shadow.r)}));
  });
}

// Nothing gets more than the face's mean skin does, so that freckles keep their contrast.
void lighten(const CoarseFace& face, float strength) {
  const std::optional<Bgr> mean = meanUnder(face, face.masks[kHighlight]);
  if (!mean) return;
  const Bgr highlight = highlightOn(*mean);
  forMask(face.masks[kHighlight], [&](int x, int y, uint8_t weight) {
    const Yuv color = colorAt(face, x, y);
    const float share = strength * weight / 255 * along({{75, 0}, {85, 0.8f}, {150, 1}}, color.y);
    const Bgr skin = toBgr(color);
    const auto tinted = [=](float from, float usual, float to) {
      return from + share * std::clamp(to - from, 0.0f, to - usual);
    };
    setColor(face, x, y,
             toYuv({tinted(skin.b, mean->b, highlight.b), tinted(skin.g, mean->g, highlight.g),
                    tinted(skin.r, mean->r, highlight.r)}));
  });
}

// 255 on flat skin, 0 around edges.
Status findFlatSkin(void* pool, Threads threads, ConstPlane level, Plane flat) {
  constexpr int kRadius = 3;
  Status status = smoothBox(pool, threads, level, flat, kRadius, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  std::array<uint8_t, 256> ofContrast, ofMean;
  for (int i = 0; i < 256; ++i) {
    const auto value = static_cast<float>(i);
    ofContrast[i] = toByte(255 - 5 * 255 * value / (value + 32));
    ofMean[i] = toByte(along({{94, 0}, {179, 255}}, value));
  }
  for (int y = 0; y < level.height; ++y)
    for (int x = 0; x < level.width; ++x) flat.row(y)[x] = ofContrast[std::abs(flat.row(y)[x] - level.row(y)[x])];
  status = smoothBox(pool, threads, flat, flat, kRadius, Quotient::kRounded);
  for (int y = 0; y < level.height; ++y)
    for (int x = 0; x < level.width; ++x) flat.row(y)[x] = ofMean[flat.row(y)[x]];
  return status;
}

}  // namespace

NoseLight noseLight(const CoarseFace& face) {
  constexpr int kRidge = 190;  // in the model's light
  float sum = 0, count = 0, ridgeSum = 0, ridgeCount = 0;
  forMask(face.masks[kModelRegion], [&](int x, int y, uint8_t) {
    const float luma = colorAt(face, x, y).y;
    sum += luma, ++count;
    if (face.masks[kModelLight].row(y)[x] >= kRidge) ridgeSum += luma, ++ridgeCount;
  });
  return {sum / std::max(count, 1.0f), ridgeSum / std::max(ridgeCount, 1.0f)};
}

void shade(const CoarseFace& face, const Shading& shading) {
  KELO_TIME_STAGE(beautyLog, "_FacialMerge_ROI_VMergeTemplSL_Base");
  if (shading.model > 0) followModel(face, shading.model);
  if (shading.shadow > 0) darken(face, shading.shadow);
  if (shading.highlight > 0) lighten(face, shading.highlight);
}

Status calmDetail(void* pool, Threads threads, ConstPlane coarser, const VBLK& weights, float strength, Plane level) {
  KELO_TIME_STAGE(beautyLog, "_FacialMerge_ROI_VMergeByModel_Laplacian");
  OwnedBlock flat;
  Status status = flat.create(pool, level.width, level.height);
  if (status.ok()) status = findFlatSkin(pool, threads, level, plane(*flat));
  KELO_RETURN_IF_ERROR(status);
  parallelRows(threads, level.height, 1, [&](int first, int end) {
    MaskRows rows(weights, {.width = level.width, .frameWidth = level.width, .frameHeight = level.height});
    std::vector<uint8_t> smooth(level.width);
    for (int y = first; y < end; ++y) {
      const uint8_t* weight = rows.row(y);
      if (!weight) continue;
      expandRow(coarser, y, 0, level.width, smooth.data());
      const uint8_t* isFlat = plane(*flat).row(y);
      uint8_t* row = level.row(y);
      for (int x = 0; x < level.width; ++x) {
        const float share = strength * static_cast<float>(weight[x] * isFlat[x]) / (255 * 255);
        row[x] = toByte(row[x] + share * static_cast<float>(smooth[x] - row[x]));
      }
    }
  });
  return {};
}

}  // namespace kelo
