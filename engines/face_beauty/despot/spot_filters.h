// Tells blemishes from what belongs to a face, by the statistics of a region alone.
#pragma once

#include "engines/face_beauty/despot/despot_params.h"
#include "engines/face_beauty/despot/spot_regions.h"

namespace kelo {

enum class SpotFate : uint8_t {
  kLeave,  // no blemish
  kRepair,
  kRepairGently,  // hair runs through it
  // Stay, and are kept from other retouching too.
  kKeepNevus,
  kKeepFreckle,
  kKeepTilak,
};
inline bool isRepaired(SpotFate fate) { return fate == SpotFate::kRepair || fate == SpotFate::kRepairGently; }
inline bool isKept(SpotFate fate) { return fate > SpotFate::kRepairGently; }
inline bool isMark(SpotFate fate) { return fate == SpotFate::kKeepNevus || fate == SpotFate::kKeepTilak; }

// A mark painted between the brows.
bool isTilak(const SpotRegion& region);
// Whether it has the contrast, size and shape of a blemish of its class.
bool isBlemish(const SpotRegion& region, int spotClass, const DespotParam& param, bool glasses);
// What becomes of a blemish in the beard.
SpotFate fateInBeard(const SpotRegion& region, int spotClass);
bool isNevus(const SpotRegion& region, int spotClass);
bool isFreckle(const SpotRegion& region, int spotClass);

// All of these, as far as the face's switches ask for them.
SpotFate fateOf(const SpotRegion& region, int spotClass, const DespotParam& param, bool glasses);

}  // namespace kelo
