/*
 * Gives the skin of a single face more depth, in place on the L, a and b rows of one band.
 * shadeSkin reads the common ranges of lightness and chroma from the face's histograms, first
 * lifts shadows where there is a brighten mask, then spreads lightness and chroma where the ab
 * mask allows it. The curves depend on the face and the whole mask, not on the band, so
 * neighbouring bands fit together.
 */
#include <algorithm>
#include <cmath>
#include <numeric>

#include "engines/skin_color/lab/passes.h"

namespace kelo {
namespace {

using Bins = std::array<int64_t, 101>;

// The two bins at either end keep their counts. A lone 100 in bin 50 becomes 20 in each of the
// bins 48 to 52. It reads the old bins only, so averages don't feed on each other.
Bins smoothed(const Bins& bins) {
  Bins result = bins;
  for (size_t i = 2; i + 2 < bins.size(); ++i)
    result[i] = (bins[i - 2] + bins[i - 1] + bins[i] + bins[i + 1] + bins[i + 2]) / 5;
  return result;
}

struct Range {
  float low = 0, high = 100;

  float width() const { return high - low; }
  // The range itself, or its middle twice if its ends have passed each other.
  Range ordered() const { return low <= high ? *this : Range{(low + high) / 2, (low + high) / 2}; }
};

// Where more of the skin lies than on average.
Range commonLightness(const Bins& bins) {
  const int64_t mean = std::accumulate(bins.begin(), bins.end(), int64_t{0}) / static_cast<int64_t>(bins.size());
  const auto isCommon = [=](int64_t bin) { return bin > mean; };
  const auto first = std::ranges::find_if(bins, isCommon);
  const auto last = std::find_if(bins.rbegin(), bins.rend(), isCommon);
  // Turns the iterators into bin numbers; rarer bins between both ends are included. If no bin
  // exceeds the mean, this gives 101 and -1, and the full range is returned, as it is for a single
  // common bin.
  const Range range = {static_cast<float>(first - bins.begin()), static_cast<float>(bins.rend() - last - 1)};
  return range.low < range.high ? range : Range();
}

// Around the most frequent chroma, down to half as frequent ones.
Range commonChroma(const Bins& bins) {
  // Bins 0 and 1, nearly grey, can't be the peak.
  const auto peak = std::max_element(bins.begin() + 2, bins.end());
  if (*peak <= 0) return {};
  const auto isRare = [half = *peak / 2](int64_t bin) { return bin < half; };
  const auto last = std::find_if(peak, bins.end(), isRare);
  // Starts at the peak itself and walks down. A peak of 100 in bin 20, with bins 15 and 26 the
  // nearest below 50, gives 15 to 26.
  const auto first = std::find_if(std::make_reverse_iterator(peak + 1), bins.rend(), isRare);
  return {first == bins.rend() ? 0 : static_cast<float>(bins.rend() - first - 1),
          last == bins.end() ? 100 : static_cast<float>(last - bins.begin())};
}

// Takes one range to another, and what lies outside of it along.
struct Stretch {
  Range from, to;

  float operator()(float x) const {
    const float inside = to.low + (x - from.low) * (to.width() / std::max(from.width(), 1.0f));
    // Values outside move by as much as the nearer end. From 40..60 to 38..64, 50 becomes 51, 30
    // becomes 28 and 70 becomes 74.
    return x < from.low ? x - from.low + to.low : x < from.high ? inside : x - from.high + to.high;
  }
};

// Lightness that colours add to, as the eye sees them.
inline float glowOf(float a, float b) { return 0.2f * std::sqrt(a * a + b * b); }

// Spreads the skin's lightness around its median, less where skin fills more of the picture.
Stretch lightnessStretch(const Range& common, float strength, float coverage, float skinL) {
  // At full strength an end moves by up to 6 while skin covers less than a tenth of the mask, and
  // by up to 4 from 15 percent on.
  const float most = 4 * strength * (coverage < 0.1f ? 1.5f : (0.25f - std::min(coverage, 0.15f)) / 0.1f);
  const float median = std::floor(skinL + 0.5f);
  const bool isInside = common.low <= median && median <= common.high;
  const float half = std::min(median - common.low, common.high - median);
  // With common lightness 50..80 and median 70, this is 60..80, and at a limit of 4 it is taken to
  // 56..84. A median outside the common range gives 0..100 on both sides, which changes nothing.
  const Range from = isInside ? Range{median - half, median + half} : Range();
  // An end already below 40 or above 87 isn't pushed further, and the others stop at these marks.
  const float down = common.low < 40 ? 0 : std::min(common.low - 40, most);
  const float up = common.high > 87 ? 0 : std::min(87 - common.high, most);
  return {from, Range{std::max(from.low - down, 0.0f), std::min(from.high + up, 100.0f)}.ordered()};
}

// Spreads the skin's chroma by as much as `strength` in all.
Stretch chromaStretch(const Range& common, float strength) {
  if (common.width() <= 0) return {};
  const Range to = {std::max(common.low - strength / 2, 0.0f), std::min(common.high + strength / 2, 100.0f)};
  // The line is extended by a tenth of the width on either side. Chroma 15..25 at strength 1 goes
  // to 14.5..25.5, a scale of 1.1, so the stretch takes 14..26 to 13.4..26.6.
  const float margin = common.width() / 10, scale = to.width() / common.width();
  const Range from = {std::max(common.low - margin, 0.0f), std::min(common.high + margin, 100.0f)};
  return {from, {to.low + (from.low - common.low) * scale, to.low + (from.high - common.low) * scale}};
}

float coverageOf(ConstPlane mask) {
  int64_t covered = 0;
  // A point counts however small its weight, as long as it isn't 0.
  for (int y = 0; y < mask.height; ++y) covered += mask.width - std::count(mask.row(y), mask.row(y) + mask.width, 0);
  return static_cast<float>(covered) / (static_cast<float>(mask.width) * static_cast<float>(mask.height));
}

// Lifts skin that is darker than its median, most in the middle between both.
class ShadowLift {
 public:
  // width_ is computed from low_, so low_ must be declared first. The table holds a power curve
  // that keeps both ends: with common lightness 50..70, median 70 and full strength, it runs from
  // 40 to 70 with exponent 2/3 and lifts 55 to about 58.9. A common range 50 or more wide gives
  // exponent 1, thus no lift.
  ShadowLift(const Range& common, float strength, float skinL)
      : low_(std::max(common.low - 10, 0.0f)), width_(std::floor(skinL) - low_) {
    const float flatness = strength * std::max(1 - common.width() / 50, 0.0f);
    if (width_ <= 0) return;
    for (size_t i = 0; i < values_.size(); ++i)
      values_[i] = low_ + width_ * std::pow(static_cast<float>(i) / kSteps, 1 / (1 + std::min(flatness, 0.5f)));
  }
  void apply(const uint8_t* __restrict weights, int width, float* __restrict lightness) const {
    if (width_ <= 0) return;
    for (int x = 0; x < width; ++x) {
      const float l = lightness[x], place = (l - low_) / width_;
      // Place stays below 1, so `below` is at most 255 and the entry after it exists.
      if (weights[x] == 0 || place < 0 || place >= 1) continue;
      const float step = place * kSteps;
      const int below = static_cast<int>(step);
      const float lifted = values_[below] + (values_[below + 1] - values_[below]) * (step - static_cast<float>(below));
      lightness[x] = l + weights[x] * (1 / 255.0f) * (lifted - l);
    }
  }

 private:
  static constexpr int kSteps = 256;
  float low_, width_;
  std::array<float, kSteps + 1> values_ = {};
};

void addDepth(const Stretch& lightness, const Stretch& chroma, const uint8_t* __restrict weights, int width,
              float* __restrict l, float* __restrict a, float* __restrict b) {
  for (int x = 0; x < width; ++x) {
    const float weight = weights[x] * (1 / 255.0f), glow = glowOf(a[x], b[x]);
    // The stretch works on the lightness as seen, so the glow is added before and taken off after
    // it.
    const float spread = std::min(std::max(lightness(l[x] + glow) - glow, 0.0f), 100.0f);
    const float share = spread * 0.01f;
    // Moves only part of the way, by how bright the result is: about 28 percent at 20, 56 at 50
    // and 65 at 80.
    l[x] += weight * 1.625f * (share - share * share * 0.625f) * (spread - l[x]);
    const float now = 5 * glow, wanted = std::min(std::max(chroma(now), 0.0f), 100.0f);
    // One factor for a and b keeps the hue. The tiny lower bound avoids dividing by zero for grey,
    // which stays grey.
    const float scale = 1 + weight * (wanted / std::max(now, 1e-6f) - 1);
    a[x] *= scale;
    b[x] *= scale;
  }
}

}  // namespace

void shadeSkin(const LabSkin& skin, const LabFrame& frame, const LabPlanes& band, const FramePart& place) {
  const LabFace& face = skin.states[0];
  // Histograms describe one face, so several states get no shading.
  if (skin.count != 1 || !face.hasHistograms || !frame.abMask) return;
  const float strength = static_cast<float>(std::clamp(frame.wanted[0].iSkinShadingLevel, 0, 100)) / 100;
  if (strength == 0) return;

  const Range lightness = commonLightness(smoothed(smoothed(face.histogramL)));
  const Range chroma = commonChroma(smoothed(smoothed(face.histogramC)));
  if (frame.brightenMask) {
    // Runs before the spreading, which then works on the lifted lightness.
    const ShadowLift lift(lightness, strength, face.skinL);
    MaskRows mask(*frame.brightenMask, place);
    for (int y = 0; y < band.l.height; ++y)
      if (const uint8_t* weights = mask.row(y)) lift.apply(weights, band.l.width, band.l.row(y));
  }
  const Stretch spreadL = lightnessStretch(lightness, strength, coverageOf(plane(*frame.abMask)), face.skinL);
  const Stretch spreadC = chromaStretch(chroma, strength);
  MaskRows mask(*frame.abMask, place);
  for (int y = 0; y < band.l.height; ++y)
    if (const uint8_t* weights = mask.row(y))
      addDepth(spreadL, spreadC, weights, band.l.width, band.l.row(y), band.a.row(y), band.b.row(y));
}

}  // namespace kelo
