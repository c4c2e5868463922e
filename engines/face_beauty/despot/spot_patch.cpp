/*
 * Computes new samples for a patch around a spot: a smooth surface drawn from a thin ring of skin
 * around it, with the spot's own fine texture laid over it. SpotSolver::solve places the patch,
 * marks region and ring, checks that the ring is even in each channel, and then finds texture and
 * fills. The steps hand their results on in shared scratch members, so they have to run in this
 * order and one solver can't serve two threads at once. PlacedSpots translates between the pixels
 * of the mask and those of the skin, whose sizes may differ.
 */
#include "engines/face_beauty/despot/spot_patch.h"

#include <algorithm>
#include <numeric>
#include <span>

#include "imagelib/base/point.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/summed_area.h"

namespace kelo {
namespace {

// One step up or down, the same for the same place.
class Dither {
 public:
  explicit Dither(const VRECT& place) : state_(static_cast<uint32_t>(place.left * 7919 + place.top)) {}
  int operator()() {
    state_ = state_ * 1664525 + 1013904223;
    // Takes the upper bits, as the low ones of such a generator repeat after a few steps.
    return static_cast<int>((state_ >> 16) % 3) - 1;
  }

 private:
  uint32_t state_;
};

// Needs at least one sample, as do the two below; isRingEven returns before calling them when
// there is none.
float meanOf(std::span<const float> samples) {
  return std::accumulate(samples.begin(), samples.end(), 0.0f) / static_cast<float>(samples.size());
}

float varianceOf(std::span<const float> samples) {
  const float mean = meanOf(samples);
  float squares = 0;
  for (const float sample : samples) squares += (sample - mean) * (sample - mean);
  return squares / static_cast<float>(samples.size());
}

// From the darkest fifth to the brightest one, of sorted samples.
float rangeOf(std::span<const float> samples) {
  // 40 samples compare 9 at either end. The added 1 makes it work for fewer than five.
  const size_t fifth = samples.size() / 5 + 1;
  return meanOf(samples.last(fifth)) - meanOf(samples.first(fifth));
}

}  // namespace

PlacedSpots::PlacedSpots(ConstPlane mask, const SkinSamples& skin)
    : mask_(mask), height_(skin.height()), columns_(skin.width()) {
  // Computed once per column, because read looks it up for each sample. For a mask twice as wide
  // as the skin, column 30 reads column 60.
  for (int x = 0; x < skin.width(); ++x) columns_[x] = x * mask.width / skin.width();
}

VRECT PlacedSpots::place(const VRECT& rect) const {
  const auto width = static_cast<int>(columns_.size());
  // Edges round down, so a narrow spot may shrink to nothing; SpotSolver::place turns down sides
  // below 2.
  return {rect.left * width / mask_.width, rect.top * height_ / mask_.height, rect.right * width / mask_.width,
          rect.bottom * height_ / mask_.height};
}

void PlacedSpots::read(int x, int y, int count, uint8_t* out) const {
  const uint8_t* row = mask_.row(y * mask_.height / height_);
  // Makes any mask value 1. Callers keep x + count within the skin's width.
  for (int i = 0; i < count; ++i) out[i] = row[columns_[x + i]] != 0;
}

bool SpotSolver::place(const VRECT& spot, SpotPatch& patch) {
  constexpr int kLargestSide = 100;  // the shorter one
  const int size = std::min(widthOf(spot), heightOf(spot));
  if (size < 2) return false;
  // For a size of 12, a diffBlurRadius of 3 and a dilation of 8, the texture radius is 3 and the
  // margin 6, so the patch's shorter side is 24.
  textureRadius_ = std::max(std::min(size * param_.diffBlurRadius / 10, dilation_), 2);
  margin_ = std::min(std::max(textureRadius_, size / 2), dilation_);
  patch.rect = {spot.left - margin_, spot.top - margin_, spot.right + margin_, spot.bottom + margin_};
  if (std::min(patch.width(), patch.height()) > kLargestSide) return false;
  // findTexture averages over squares that reach textureRadius_ beyond the patch, so that band has
  // to lie inside the skin too.
  return patch.rect.left >= textureRadius_ && patch.rect.top >= textureRadius_ &&
         patch.rect.right + textureRadius_ <= skin_.width() && patch.rect.bottom + textureRadius_ <= skin_.height();
}

void SpotSolver::dilate(const std::vector<uint8_t>& mask, int width, int height, int radius,
                        std::vector<uint8_t>& out) {
  // The table has an extra row and column for the empty sums, which lets a square start at 0
  // without a special case.
  const int64_t pitch = width + 1;
  sums_.resize(pitch * (height + 1));
  sumArea({mask.data(), width, height, width}, sums_.data(), pitch);
  out.resize(mask.size());
  for (int y = 0; y < height; ++y) {
    const uint32_t* above = sums_.data() + std::max(y - radius, 0) * pitch;
    const uint32_t* below = sums_.data() + std::min(y + radius + 1, height) * pitch;
    for (int x = 0; x < width; ++x) {
      const int left = std::max(x - radius, 0), right = std::min(x + radius + 1, width);
      // The sums differ if the square, cut off at the patch's edge, holds any marked pixel. This
      // costs the same for any radius.
      out[y * width + x] = below[right] - below[left] != above[right] - above[left];
    }
  }
}

// The spot grown by its margin, but not up to the patch's edge, and the ring of samples around it.
void SpotSolver::findRegion(SpotPatch& patch) {
  const int width = patch.width(), height = patch.height();
  mask_.resize(size_t(width) * height);
  for (int y = 0; y < height; ++y) spots_.read(patch.rect.left, patch.rect.top + y, width, &mask_[y * width]);
  dilate(mask_, width, height, margin_, patch.region);
  // Leaves room for the ring: a region that touched the edge would be open there.
  for (int x = 0; x < width; ++x) patch.region[x] = patch.region[(height - 1) * width + x] = 0;
  for (int y = 0; y < height; ++y) patch.region[y * width] = patch.region[y * width + width - 1] = 0;

  // Growing by one pixel and leaving out the region makes a ring one pixel wide. As the region
  // covers the mask except on the cleared edge, other spots can meet the ring only there.
  dilate(patch.region, width, height, 1, dilated_);
  ring_.resize(mask_.size());
  // Other spots on the ring tell nothing of the skin.
  for (size_t i = 0; i < ring_.size(); ++i) ring_[i] = dilated_[i] && !patch.region[i] && !mask_[i];
}

// Picks one channel out of the interleaved bytes and packs it in the order of ring_, so one index
// serves both.
void SpotSolver::read(int channel, const SpotPatch& patch) {
  samples_[channel].resize(ring_.size());
  uint8_t* out = samples_[channel].data();
  for (int y = patch.rect.top; y < patch.rect.bottom; ++y) {
    const uint8_t* row = skin_.bytes.row(y) + channel;
    for (int x = patch.rect.left; x < patch.rect.right; ++x) *out++ = row[x * skin_.channels];
  }
}

bool SpotSolver::isRingEven(int channel) {
  ringSamples_.clear();
  for (size_t i = 0; i < ring_.size(); ++i)
    if (ring_[i] != 0) ringSamples_.push_back(samples_[channel][i]);
  // Also keeps findTexture from dividing by a ring size of 0.
  if (ringSamples_.empty()) return false;
  const float variance = varianceOf(ringSamples_);
  // The quick mode skips the sorting and has a stricter variance instead. A ring half at 180 and
  // half at 220 has a variance of 400: too much here, while below it is the range of 40 that
  // fails.
  if (param_.bOptPerformance) return variance <= 330;
  if (variance > 480) return false;
  // Sorts a copy, so samples_ keeps its order. Afterwards fill needs no more than the number of
  // ring samples.
  std::ranges::sort(ringSamples_);
  return rangeOf(ringSamples_) <= 35;
}

void SpotSolver::findTexture(int channel, const SpotPatch& patch) {
  const int radius = textureRadius_, side = 2 * radius + 1, area = side * side;
  const int width = patch.width(), height = patch.height();
  // The table covers the patch and a band of the radius on all sides, so the square around sample
  // x starts at column x.
  const int64_t pitch = width + 2 * radius + 1;
  sums_.resize(pitch * (height + 2 * radius + 1));
  const int firstByte = (patch.rect.left - radius) * skin_.channels + channel;
  const ConstPlane around =
      skin_.bytes.part(firstByte, patch.rect.top - radius, width + 2 * radius, height + 2 * radius);
  skin_.channels == 1 ? sumArea<1>(around, sums_.data(), pitch) : sumArea<2>(around, sums_.data(), pitch);

  // How much darker each sample is than its neighbours.
  texture_.resize(ring_.size());
  int onRing = 0, ringSize = 0;
  for (int y = 0; y < height; ++y) {
    const uint32_t *above = sums_.data() + y * pitch, *below = above + side * pitch;
    for (int x = 0; x < width; ++x) {
      const int i = y * width + x;
      const auto sum = static_cast<int>(below[x + side] - below[x] - above[x + side] + above[x]);
      texture_[i] = std::max((sum + area / 2) / area - samples_[channel][i], 0);
      onRing += ring_[i] != 0 ? texture_[i] : 0;
      ringSize += ring_[i] != 0;
    }
  }
  // What is stronger than in the skin around is the spot's own edge.
  const int strongest = 5 * onRing / ringSize + 1;
  // Starts anew from the same place for each channel, which gives all channels the same pattern.
  Dither dither(patch.rect);
  // From here on texture_ is what gets added to the smooth surface, so darker is negative. With a
  // total of 60 on 40 ring samples the limit is 300 / 40 + 1 = 8, and values run from -9 to 1.
  for (int& detail : texture_) detail = dither() - std::min(detail, strongest);
}

void SpotSolver::fill(int channel, SpotPatch& patch) {
  // Added everywhere, so that samples that the ring doesn't reach get its mean.
  constexpr float kTrace = 1e-6f;
  // Takes the texture off the ring first, since it is added again at the end. Samples off the ring
  // are 0 here and in the weights.
  values_.resize(ring_.size());
  for (size_t i = 0; i < ring_.size(); ++i)
    values_[i] = ring_[i] * static_cast<float>(samples_[channel][i] - texture_[i]);
  const float mean = std::accumulate(values_.begin(), values_.end(), 0.0f) / static_cast<float>(ringSamples_.size());
  const PlaneOf<float> plane = {values_.data(), patch.width(), patch.height(), patch.width()};
  // Spreads in place. Dividing by the weights, spread the same way, turns the result into an
  // average of ring samples: 3.8 at a weight of 0.02 is 190.
  pyramid_.spread(plane, plane);
  patch.values[channel].resize(ring_.size());
  for (size_t i = 0; i < ring_.size(); ++i) {
    const float smooth = (values_[i] + kTrace * mean) / (weights_[i] + kTrace);
    patch.values[channel][i] = saturate<uint8_t>(smooth + static_cast<float>(texture_[i]) + 0.5f);
  }
}

bool SpotSolver::solve(const VRECT& spot, SpotPatch& patch) {
  if (!place(spot, patch)) return false;
  findRegion(patch);
  for (int channel = 0; channel < skin_.channels; ++channel) {
    read(channel, patch);
    // Checked for all channels before any is filled. On false the patch may already have a rect
    // and region, but its values aren't those of this spot.
    if (!isRingEven(channel)) return false;
  }
  const int width = patch.width(), height = patch.height();
  // Depends on the ring alone, so one set of weights serves all channels.
  weights_.resize(ring_.size());
  pyramid_.spread({ring_.data(), width, height, width}, {weights_.data(), width, height, width});
  for (int channel = 0; channel < skin_.channels; ++channel) {
    findTexture(channel, patch);
    fill(channel, patch);
  }
  return true;
}

}  // namespace kelo
