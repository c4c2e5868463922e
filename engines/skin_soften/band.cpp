#include "engines/skin_soften/band.h"

#include <algorithm>

#include "engines/skin_soften/light/spots.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/filters/nonlocal_means.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

constexpr int kChromaLevel = 1;

const VBLK& skinMask(const SoftenFrame& frame, int level) {
  return level < frame.param.customPyramid / 2 ? *frame.masks.mskSkin : *frame.masks.mskSkinL;
}

// Lays a changed copy over a window as far as the mask says.
void VBlendBlkByMask(const Plane& changed, const VBLK& mask, const LevelWindow& window) {
  MaskRows weights(mask, window);
  for (int y = 0; y < window.pixels.height; ++y) {
    const uint8_t* weight = weights.row(y);
    if (!weight) continue;
    const uint8_t* from = changed.row(y);
    uint8_t* to = window.pixels.row(y);
    for (int x = 0; x < window.pixels.width; ++x)
      to[x] = static_cast<uint8_t>(((255 - weight[x]) * to[x] + weight[x] * from[x] + 127) / 255);
  }
}

// Runs change(copy) on a copy of the window, which then replaces it as far as the mask says.
template <class Change>
Status changeUnder(void* pool, const VBLK& mask, const LevelWindow& window, Change&& change) {
  OwnedBlock memory;
  Status status = memory.create(pool, window.pixels.width, window.pixels.height);
  if (!status.ok()) return status;
  LevelWindow copy = window;
  copy.pixels = plane(*memory);
  copyPlane<uint8_t>(window.pixels, copy.pixels);
  status = change(copy);
  if (status.ok()) VBlendBlkByMask(copy.pixels, mask, window);
  return status;
}

// Dark details fade, bright ones stay.
void fadeBlackHeads(const VBLK& mask, int level, const LevelWindow& details) {
  constexpr std::array kStrength = {0, 50, 90, 50};  // percent
  if (level >= static_cast<int>(kStrength.size()) || kStrength[level] == 0) return;
  MaskRows weights(mask, details);
  for (int y = 0; y < details.pixels.height; ++y) {
    const uint8_t* weight = weights.row(y);
    if (!weight) continue;
    auto* row = reinterpret_cast<int8_t*>(details.pixels.row(y));
    for (int x = 0; x < details.pixels.width; ++x)
      row[x] = static_cast<int8_t>(row[x] * (25500 - (row[x] < 0 ? kStrength[level] * weight[x] : 0)) / 25500);
  }
}

}  // namespace

Status SoftenBand::evenLight(const SoftenFrame& frame, int level) {
  if (frame.param.cfLevel[level] < 1) return {};
  constexpr int kReach = 12;  // rows of the neighbours that count
  const LevelWindow own = luma_.window(level);
  const LevelWindow window = own.grown(0, std::min(kReach, own.margin));
  return changeUnder(frame.pool(), skinMask(frame, level), window, [&](const LevelWindow& copy) {
    return CFLightCurvePorcess(frame.pool(), copy, *frame.masks.mskCF, *frame.masks.mskCFInside, frame.curves,
                               frame.param.cfLevel[level]);
  });
}

Status SoftenBand::processColors(const SoftenFrame& frame, const SoftenColors& colors, int level) {
  if (!(colors.levels() >> level & 1)) return {};
  const int reach =
      level == kChromaLevel ? 0 : std::min(2 * frame.param.deColorBlockRadius[level], luma_.window(level).margin);
  const LevelWindow window = luma_.window(level).grown(0, reach);
  return colors.process(
      frame, level, window,
      {window.pixels, u_.window(level).grown(0, reach).pixels, v_.window(level).grown(0, reach).pixels});
}

Status SoftenBand::filter(const SoftenFrame& frame, int level) {
  const SkinSoftenParam& param = frame.param;
  const LevelWindow own = luma_.window(level);
  const VBLK& mask = skinMask(frame, level);
  if (const SoftenFilter type = param.filterType[level]; param.softenLevel[level] > 0 && type != SoftenFilter::kNone) {
    const bool searchesAll = type == SoftenFilter::kNL4 || type == SoftenFilter::kNL8;
    const NonLocalMeans how = {
        .search = searchesAll ? NonLocalMeans::Search::kAll : NonLocalMeans::Search::kOutward,
        .blockSize = type == SoftenFilter::kNL4 || type == SoftenFilter::kSNL4 ? 4 : 8,
        .radius = param.radius[level],
        .distanceScale = 100 - param.noiseLevel[level] * 99 / 100,
        .keep = 100 - param.softenLevel[level],
    };
    const int margin = own.margin;
    const VRECT region = {margin, margin, margin + own.pixels.width, margin + own.pixels.height};
    if (const Status status =
            filterNonLocal(frame.pool(), {}, own.grown(margin, margin).pixels, region, how, &mask, own.top);
        !status.ok())
      return status;
  }
  const int radius = param.guideRadius[level], strength = param.guideLevel[level];
  if (radius < 1 || strength < 1) return {};
  constexpr int kSmallest = 33;  // sides of windows that are worth a coarser filter
  const LevelWindow window = own.grown(0, std::min(radius, own.margin));
  const bool isSmall = radius < 3 || std::min(own.pixels.width, own.pixels.height) < kSmallest;
  const GuidedFilter how = {2 * radius, isSmall ? 1 : radius / 3, static_cast<float>(strength) * 1e-5f};
  return changeUnder(frame.pool(), mask, window,
                     [&](const LevelWindow& copy) { return filterGuided({}, copy.pixels, copy.pixels, how); });
}

Status SoftenBand::soften(const SoftenFrame& frame, const SoftenColors& colors, int top, int bottom) {
  const VImage& image = frame.image();
  const SkinSoftenParam& param = frame.param;
  place_ = {top, bottom, image.i32Width, image.i32Height, param.customPyramid};
  hasChroma_ = colors.levels() != 0;

  Status status = luma_.read(frame.pool(), place_, plane(image, 0), 1, 0);
  const Plane chroma = plane(image, 1);
  if (hasChroma_ && status.ok()) status = v_.read(frame.pool(), place_, chroma, 2, kChromaLevel);
  if (hasChroma_ && status.ok())
    status =
        u_.read(frame.pool(), place_, {chroma.data + 1, chroma.width, chroma.height, chroma.pitch}, 2, kChromaLevel);
  if (!status.ok()) return status;

  const int coarsest = param.customPyramid - 1;
  for (int i = 0; i < coarsest; ++i) {
    luma_.split(i);
    if (param.bUsingDeBlackHead) fadeBlackHeads(*frame.masks.mskBlackHead, i, luma_.window(i));
    if (hasChroma_ && i >= kChromaLevel) u_.split(i), v_.split(i);
  }
  for (int i = coarsest; i >= 0 && status.ok(); --i) {
    if (i < coarsest) {
      luma_.join(i);
      if (hasChroma_ && i >= kChromaLevel) u_.join(i), v_.join(i);
    }
    status = evenLight(frame, i);
    if (status.ok()) status = processColors(frame, colors, i);
    if (status.ok()) status = filter(frame, i);
  }
  return status;
}

void SoftenBand::write(const VImage& image) const {
  copyPlane<uint8_t>(luma_.window(0).pixels, plane(image, 0).rows(place_.top, place_.bottom));
  if (!hasChroma_) return;
  const Plane chroma = plane(image, 1).rows(place_.top / 2, place_.bottom / 2);
  const Plane u = u_.window(kChromaLevel).pixels, v = v_.window(kChromaLevel).pixels;
  for (int y = 0; y < chroma.height; ++y) {
    uint8_t* __restrict row = chroma.row(y);
    const uint8_t *us = u.row(y), *vs = v.row(y);
    for (int x = 0; x < chroma.width / 2; ++x) row[2 * x] = vs[x], row[2 * x + 1] = us[x];
  }
}

}  // namespace kelo
