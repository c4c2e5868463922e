/*
 * Sorts a face into a size tier and supplies the retouching parameters for that tier. What differs
 * between tiers stands in one table, and the rest is the same for each.
 */
#include "fenx/agtool/retouch_defaults.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace kelo {
namespace {

using Four = std::array<int32_t, 4>;

struct TierSettings {
  Four fiveSenseRatios;
  Four faceSkinRatios;
  int32_t structure;  // struFusionRatios[1]
  Four moleNet;       // type, score, c0, c1
  int32_t fifthDetail;
};
// Rows follow the order of FaceTierTable, from minimum to super, as the tier number indexes both.
constexpr TierSettings kTiers[kFaceTiers] = {{{0, 0, 100, 0}, {30, 55, 15, 0}, 35, {0, 30, 60, 60}, 100},
                                             {{0, 25, 75, 0}, {30, 55, 15, 0}, 40, {0, 50, 100, 60}, 100},
                                             {{0, 25, 75, 0}, {40, 40, 15, 5}, 40, {1, 30, 100, 100}, 50},
                                             {{0, 25, 75, 0}, {0, 75, 20, 5}, 30, {1, 50, 100, 100}, 50}};

// The field sets kCount for a braced list: too many values don't compile, and missing ones become
// 0.
template <size_t kCount>
void assign(int32_t (&to)[kCount], const std::array<int32_t, kCount>& from) {
  std::copy(from.begin(), from.end(), to);
}

}  // namespace

// One of the three limits is enough. By the default table, 420x300 is tier 1 because its width
// reaches 400. With a roll of 90 it counts as 300x420, misses tier 1 and gets tier 0 by its area.
int faceTier(int64_t width, int64_t height, int32_t roll, const FaceTierTable& tiers) {
  if (roll == 90 || roll == 270) std::swap(width, height);
  for (int tier = kFaceTiers - 1; tier >= 0; --tier) {
    const FaceTier& least = tiers[tier];
    if (width * height >= int64_t{least.minSize} * least.minSize || width >= least.minWid || height >= least.minHei)
      return tier;
  }
  return -1;
}

// The tier has to be 0 to 3; the -1 of faceTier would index outside the table.
KeloFenxGtrParam retouchDefaults(int tier) {
  const TierSettings& settings = kTiers[tier];
  KeloFenxGtrParam param = {};
  param.bodyNetParam.bodyNetType = -1;
  param.hdNetParam.hdNetType = -1;
  param.faceNetParam.faceNetType = tier;
  auto& ratios = param.faceNetParam.ratios;
  assign(ratios.fiveSenseRatios, settings.fiveSenseRatios);
  assign(ratios.faceSkinRatios, settings.faceSkinRatios);
  assign(ratios.faceHairRatios, {0, 100, 0, 0});
  assign(ratios.bodyOtherRatios, {100, 0, 0, 0});
  assign(ratios.silkwormRatios, {0, 100, 0, 0});
  assign(ratios.struFusionRatios, {70, settings.structure, 50, 0});
  assign(ratios.blendRatios, {100, 100, 100, 100});
  assign(param.reserved, {100, 100, 0});
  param.moleNetParam = {settings.moleNet[0], settings.moleNet[1], settings.moleNet[2], settings.moleNet[3]};
  param.colorFix = 1;
  assign(param.detailFusionRatios, {100, 100, 100, 100, settings.fifthDetail, 100, 0});
  return param;
}

}  // namespace kelo
