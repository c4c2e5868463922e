// What the soften does to a part of a frame: its stages in their order, and how each works on a pyramid level. A worker
// for each kind of processor does them.
#pragma once

#include "engines/face_beauty/soften/band_pyramid.h"
#include "engines/face_beauty/soften/color/soften_colors.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/filters/nonlocal_means.h"

namespace kelo {

// The windows name the rows to work on, neighbours that count among them, and have no pixels.
class SoftenWorker {
 public:
  // On a level's own detail, what it has beyond the next coarser one.
  virtual Status sharpen(int level, const LevelWindow& window, int strength) = 0;
  virtual Status fadeBlackHeads(int level, const LevelWindow& window, int percent) = 0;
  virtual Status addTexture(int level, const LevelWindow& window) = 0;

  // Takes over to a level what has changed on the next coarser one.
  virtual Status update(int level) = 0;

  // On a level itself.
  virtual Status evenTexture(int level, const LevelWindow& window) = 0;
  virtual Status evenSpots(int level, const LevelWindow& window, int strength) = 0;
  virtual Status correctColors(int level, const LevelWindow& window) = 0;
  virtual Status filterNonLocal(int level, const LevelWindow& window, const NonLocalMeans& how) = 0;
  virtual Status filterGuided(int level, const LevelWindow& window, const GuidedFilter& how) = 0;

 protected:
  ~SoftenWorker() = default;
};

Status runStages(const SoftenFrame& frame, const SoftenColors& colors, const BandPlace& place, SoftenWorker& worker);

}  // namespace kelo
