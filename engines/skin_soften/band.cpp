/*
 * Softens one band of a frame with interleaved V and U, working on pyramids of its planes.
 * soften() reads the band, changes the details of the luma from fine to coarse, then climbs from
 * the coarsest level to the finest; on each it takes over the coarser result, evens the light,
 * corrects colours and filters. write() then puts the band's own pixels back, without the margin.
 * Most changes go through a mask: they are made on a copy that is blended in, or on details one by
 * one. The first failure ends the work, and soften() itself never writes to the frame.
 */
#include "engines/skin_soften/band.h"

#include <algorithm>

#include "engines/skin_soften/light/spots.h"
#include "engines/skin_soften/light/texture.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/filters/nonlocal_means.h"
#include "imagelib/filters/sharpen.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// The frame's chroma has half the size of its luma, so the pyramids of U and V begin here and have
// no level 0.
constexpr int kChromaLevel = 1;

// The finer half of the levels has a mask of its own: of 5 levels, 0 and 1 take the first one, 2
// to 4 the other.
const VBLK& skinMask(const SoftenFrame& frame, int level) {
  return level < frame.param.customPyramid / 2 ? *frame.masks.mskSkin : *frame.masks.mskSkinL;
}

// Lays a changed copy over a window as far as the mask says.
void VBlendBlkByMask(const Plane& changed, const VBLK& mask, const LevelWindow& window) {
  MaskRows weights(mask, window);
  for (int y = 0; y < window.pixels.height; ++y) {
    const uint8_t* weight = weights.row(y);
    // No weights means that the mask covers nothing in this row.
    if (!weight) continue;
    const uint8_t* from = changed.row(y);
    uint8_t* to = window.pixels.row(y);
    // Adding 127 rounds to the nearest value. A weight of 255 gives exactly the changed pixel and
    // 0 exactly the old one.
    for (int x = 0; x < window.pixels.width; ++x)
      to[x] = static_cast<uint8_t>(((255 - weight[x]) * to[x] + weight[x] * from[x] + 127) / 255);
  }
}

// Takes back what a change did to texture up to a size.
Status keepTexture(void* pool, const Plane& before, const Plane& changed, int size) {
  // Smooths the difference that the change made, not the picture, and adds it to the old pixels.
  // What the change did on a small scale averages out, while its broad effect stays: if 100 and
  // 110 both became 105, the differences 5 and -5 cancel, and 100 and 110 are back.
  if (size < 1) return {};
  // Differences are stored as bytes around this value, so 100 turned into 90 is kept as 118. Those
  // outside -128 to 127 are clipped.
  constexpr int kSame = 128;
  const auto forPixels = [&](auto&& body) {
    for (int y = 0; y < before.height; ++y) {
      const uint8_t* from = before.row(y);
      uint8_t* to = changed.row(y);
      for (int x = 0; x < before.width; ++x) to[x] = static_cast<uint8_t>(std::clamp(body(from[x], to[x]), 0, 255));
    }
  };
  forPixels([](int from, int to) { return to - from + kSame; });
  if (const Status status = smoothBox(pool, {}, changed, changed, size, Quotient::kRounded); !status.ok())
    return status;
  // `changed` holds the smoothed difference by now and receives the final pixels.
  forPixels([](int from, int difference) { return from + difference - kSame; });
  return {};
}

// Runs change(copy) on a copy of the window, which then replaces it as far as the mask says.
template <class Change>
Status changeUnder(const SoftenFrame& frame, int level, const VBLK& mask, const LevelWindow& window, Change&& change) {
  OwnedBlock memory;
  Status status = memory.create(frame.pool(), window.pixels.width, window.pixels.height);
  if (!status.ok()) return status;
  // The copy keeps its place in the frame, which a change needs to find its part of a mask. Only
  // the pixels are others.
  LevelWindow copy = window;
  copy.pixels = plane(*memory);
  copyPlane<uint8_t>(window.pixels, copy.pixels);
  status = change(copy);
  // The size of pores is given for the finest level and halves with each coarser one: 6 becomes 3
  // on level 1 and, rounded, 2 on level 2.
  if (status.ok())
    status = keepTexture(frame.pool(), window.pixels, copy.pixels,
                         static_cast<int>(frame.pores / static_cast<float>(1 << level) + 0.5f));
  // Blending comes last, so a failure before it leaves the window untouched.
  if (status.ok()) VBlendBlkByMask(copy.pixels, mask, window);
  return status;
}

// change(detail, weight, x, y) replaces the details that the mask covers; the place is one in the frame.
template <class Change>
void changeDetailUnder(const VBLK& mask, int level, BandPyramid& luma, Change&& change) {
  const LevelWindow window = luma.window(level);
  MaskRows rows(mask, window);
  const uint8_t* weights = nullptr;
  luma.changeDetail(level, [&](int detail, int x, int y) {
    // Relies on changeDetail() going through each row from column 0: the weights are fetched once
    // there and serve the whole row.
    if (x == 0) weights = rows.row(y);
    return weights && weights[x] ? change(detail, weights[x], window.left + x, window.top + y) : detail;
  });
}

// Dark details fade, bright ones stay.
void fadeBlackHeads(const VBLK& mask, int level, BandPyramid& luma) {
  // One entry per level, starting with the finest, which is left alone. On level 2, under a full
  // weight, a detail of -20 shrinks to -20 * 2550 / 25500 = -2.
  constexpr std::array kStrength = {0, 50, 90, 50};  // percent
  if (level >= static_cast<int>(kStrength.size()) || kStrength[level] == 0) return;
  changeDetailUnder(mask, level, luma, [strength = kStrength[level]](int detail, int weight, int, int) {
    return detail < 0 ? detail * (25500 - strength * weight) / 25500 : detail;
  });
}

void sharpen(const SoftenFrame& frame, int level, BandPyramid& luma) {
  if (frame.param.sharpenLevel[level] < 1) return;
  const DetailSharpener sharpener(frame.param.sharpenLevel[level]);
  // In this mode the whole picture is sharpened alike; otherwise skin is spared.
  if (frame.param.sharpenMode == 1)
    return luma.changeDetail(level, [&](int detail, int, int) { return sharpener(detail); });
  // The mask works the other way round here: at 255 the detail stays as it was, at 0 it is fully
  // sharpened. A row without weights has no skin and is sharpened throughout.
  MaskRows rows(*frame.masks.mskSkinForAI, luma.window(level));
  const uint8_t* skin = nullptr;
  luma.changeDetail(level, [&](int detail, int x, int y) {
    if (x == 0) skin = rows.row(y);
    return skin ? detail + (sharpener(detail) - detail) * (255 - skin[x]) / 255 : sharpener(detail);
  });
}

// On the two middle levels, where the luma is flat.
Status addTexture(const SoftenFrame& frame, int level, BandPyramid& luma) {
  // With 5 levels these are 2 and 3.
  const int count = frame.param.customPyramid;
  const TextureDeDirt texture(frame.param.PressWhiteDotLevel, frame.param.addtextureLevel[level]);
  if ((level != count - 2 && level != count - 3) || !texture.any()) return {};
  OwnedBlock flat;
  const LevelWindow window = luma.window(level);
  // Flatness is measured once, before any detail of this level gets texture.
  if (const Status status = VCreateEdgeProtect_U8(frame.pool(), window.pixels, flat); !status.ok()) return status;
  changeDetailUnder(*frame.masks.mskDetailWeight, level, luma, [&](int detail, int weight, int x, int y) {
    // The callback gets places in the frame, but `flat` covers just the window, so its corner is
    // subtracted. Two weights of up to 255 are multiplied, which is why the share is divided by
    // 255 twice.
    const int share = weight * plane(*flat).row(y - window.top)[x - window.left];
    return texture(detail, static_cast<float>(share) / (255 * 255), x, y);
  });
  return {};
}

// Each step changes what the one before has left: black heads fade after sharpening, and texture
// is added last.
Status changeDetails(const SoftenFrame& frame, int level, BandPyramid& luma) {
  sharpen(frame, level, luma);
  if (frame.param.bUsingDeBlackHead) fadeBlackHeads(*frame.masks.mskBlackHead, level, luma);
  return frame.param.bUsingAddTexture ? addTexture(frame, level, luma) : Status();
}

}  // namespace

Status SoftenBand::evenLight(const SoftenFrame& frame, int level) {
  constexpr int kReach = 12, kTextureLevel = 1;  // rows of the neighbours that count
  // The window takes in rows beyond the band, so that the filters find neighbours at its upper and
  // lower edge.
  const LevelWindow window = luma_.window(level).withRows(kReach);
  if (level == kTextureLevel && frame.param.bUsingDeCoarseTex)
    if (const Status status = evenCoarseTexture(frame.pool(), window, *frame.masks.mskSkin, *frame.masks.mskSkinQuality,
                                                frame.param.noiseLut);
        !status.ok())
      return status;
  // Concerns only the light curve; the coarse texture above is evened even when this level is 0.
  if (frame.param.cfLevel[level] < 1) return {};
  return changeUnder(frame, level, skinMask(frame, level), window, [&](const LevelWindow& copy) {
    return CFLightCurvePorcess(frame.pool(), copy, *frame.masks.mskCF, *frame.masks.mskCFInside, frame.curves,
                               frame.param.cfLevel[level]);
  });
}

Status SoftenBand::processColors(const SoftenFrame& frame, const SoftenColors& colors, int level) {
  // The levels are a set of bits: 6 stands for levels 1 and 2. Bit 0 has to be clear, as chroma
  // has no such level.
  if (!(colors.levels() >> level & 1)) return {};
  constexpr int kStep = 4;  // of the filters' grids
  // Twice the block radius in rows of the neighbours, except on the finest chroma level, which
  // manages without.
  const int reach = level == kChromaLevel ? 0 : 2 * frame.param.deColorBlockRadius[level];
  const auto windowOf = [&](const BandPyramid& channel) {
    return channel.window(level).withRows(reach, reach ? kStep : 1);
  };
  // All three channels get the same reach and step, so that their rows belong together.
  const LevelWindow window = windowOf(luma_);
  return colors.process(frame, level, window, {window.pixels, windowOf(u_).pixels, windowOf(v_).pixels});
}

Status SoftenBand::filter(const SoftenFrame& frame, int level) {
  const SkinSoftenParam& param = frame.param;
  const LevelWindow own = luma_.window(level);
  const VBLK& mask = skinMask(frame, level);
  if (const SoftenFilter type = param.filterType[level]; param.softenLevel[level] > 0 && type != SoftenFilter::kNone) {
    // These two types compare with all places in reach, the others search outward. The block size
    // is chosen separately below.
    const bool searchesAll = type == SoftenFilter::kNL4 || type == SoftenFilter::kNL8;
    // A noise level of 0 gives a distance scale of 100, and 100 still gives 1, so the scale does
    // not drop to 0. A soften level of 70 keeps 30.
    const NonLocalMeans how = {
        .search = searchesAll ? NonLocalMeans::Search::kAll : NonLocalMeans::Search::kOutward,
        .blockSize = type == SoftenFilter::kNL4 || type == SoftenFilter::kSNL4 ? 4 : 8,
        .radius = param.radius[level],
        .distanceScale = 100 - param.noiseLevel[level] * 99 / 100,
        .keep = 100 - param.softenLevel[level],
    };
    OwnedBlock weights;
    Status status = weights.create(frame.pool(), own.pixels.width, own.pixels.height);
    if (!status.ok()) return status;
    copyWeights(mask, own, plane(*weights));
    // The filter gets the block with its margin to search in, but changes only the band's own
    // pixels, which start at the margin on both axes.
    const int margin = own.margin;
    const VRECT region = {margin, margin, margin + own.pixels.width, margin + own.pixels.height};
    status = filterNonLocal(frame.pool(), {}, luma_.block(level), region, how, weights.get());
    if (!status.ok()) return status;
  }
  // Runs after the non-local filter and on its result; either of them can be off.
  const int radius = param.guideRadius[level], strength = param.guideLevel[level];
  if (radius < 1 || strength < 1) return {};
  constexpr int kSmallest = 33;  // sides of windows that are worth a coarser filter
  // A radius below 3 would make the coarser factor 0, so it always counts as small.
  const bool isSmall = radius < 3 || std::min(own.pixels.width, own.pixels.height) < kSmallest;
  // A radius of 12 gives a size of 24 and, in a large enough window, a factor of 4.
  const GuidedFilter how = {2 * radius, isSmall ? 1 : radius / 3, static_cast<float>(strength) * 1e-5f};
  const LevelWindow window = own.withRows(radius, how.factor);
  return changeUnder(frame, level, mask, window,
                     [&](const LevelWindow& copy) { return filterGuided({}, copy.pixels, copy.pixels, how); });
}

Status SoftenBand::soften(const SoftenFrame& frame, const SoftenColors& colors, const VRECT& rect) {
  const VImage& image = frame.image();
  const SkinSoftenParam& param = frame.param;
  place_ = {rect, image.i32Width, image.i32Height, param.customPyramid};
  // Kept for write(), which must not touch U and V if they were not read.
  hasChroma_ = colors.levels() != 0;

  Status status = luma_.read(frame.pool(), place_, plane(image, 0), 1, 0);
  // V comes first in each pair of bytes and U second, so both are read in steps of 2, U from one
  // byte further on.
  const Plane chroma = plane(image, 1);
  if (hasChroma_ && status.ok()) status = v_.read(frame.pool(), place_, chroma, 2, kChromaLevel);
  if (hasChroma_ && status.ok())
    status =
        u_.read(frame.pool(), place_, {chroma.data + 1, chroma.width, chroma.height, chroma.pitch}, 2, kChromaLevel);

  const int coarsest = param.customPyramid - 1;
  // Goes from fine to coarse, because a level's detail is measured against the next coarser one,
  // which must still be unchanged.
  for (int i = 0; i < coarsest && status.ok(); ++i) status = changeDetails(frame, i, luma_);
  for (int i = coarsest; i >= 0 && status.ok(); --i) {
    // The coarsest level has nothing to take over.
    if (i < coarsest) {
      // Has to come before the steps below, so that they work on a level that already shows all
      // coarser changes.
      luma_.update(i);
      if (hasChroma_ && i >= kChromaLevel) u_.update(i), v_.update(i);
    }
    status = evenLight(frame, i);
    if (status.ok()) status = processColors(frame, colors, i);
    if (status.ok()) status = filter(frame, i);
  }
  return status;
}

void SoftenBand::write(const VImage& image) const {
  const auto& [left, top, right, bottom] = place_.rect;
  copyPlane<uint8_t>(luma_.window(0).pixels, plane(image, 0).part(left, top, right - left, bottom - top));
  if (!hasChroma_) return;
  // Half as many rows as the luma but as many bytes in each, since a pair of samples serves two
  // pixels. `left` has to be even, or V and U would change places.
  const Plane chroma = plane(image, 1).part(left, top / 2, right - left, (bottom - top) / 2);
  const Plane u = u_.window(kChromaLevel).pixels, v = v_.window(kChromaLevel).pixels;
  for (int y = 0; y < chroma.height; ++y) {
    uint8_t* __restrict row = chroma.row(y);
    const uint8_t *us = u.row(y), *vs = v.row(y);
    for (int x = 0; x < chroma.width / 2; ++x) row[2 * x] = vs[x], row[2 * x + 1] = us[x];
  }
}

}  // namespace kelo
