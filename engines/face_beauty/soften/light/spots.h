#pragma once

#include "engines/face_beauty/soften/common/soften_frame.h"
#include "engines/face_beauty/soften/light/light_curves.h"

namespace kelo {

// How much a pixel counts as a spot by its difference to its neighbourhood: entry 128 is none, lower ones are darker.
using SpotWeights = std::array<uint8_t, 256>;
const SpotWeights& spotCurve();

// How spots are found, by whichever processor.
struct SpotSearch {
  static constexpr int kReach = 9;     // of the skin around a pixel, in each direction
  static constexpr int kSame = 128;    // the entry of a pixel that doesn't stand out
  static constexpr int kSoftness = 3;  // radius over which marks are spread
  static constexpr int kVisible = 3;   // the least mark that counts
};
enum class Spot : uint8_t { kBright, kDark };
// By the difference to the mean around a pixel; 0 for one that doesn't stand out this way.
SpotWeights spotWeights(Spot spot);

// Shrinks a mask by a pixel and softens its edge.
Status shrinkMask(void* pool, const Plane& mask);

// Evens out spots that are a little brighter or darker than the skin around them: they move towards the curves. `skin`
// is the mask without its edge; `level` is 0 to 100.
Status evenSpots(void* pool, const LevelWindow& window, const VBLK& mask, const VBLK& skin, const LightCurves& curves,
                 int level);

}  // namespace kelo
