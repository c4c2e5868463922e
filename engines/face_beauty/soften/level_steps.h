// What the soften does on a pyramid level, whichever processor does it: how each filter works there, and the steps that
// are always the main processor's.
#pragma once

#include <optional>

#include "engines/face_beauty/soften/band_pyramid.h"
#include "engines/face_beauty/soften/colour/soften_colors.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/filters/nonlocal_means.h"

namespace kelo {

inline constexpr int kChromaLevel = 1;  // the one of the chroma's own size

const VBLK& skinMask(const SoftenFrame& frame, int level);

// Sharpens, fades black heads and adds texture.
Status changeDetails(const SoftenFrame& frame, int level, const DetailLevel& luma);
int blackHeadStrength(const SkinSoftenParam& param, int level);  // in percent
// On the two middle levels, where the luma is flat.
bool addsTexture(const SkinSoftenParam& param, int level);
Status addTexture(const SoftenFrame& frame, int level, const DetailLevel& luma);

// What the light of a band's own pixels is evened out in.
LevelWindow lightWindow(const SoftenFrame& frame, int level, const LevelWindow& own);
bool evensTexture(const SkinSoftenParam& param, int level);
Status evenTexture(const SoftenFrame& frame, int level, const LevelWindow& window);

// On those levels that the colours name.
LevelWindow colorWindow(const SkinSoftenParam& param, int level, const LevelWindow& own);
struct ColorWindows {
  LevelWindow luma, u, v;
};
Status processColors(const SoftenFrame& frame, const SoftenColors& colors, int level, const ColorWindows& own);

// Both without a value where a level has no such filter.
std::optional<NonLocalMeans> nonLocalFilter(const SkinSoftenParam& param, int level);
struct GuidedStep {
  GuidedFilter how;
  LevelWindow window;  // what it works on
};
std::optional<GuidedStep> guidedFilter(const SoftenFrame& frame, int level, const LevelWindow& own);

}  // namespace kelo
