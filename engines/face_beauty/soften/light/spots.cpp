/*
 * Finds pixels that differ a little from the mean of the skin around them and moves them towards a
 * tone curve. evenSpots makes two passes over the window, first for bright spots and then for dark
 * ones, and the second works on the luma that the first has changed. In each pass markSpots turns
 * the differences into soft marks, and these, the mask and the level bound how far a pixel moves.
 * calmerMean settles the exact way between the bounds.
 */
#include "engines/face_beauty/soften/light/spots.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

#include "imagelib/filters/box_smooth.h"
#include "imagelib/filters/mean_under.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

constexpr int kReach = SpotSearch::kReach, kSame = SpotSearch::kSame;

// How much each pixel belongs to a spot of this kind.
Status markSpots(void* pool, const ConstPlane& luma, const ConstPlane& skin, const ConstPlane& means, Spot spot,
                 const Plane& marks) {
  const SpotWeights weights = spotWeights(spot);
  for (int y = 0; y < luma.height; ++y) {
    const uint8_t *value = luma.row(y), *mean = means.row(y), *weight = skin.row(y);
    for (int x = 0; x < luma.width; ++x)
      marks.row(y)[x] =
          static_cast<uint8_t>(weight[x] * weights[std::clamp(value[x] - mean[x], -kSame, kSame - 1) + kSame] / 128);
  }
  return smoothBox(pool, {}, marks, marks, SpotSearch::kSoftness, Quotient::kRounded);
}

// The mean of those neighbours that stand out less than the pixel, or not at all.
template <Spot kSpot>
float calmerMean(const ConstPlane& luma, const ConstPlane& skin, int x, int y) {
  constexpr int kColumns = 24;  // whole vectors, more than a window has
  static_assert(kColumns > 2 * kReach);
  const int value = luma.row(y)[x];
  const int left = std::max(x - kReach, 0), width = std::min(x + kReach + 1, luma.width) - left;
  std::array<int, kColumns> sums = {}, totals = {};  // of each column
  const auto addRow = [&](int row, int count) {
    const uint8_t* __restrict values = luma.row(row) + left;
    const uint8_t* __restrict weights = skin.row(row) + left;
    for (int i = 0; i < count; ++i) {
      // The comparison is 0 or 1, so neighbours that stand out more than the pixel drop out of
      // both sums.
      const int weight = weights[i] * (kSpot == Spot::kBright ? values[i] <= value : values[i] >= value);
      sums[i] += weight * values[i];
      totals[i] += weight;
    }
  };
  const int top = std::max(y - kReach, 0), bottom = std::min(y + kReach + 1, luma.height);
  // A fixed count of 24 is used only where it stays inside the row. The columns beyond `width` are
  // computed but left out of the totals, so both branches give the same mean.
  if (left + kColumns <= luma.width)
    for (int row = top; row < bottom; ++row) addRow(row, kColumns);
  else
    for (int row = top; row < bottom; ++row) addRow(row, width);
  const int sum = std::accumulate(sums.begin(), sums.begin() + width, 0);
  const int total = std::accumulate(totals.begin(), totals.begin() + width, 0);
  // Without any skin around it the pixel counts as its own mean, which also avoids dividing by 0.
  return total ? static_cast<float>(sum) / static_cast<float>(total) : static_cast<float>(value);
}

}  // namespace

const SpotWeights& spotCurve() {
  static const SpotWeights table = [] {
    // Each round pushes values away from 0.5, so three of them make a steep fall around the middle
    // of the table.
    const auto steeper = [](float t) { return t <= 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t); };
    SpotWeights weights;
    for (int i = 0; i < 256; ++i)
      weights[i] = static_cast<uint8_t>(255 - 255 * steeper(steeper(steeper(static_cast<float>(i) / 255))));
    return weights;
  }();
  return table;
}

SpotWeights spotWeights(Spot spot) {
  constexpr int kStrongestSpot = 10;  // greater differences belong to the face
  SpotWeights weights = {};
  for (int i = 1; i <= kStrongestSpot; ++i)
    weights[kSame + (spot == Spot::kBright ? i : -i)] =
        static_cast<uint8_t>(std::max(spotCurve()[kSame - i] - kSame, 0));
  return weights;
}

Status shrinkMask(void* pool, const Plane& mask) {
  constexpr int kStillSet = 160;
  KELO_RETURN_IF_ERROR(smoothBox(pool, {}, mask, mask, 1, Quotient::kRounded));
  // In a mask of 0 and 255, six full pixels of nine give 170 and stay, five give 142 and go.
  // Corners and lone pixels therefore vanish.
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x) mask.row(y)[x] = mask.row(y)[x] > kStillSet ? 255 : 0;
  return smoothBox(pool, {}, mask, mask, 1, Quotient::kRounded);
}

Status evenSpots(void* pool, const LevelWindow& window, const VBLK& mask, const VBLK& skin, const LightCurves& curves,
                 int level) {
  const Plane luma = window.pixels;
  std::array<OwnedBlock, 4> blocks;
  for (OwnedBlock& block : blocks) KELO_RETURN_IF_ERROR(block.create(pool, luma.width, luma.height));
  const Plane weights = plane(*blocks[0]), means = plane(*blocks[1]), marks = plane(*blocks[2]),
              before = plane(*blocks[3]);
  copyWeights(skin, window, weights);

  for (const Spot spot : {Spot::kBright, Spot::kDark}) {
    // Taken anew in each pass, since the first one changes the luma. An error in the second pass
    // leaves the first one's changes in place.
    Status status = meanUnder(pool, weights, luma, kReach, means, "averageSkin", [](int weight) { return weight; });
    if (status.ok()) status = markSpots(pool, luma, weights, means, spot, marks);
    KELO_RETURN_IF_ERROR(status);
    // Pixels are overwritten one by one while calmerMean still needs the old neighbours, so all
    // reading is from this copy.
    copyPlane<uint8_t>(luma, before);
    const ToneCurve& curve = spot == Spot::kBright ? curves.darkening : curves.brightening;
    const auto calmerMeanOf = spot == Spot::kBright ? calmerMean<Spot::kBright> : calmerMean<Spot::kDark>;
    MaskRows rows(mask, window);
    for (int y = 0; y < luma.height; ++y) {
      const uint8_t* strengths = rows.row(y);
      if (!strengths) continue;
      for (int x = 0; x < luma.width; ++x) {
        const int mark = marks.row(y)[x];
        if (mark < SpotSearch::kVisible || strengths[x] == 0) continue;
        const auto value = static_cast<float>(before.row(y)[x]);
        const float towards = curve[before.row(y)[x]] - value;
        const float share = static_cast<float>(mark) / 255;
        // The upper bound of the way, as a share of `towards`: at level 100 and strength 255 it
        // equals the mark's share.
        const float most = share * static_cast<float>(level * strengths[x]) / (100 * 255);
        const auto moved = [&](float least) {
          // `least` 0 gives half of `most`, and 1 gives all of it, as `most` isn't above 1 for a
          // level up to 100.
          const float way = towards * std::min((least + most) / 2, most);
          return static_cast<uint8_t>(std::clamp(value + way + 0.5f, 0.0f, 255.0f));
        };
        // Where the neighbours are no calmer, half the way is enough. Mostly both end at the same value.
        uint8_t& pixel = luma.row(y)[x];
        pixel = moved(0);
        // Every `least` between 0 and 1 lands between these two results, so if they agree the
        // costly mean isn't needed.
        if (pixel == moved(1)) continue;
        const float calmed = share * std::abs(calmerMeanOf(before, weights, x, y) - value);
        // For value 148, curve 134, share and `most` 0.4, the bounds are 145 and 142. A calmer
        // mean of 141 gives 2.8 / 14.06, about 0.2, and the pixel ends at 144.
        pixel = moved(std::min(calmed / (std::abs(towards) + 1.0f / 16), 1.0f));
      }
    }
  }
  return {};
}

}  // namespace kelo
