/*
 * Takes one band through its stages in two passes over the pyramid. The first goes from the finest
 * level up and changes details; the second comes down from the coarsest, hands changes on to each
 * finer level and then evens out and filters that level. Small helpers decide from the parameters
 * whether a stage applies to a level and how, and a zero or an empty result skips it. The worker
 * does the work on the pixels.
 */
#include "engines/face_beauty/soften/stages.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engines/face_beauty/soften/light/texture.h"

namespace kelo {
namespace {

int blackHeadStrength(const SkinSoftenParam& param, int level) {
  constexpr std::array kStrength = {0, 50, 90, 50};  // in percent
  // The level is compared with the table's size before it is used as an index, so levels from 4 on
  // get 0, as level 0 does.
  return param.bUsingDeBlackHead && level < static_cast<int>(kStrength.size()) ? kStrength[level] : 0;
}

// On the two middle levels.
bool addsTexture(const SkinSoftenParam& param, int level) {
  // With five levels these are 3 and 2. With two levels, count - 3 is -1 and matches none.
  const int count = param.customPyramid;
  return param.bUsingAddTexture && (level == count - 2 || level == count - 3) &&
         TextureChange(param.PressWhiteDotLevel, param.addtextureLevel[level]).any();
}

bool evensTexture(const SkinSoftenParam& param, int level) {
  constexpr int kTextureLevel = 1;
  return level == kTextureLevel && param.bUsingDeCoarseTex;
}

// For light, and for details, which filters and finer levels read there.
LevelWindow widerWindow(const LevelWindow& own) {
  constexpr int kReach = 12;  // rows of the neighbours that count
  return own.withRows(kReach);
}

LevelWindow colorWindow(const SkinSoftenParam& param, int level, const LevelWindow& own) {
  constexpr int kStep = 4;  // of the filters' grids
  // Further than the filters look, and than any finer level reads.
  const int reach = 2 * param.deColorBlockRadius[level];
  // A radius of 0 asks for no neighbours and a step of 1, which leaves the grid out.
  return own.withRows(reach, reach ? kStep : 1);
}

std::optional<NonLocalMeans> nonLocalFilter(const SkinSoftenParam& param, int level) {
  const SoftenFilter type = param.filterType[level];
  if (param.softenLevel[level] < 1 || type == SoftenFilter::kNone) return {};
  const bool searchesAll = type == SoftenFilter::kNL4 || type == SoftenFilter::kNL8;
  // A noise level of 70 gives a distance scale of 100 - 69 = 31, as the division drops the
  // fraction. A soften level of 10 keeps 90.
  return NonLocalMeans{
      .search = searchesAll ? NonLocalMeans::Search::kAll : NonLocalMeans::Search::kOutward,
      .blockSize = type == SoftenFilter::kNL4 || type == SoftenFilter::kSNL4 ? 4 : 8,
      .radius = param.radius[level],
      .distanceScale = 100 - param.noiseLevel[level] * 99 / 100,
      .keep = 100 - param.softenLevel[level],
  };
}

std::optional<GuidedFilter> guidedFilter(const SkinSoftenParam& param, int level, const LevelWindow& own) {
  const int radius = param.guideRadius[level], strength = param.guideLevel[level];
  if (radius < 1 || strength < 1) return {};
  constexpr int kSmallest = 33;  // sides of windows that are worth a coarser filter
  const Plane window = own.withRows(radius).pixels;
  const bool isSmall = radius < 3 || std::min(window.width, window.height) < kSmallest;
  // Radius 12 gives factor 4 in a large window and 1 in a small one. Below radius 3 the division
  // would give 0, hence the test above.
  return GuidedFilter{radius, isSmall ? 1 : radius / 3, static_cast<float>(strength) * 1e-5f};
}

}  // namespace

Status runStages(const SoftenFrame& frame, const SoftenColors& colors, const BandPlace& place, SoftenWorker& worker) {
  const SkinSoftenParam& param = frame.param;
  const int coarsest = place.levels - 1;
  // While the next coarser level is as it was.
  for (int i = 0; i < coarsest; ++i) {
    const LevelWindow window = widerWindow(place.window(i));
    if (const int strength = param.sharpenLevel[i]; strength > 0)
      KELO_RETURN_IF_ERROR(worker.sharpen(i, window, strength));
    if (const int percent = blackHeadStrength(param, i))
      KELO_RETURN_IF_ERROR(worker.fadeBlackHeads(i, window, percent));
    if (addsTexture(param, i)) KELO_RETURN_IF_ERROR(worker.addTexture(i, window));
  }
  for (int i = coarsest; i >= 0; --i) {
    const LevelWindow own = place.window(i);
    // Has to come before the level's own stages, so that they work on what the coarser level has
    // become. The coarsest has nothing to take over.
    if (i < coarsest) KELO_RETURN_IF_ERROR(worker.update(i));
    if (evensTexture(param, i)) KELO_RETURN_IF_ERROR(worker.evenTexture(i, widerWindow(own)));
    if (const int strength = param.cfLevel[i]; strength > 0)
      KELO_RETURN_IF_ERROR(worker.evenSpots(i, widerWindow(own), strength));
    // One bit for each level: a value of 5 selects levels 0 and 2.
    if (colors.levels() >> i & 1) KELO_RETURN_IF_ERROR(worker.correctColors(i, colorWindow(param, i, own)));
    if (const std::optional<NonLocalMeans> how = nonLocalFilter(param, i))
      KELO_RETURN_IF_ERROR(worker.filterNonLocal(i, own.withRows(0, how->blockSize), *how));
    if (const std::optional<GuidedFilter> how = guidedFilter(param, i, own))
      KELO_RETURN_IF_ERROR(worker.filterGuided(i, own.withRows(param.guideRadius[i], how->factor), *how));
  }
  return {};
}

}  // namespace kelo
