#include "engines/skin_soften/band.h"

#include <algorithm>

#include "imagelib/filters/pyramid.h"
#include "imagelib/resize/mask_rows.h"
#include "kelo/filters.h"
#include "kelo/masks.h"

namespace kelo {
namespace {

constexpr int kUnchangedGain = 256;

const VBLK& skinMask(const SkinMaskSet& masks, int level, int count) { return level < count / 2 ? *masks.mskSkin : *masks.mskSkinL; }

int sizeAt(int size, int level) { return (size + (1 << level) - 1) >> level; }

// Lays a filtered copy over a window as far as the mask says.
void VBlendBlkByMask(const VBLK& filtered, const VBLK& mask, const LevelWindow& window) {
  MaskRows weights(mask, window);
  for (int y = 0; y < window.pixels.height; ++y) {
    const uint8_t* weight = weights.row(y);
    if (!weight) continue;
    const uint8_t* from = plane(filtered).row(y);
    uint8_t* to = window.pixels.row(y);
    for (int x = 0; x < window.pixels.width; ++x)
      to[x] = static_cast<uint8_t>(((255 - weight[x]) * to[x] + weight[x] * from[x] + 127) / 255);
  }
}

VBLK block(const Plane& pixels) {
  return {pixels.data, static_cast<int32_t>(pixels.pitch), pixels.width, pixels.height};
}

Status guide(void* pool, const LevelWindow& window, int radius, int level, const VBLK& mask) {
  constexpr int kSmallest = 33;  // sides of windows that are worth a coarser filter
  const auto& [data, width, height, pitch] = window.pixels;
  const int factor = radius < 3 || width < kSmallest || height < kSmallest ? 1 : radius / 3;
  OwnedBlock filtered;
  if (const Status status = filtered.create(pool, width, height); !status.ok()) return status;
  const VBLK own = block(window.pixels);
  const VImage source = VBlk2Img(&own);
  VImage target = VBlk2Img(filtered.get());
  if (const Status status = statusOf(VGuidedfilter(&source, &source, &target, 2 * radius, factor, level * 1e-5f));
      !status.ok())
    return status;
  VBlendBlkByMask(*filtered, mask, window);
  return {};
}

}  // namespace

LevelWindow SoftenBand::window(int level) const {
  const Plane block = plane(*levels_[level]);
  const int margin = margin_ >> level;
  return {.pixels = block.part(margin, margin, block.width - 2 * margin, block.height - 2 * margin),
          .top = sizeAt(top_, level),
          .frameWidth = sizeAt(width_, level),
          .frameHeight = sizeAt(height_, level),
          .margin = margin};
}

Status SoftenBand::read(const SoftenFrame& frame) {
  const int height = bottom_ - top_ + 2 * margin_;
  for (int i = 0; i < count_; ++i)
    if (const Status status = levels_[i].create(frame.pool(), sizeAt(width_ + 2 * margin_, i), sizeAt(height, i));
        !status.ok())
      return status;
  const int first = std::max(top_ - margin_, 0), end = std::min(bottom_ + margin_, height_);
  const Plane source = plane(frame.image()).rows(first, end);
  const VBLK rows = block(source);
  const int32_t mirrored[] = {margin_, margin_ - (top_ - first), margin_, margin_ - (end - bottom_)};
  return statusOf(VBlkExpand_Mirror_Ext(levels_[0].get(), &rows, mirrored));
}

// Dark details fade, bright ones stay.
void SoftenBand::fadeBlackHeads(const VBLK& mask, int level) {
  constexpr std::array kStrength = {0, 50, 90, 50};  // percent
  if (level >= static_cast<int>(kStrength.size()) || kStrength[level] == 0) return;
  const LevelWindow details = window(level);
  MaskRows weights(mask, details);
  for (int y = 0; y < details.pixels.height; ++y) {
    const uint8_t* weight = weights.row(y);
    if (!weight) continue;
    auto* row = reinterpret_cast<int8_t*>(details.pixels.row(y));
    for (int x = 0; x < details.pixels.width; ++x)
      row[x] = static_cast<int8_t>(row[x] * (25500 - (row[x] < 0 ? kStrength[level] * weight[x] : 0)) / 25500);
  }
}

Status SoftenBand::analyse(const SoftenFrame& frame) {
  const SkinSoftenParam& param = frame.param;
  for (int i = 0; i + 1 < count_; ++i) {
    const Plane details = plane(*levels_[i]);
    kelo::analyse(details, details, plane(*levels_[i + 1]), kUnchangedGain, Expansion::kOneStep);
    if (param.bUsingDeBlackHead && frame.masks.mskBlackHead->pu8Data) fadeBlackHeads(*frame.masks.mskBlackHead, i);
  }
  return {};
}

Status SoftenBand::rebuild(const SoftenFrame& frame, int level) {
  if (level + 1 < count_) {
    const Plane details = plane(*levels_[level]);
    for (int y = 0; y < details.height; ++y)
      addExpansion(plane(*levels_[level + 1]), y, 0, details.width, details.row(y));
  }

  const SkinSoftenParam& param = frame.param;
  const LevelWindow own = window(level);
  const VBLK& mask = skinMask(frame.masks, level, count_);
  if (const int strength = param.softenLevel[level], filter = static_cast<int>(param.filterType[level]);
      strength > 0 && filter > 0) {
    const int inner = own.margin;
    const VRECT region = {inner, inner, inner + own.pixels.width, inner + own.pixels.height};
    const VRECT none = {}, place = {0, own.top, own.frameWidth, own.top + own.pixels.height};
    const auto smooth = param.filterType[level] < SoftenFilter::kSNL4 ? VFilter_NL_U8_Ext : VFilter_SNL_U8_Ext;
    const int blockSize = filter % 2 ? 4 : 8;
    if (const Status status =
            statusOf(smooth(frame.pool(), levels_[level].get(), &region, &none, &place, &mask, blockSize,
                            param.radius[level], 100 - param.noiseLevel[level] * 99 / 100, 100 - strength));
        !status.ok())
      return status;
  }
  if (const int radius = param.guideRadius[level]; radius > 0 && param.guideLevel[level] > 0)
    return guide(frame.pool(), own.grown(0, std::min(radius, own.margin)), radius, param.guideLevel[level], mask);
  return {};
}

Status SoftenBand::soften(const SoftenFrame& frame, int top, int bottom) {
  top_ = top, bottom_ = bottom;
  width_ = frame.image().i32Width, height_ = frame.image().i32Height;
  count_ = frame.param.customPyramid, margin_ = marginOf(count_);
  Status status = read(frame);
  if (status.ok()) status = analyse(frame);
  for (int i = count_ - 1; i >= 0 && status.ok(); --i) status = rebuild(frame, i);
  return status;
}

void SoftenBand::write(const VImage& image) const {
  copyPlane<uint8_t>(window(0).pixels, plane(image).rows(top_, bottom_));
}

}  // namespace kelo
