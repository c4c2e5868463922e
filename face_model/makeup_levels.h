// How strong each kind of makeup is on one face, from 0 to 100.
#pragma once

#include <array>

#include "kelo/makeup_template.h"

namespace kelo {

struct MakeupLevels {
  using Pair = std::array<int32_t, 2>;  // of both eyes, the picture's left first

  Pair brows = {}, eyelines = {}, lashes = {}, eyeshadow = {}, eyelights = {}, irises = {};
  int32_t blush = 0, contour = 0;
  // Lipstick through which the lips' own colour shows, and such that covers it. A face wears one of them.
  int32_t tintedLips = 0, coveredLips = 0;
  Pair glitter = {};  // around the eyes
  int32_t lipGlitter = 0;

  // On a head in three dimensions. Of light, a whole face has the first level, and lids have one each.
  Pair light = {}, physicalLight = {};
  int32_t lipLight = 0;  // only where lips are painted
  int32_t artwork = 0;
  Pair lashes3D = {};
  Pair brightEyes = {};
};

// As engines hand them to each other.
MakeupLevels readLevels(const MakeupLevelRecord& record);
// Words of the record that aren't a level stay as they are.
void writeLevels(const MakeupLevels& levels, MakeupLevelRecord& record);

}  // namespace kelo
