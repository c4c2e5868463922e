/*
 * Evens out coarse skin texture in the luma, and changes single details by pressing bright dots
 * and adding grain. evenCoarseTexture measures how rough each neighbourhood is and moves pixels
 * only where texture, skin, quality and luma weight all agree. findAreasWithoutEdges makes a map
 * that is full on even areas and 0 near edges. Means and maps are finished before any pixel is
 * changed, so the luma can be altered in place.
 */
#include "engines/face_beauty/soften/light/texture.h"

#include <cmath>
#include <cstdlib>

#include "engines/face_beauty/soften/light/spots.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

constexpr int kReach = 3;

// How much a difference to the neighbourhood counts as coarse texture.
uint8_t textureOf(int difference) {
  constexpr int kCoarse = 10;
  // A difference of 6 gives 255 / e, cut to 93, and none gives 20, which is still below the 53
  // where evenCoarseTexture starts to act.
  return difference >= kCoarse ? 255 : static_cast<uint8_t>(std::exp((difference - kCoarse) / 4.0) * 255);
}

// Lifts what is darker than its neighbourhood, and lowers the rest a little: more in bright skin.
float evened(int value, int mean) {
  constexpr float kLift = 24;
  const float lowering = along({{132, 7}, {188, 9}, {255, 20}}, static_cast<float>(value));
  // For value 132, a mean of 147 has the weight 206 and gives 132 - 7 + 19.4 = 144.4; a mean of
  // 117 has the weight 45 and gives 129.2.
  const float weight = spotCurve()[std::clamp(value - mean, -128, 127) + 128];
  return static_cast<float>(value) - lowering + kLift * weight / 255;
}

// One of 64 steps around 0, scattered over the frame.
int grainAt(int x, int y) {
  // Depends on the place alone, so the pattern repeats exactly on each call. The unsigned products
  // may wrap, and the top 6 bits give -32 to 31.
  uint32_t hash = static_cast<uint32_t>(x) * 0x9E3779B1u ^ static_cast<uint32_t>(y) * 0x85EBCA77u;
  hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
  return static_cast<int>(hash >> 26) - 32;
}

}  // namespace

Status evenCoarseTexture(void* pool, const LevelWindow& window, const VBLK& skin, const VBLK& quality,
                         std::span<const uint8_t, 256> lumaWeights) {
  const Plane luma = window.pixels;
  OwnedBlock meanBlock, textureBlock;
  Status status = meanBlock.create(pool, luma.width, luma.height);
  if (status.ok()) status = textureBlock.create(pool, luma.width, luma.height);
  const Plane means = plane(*meanBlock), texture = plane(*textureBlock);
  if (status.ok()) status = smoothBox(pool, {}, luma, means, kReach, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) texture.row(y)[x] = textureOf(std::abs(luma.row(y)[x] - means.row(y)[x]));
  // The second box reaches 3 pixels beyond the first, so a pixel's texture depends on luma up to 6
  // away.
  status = smoothBox(pool, {}, texture, texture, kReach, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);

  MaskRows skinRows(skin, window), qualityRows(quality, window);
  for (int y = 0; y < luma.height; ++y) {
    const uint8_t *skins = skinRows.row(y), *qualities = qualityRows.row(y);
    if (!skins || !qualities) continue;
    uint8_t* row = luma.row(y);
    for (int x = 0; x < luma.width; ++x) {
      constexpr float kSmoothing = 30 / 256.0f;
      const float coarse = along({{53, 0}, {74, 32}, {99, 99}, {137, 218}, {155, 255}}, texture.row(y)[x]) / 255;
      // The three bytes multiply to at most 255 cubed, which fits an int. Any of them at 0 leaves
      // the pixel alone.
      const float weight =
          coarse * static_cast<float>(skins[x] * qualities[x] * lumaWeights[row[x]]) / (255.0f * 255 * 255);
      if (weight <= 0) continue;
      const auto value = static_cast<float>(row[x]), mean = static_cast<float>(means.row(y)[x]);
      const float smoothed = value + weight * kSmoothing * (mean - value);
      // With weight 1, value 132 and mean 147, smoothing gives 133.8 and the evening adds 12.4, so
      // the pixel becomes 146.
      const float wanted = smoothed + weight * (evened(row[x], means.row(y)[x]) - value);
      row[x] = static_cast<uint8_t>(std::clamp(wanted + 0.5f, 0.0f, 255.0f));
    }
  }
  return {};
}

int TextureChange::operator()(int detail, float weight, int x, int y) const {
  const auto value = static_cast<float>(detail);
  // Bright dots end just above the skin, small differences grow.
  const float calm = detail <= 0 ? value : detail <= 4 ? 1.3f * value : value / (value - 2);
  const float pressed = value + press_ * weight * (calm - value);
  // Grain goes only where the detail was small before pressing. With weight 0 both shares vanish
  // and the detail comes back unchanged.
  const float share = std::abs(detail) <= 3 ? add_ * weight : 0;
  const float grain = 0.2f * value + 0.06f * static_cast<float>(grainAt(x, y));
  return static_cast<int>(std::lround((1 - share) * pressed + share * grain));
}

Status findAreasWithoutEdges(void* pool, ConstPlane luma, OwnedBlock& flat) {
  constexpr uint8_t kFlatness[] = {255, 216, 180, 145, 113, 82, 53, 26};  // by the difference to the neighbourhood
  Status status = flat.create(pool, luma.width, luma.height);
  const Plane map = plane(*flat);
  if (status.ok()) status = smoothBox(pool, {}, luma, map, 7, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  for (int y = 0; y < map.height; ++y)
    for (int x = 0; x < map.width; ++x) {
      const size_t difference = std::abs(map.row(y)[x] - luma.row(y)[x]);
      // The map holds the means until here and is replaced pixel by pixel. A difference of 8 or
      // more gives 0.
      map.row(y)[x] = difference < std::size(kFlatness) ? kFlatness[difference] : 0;
    }
  // Beside a step from 50 to 150, the pixel 7 columns before it has one bright column of 15: mean
  // 57, difference 7, flatness 26. This box carries such low values 5 pixels further, and the
  // curve below turns up to 94 into 0 and 180 or more into 255.
  status = smoothBox(pool, {}, map, map, 5, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  for (int y = 0; y < map.height; ++y)
    for (int x = 0; x < map.width; ++x)
      map.row(y)[x] = static_cast<uint8_t>(along({{94, 0}, {110, 33}, {140, 109}, {180, 255}}, map.row(y)[x]));
  return {};
}

}  // namespace kelo
