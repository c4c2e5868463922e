/*
 * Decides from the parameters what the soften does on one pyramid level, and runs the steps that
 * change its details. Some functions only describe a filter or the window it works on; an empty
 * optional means that the level goes without it. changeDetails runs in a fixed order, sharpening,
 * fading dark details, then texture, so each step works on what the one before left. Masks are
 * fetched row by row while the details are visited. The windows are widened beyond the caller's
 * own rows because the filters read neighbours there.
 */
#include "engines/face_beauty/soften/level_steps.h"

#include <algorithm>

#include "engines/face_beauty/soften/light/texture.h"
#include "imagelib/filters/sharpen.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// change(detail, weight, x, y) replaces the details that the mask covers; the place is one in the frame.
template <class Change>
void changeDetailUnder(const VBLK& mask, const DetailLevel& luma, Change&& change) {
  const LevelWindow& window = luma.window;
  MaskRows rows(mask, window);
  const uint8_t* weights = nullptr;
  luma.changeDetail([&](int detail, int x, int y) {
    // The row is fetched once, at x == 0, so this relies on changeDetail starting each row there.
    // A null row means that the mask has nothing on it, and its details stay.
    if (x == 0) weights = rows.row(y);
    return weights && weights[x] ? change(detail, weights[x], window.left + x, window.top + y) : detail;
  });
}

// Dark details fade, bright ones stay.
void fadeBlackHeads(const VBLK& mask, int strength, const DetailLevel& luma) {
  changeDetailUnder(mask, luma, [strength](int detail, int weight, int, int) {
    // 25500 is 100 percent times a full weight of 255. With strength 90 and weight 255, a detail
    // of -20 becomes -20 * 2550 / 25500 = -2.
    return detail < 0 ? detail * (25500 - strength * weight) / 25500 : detail;
  });
}

void sharpen(const SoftenFrame& frame, int level, const DetailLevel& luma) {
  if (frame.param.sharpenLevel[level] < 1) return;
  const DetailSharpener sharpener(frame.param.sharpenLevel[level]);
  if (frame.param.sharpenMode == 1) return luma.changeDetail([&](int detail, int, int) { return sharpener(detail); });
  // Outside mode 1 the mask holds sharpening back. Unlike in changeDetailUnder, a null row here
  // means the full effect.
  MaskRows rows(*frame.masks.mskSkinForAI, luma.window);
  const uint8_t* skin = nullptr;
  luma.changeDetail([&](int detail, int x, int y) {
    if (x == 0) skin = rows.row(y);
    // With skin 102, a detail of 10 that the sharpener turns into 16 gains 6 * 153 / 255, cut to
    // 3, and ends at 13.
    return skin ? detail + (sharpener(detail) - detail) * (255 - skin[x]) / 255 : sharpener(detail);
  });
}

}  // namespace

const VBLK& skinMask(const SoftenFrame& frame, int level) {
  // With customPyramid 5, levels 0 and 1 take mskSkin and those from 2 on take mskSkinL.
  return level < frame.param.customPyramid / 2 ? *frame.masks.mskSkin : *frame.masks.mskSkinL;
}

int blackHeadStrength(const SkinSoftenParam& param, int level) {
  constexpr std::array kStrength = {0, 50, 90, 50};
  return param.bUsingDeBlackHead && level < static_cast<int>(kStrength.size()) ? kStrength[level] : 0;
}

bool addsTexture(const SkinSoftenParam& param, int level) {
  const int count = param.customPyramid;
  // With 5 levels these are 3 and 2. The level is tested first, so addtextureLevel is read only
  // for those two.
  return param.bUsingAddTexture && (level == count - 2 || level == count - 3) &&
         TextureDeDirt(param.PressWhiteDotLevel, param.addtextureLevel[level]).any();
}

Status addTexture(const SoftenFrame& frame, int level, const DetailLevel& luma) {
  if (!addsTexture(frame.param, level)) return {};
  const TextureDeDirt texture(frame.param.PressWhiteDotLevel, frame.param.addtextureLevel[level]);
  const LevelWindow& window = luma.window;
  OwnedBlock flat;
  // The map is complete before the first detail changes, and a failure here leaves the details as
  // the earlier steps left them.
  KELO_RETURN_IF_ERROR(VCreateEdgeProtect_U8(frame.pool(), window.pixels, flat));
  changeDetailUnder(*frame.masks.mskDetailWeight, luma, [&](int detail, int weight, int x, int y) {
    // x and y are places in the frame while the map starts at the window's corner, hence the
    // subtraction. Both factors reach 255, so the share is divided by 255 * 255 to lie between 0
    // and 1.
    const int share = weight * plane(*flat).row(y - window.top)[x - window.left];
    return texture(detail, static_cast<float>(share) / (255 * 255), x, y);
  });
  return {};
}

Status changeDetails(const SoftenFrame& frame, int level, const DetailLevel& luma) {
  sharpen(frame, level, luma);
  if (const int strength = blackHeadStrength(frame.param, level); strength > 0)
    fadeBlackHeads(*frame.masks.mskBlackHead, strength, luma);
  return addTexture(frame, level, luma);
}

LevelWindow lightWindow(const SoftenFrame& frame, int level, const LevelWindow& own) {
  // Equals SpotSearch's reach of 9 plus its softness of 3, so it has to follow when those change.
  constexpr int kReach = 12;  // rows of the neighbours that count
  return own.withRows(kReach + KeptTexture::reach(frame.keptTexture(level)));
}

bool evensTexture(const SkinSoftenParam& param, int level) {
  constexpr int kTextureLevel = 1;
  return level == kTextureLevel && param.bUsingDeCoarseTex;
}

Status evenTexture(const SoftenFrame& frame, int level, const LevelWindow& window) {
  if (!evensTexture(frame.param, level)) return {};
  return evenCoarseTexture(frame.pool(), window, *frame.masks.mskSkin, *frame.masks.mskSkinQuality,
                           frame.param.noiseLut);
}

LevelWindow colorWindow(const SkinSoftenParam& param, int level, const LevelWindow& own) {
  constexpr int kStep = 4;  // of the filters' grids
  // Further than the filters look, and than any finer level reads.
  const int reach = 2 * param.deColorBlockRadius[level];
  // A radius of 6 asks for 12 more rows on a grid of 4. Radius 0 adds none and needs no grid.
  return own.withRows(reach, reach ? kStep : 1);
}

Status processColors(const SoftenFrame& frame, const SoftenColors& colors, int level, const ColorWindows& own) {
  const auto withReach = [&](const LevelWindow& window) { return colorWindow(frame.param, level, window); };
  const LevelWindow luma = withReach(own.luma);
  // The widened luma serves twice, as the window of its own and as the first of the three planes.
  return colors.process(frame, level, luma, {luma.pixels, withReach(own.u).pixels, withReach(own.v).pixels});
}

std::optional<NonLocalMeans> nonLocalFilter(const SkinSoftenParam& param, int level) {
  const SoftenFilter type = param.filterType[level];
  if (param.softenLevel[level] < 1 || type == SoftenFilter::kNone) return {};
  const bool searchesAll = type == SoftenFilter::kNL4 || type == SoftenFilter::kNL8;
  return NonLocalMeans{
      .search = searchesAll ? NonLocalMeans::Search::kAll : NonLocalMeans::Search::kOutward,
      .blockSize = type == SoftenFilter::kNL4 || type == SoftenFilter::kSNL4 ? 4 : 8,
      .radius = param.radius[level],
      .distanceScale = 100 - param.noiseLevel[level] * 99 / 100,
      .keep = 100 - param.softenLevel[level],
  };
}

std::optional<GuidedStep> guidedFilter(const SoftenFrame& frame, int level, const LevelWindow& own) {
  const SkinSoftenParam& param = frame.param;
  const int radius = param.guideRadius[level], strength = param.guideLevel[level];
  if (radius < 1 || strength < 1) return {};
  constexpr int kSmallest = 33;  // sides of windows that are worth a coarser filter
  // A radius below 3 must count as small, as radius / 3 would make its factor 0. A large window
  // with radius 9 gets the factor 3.
  const bool isSmall = radius < 3 || std::min(own.pixels.width, own.pixels.height) < kSmallest;
  const GuidedFilter how = {2 * radius, isSmall ? 1 : radius / 3, static_cast<float>(strength) * 1e-5f};
  // The window is aligned to the same factor that the filter uses.
  return GuidedStep{how, own.withRows(radius + KeptTexture::reach(frame.keptTexture(level)), how.factor)};
}

}  // namespace kelo
