#include "standins/kelo_bokeh/lens.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <memory>

namespace kelo::bokeh {
namespace {

constexpr int kChannels = 4;
constexpr float kLargestDisc = 12;  // pixels; larger discs are drawn on reduced light
constexpr float kSmallestDisc = 1.5f;
constexpr float kStep = 1.6f;  // from one disc to the next

// The mean light under a disc around each pixel, by running sums of the rows. Sums of whole numbers don't lose what is
// dark beside what is bright; beyond the edges there is no light.
class Discs {
 public:
  // The light may be reduced, while radii stay those of the whole picture. Where they are given, light counts less that
  // would make a much smaller disc itself.
  Discs(const Field& light, float reduction, const Field* radii, float wholeRadius)
      : light_(light),
        radii_(radii),
        wholeRadius_(wholeRadius),
        reach_(static_cast<int>(wholeRadius / reduction)),
        margin_(columns(wholeRadius / reduction) + 1),
        stride_((light.width + 2 * margin_) * kChannels) {
    const float radius = wholeRadius / reduction;
    for (int dy = -reach_; dy <= reach_; ++dy) {
      halfWidths_.push_back(columns(std::sqrt(radius * radius - static_cast<float>(dy * dy))));
      area_ += static_cast<float>(2 * halfWidths_.back() + 1);
    }
  }

  // Goes through rows from the top down, with the sums of only as many as a disc is high.
  class Rows {
   public:
    explicit Rows(const Discs& discs)
        : discs_(discs),
          count_(2 * discs.reach_ + 1),
          sums_(std::make_unique_for_overwrite<uint32_t[]>(size_t{1} * count_ * discs.stride_)) {}

    void operator()(int y, std::vector<float>& means) {
      const int reach = discs_.reach_, height = discs_.light_.height;
      for (next_ = std::max(next_, y - reach); next_ <= std::min(y + reach, height - 1); ++next_)
        discs_.addUp(next_, sums(next_));
      total_.assign(discs_.light_.rowSize(), 0);
      for (int dy = std::max(-reach, -y); dy <= std::min(reach, height - 1 - y); ++dy) {
        const int halfWidth = discs_.halfWidths_[dy + reach];
        const uint32_t *right = sums(y + dy) + halfWidth * kChannels,
                       *left = sums(y + dy) - (halfWidth + 1) * kChannels;
        for (size_t i = 0; i < total_.size(); ++i) total_[i] += right[i] - left[i];
      }
      means.resize(total_.size());
      const float scale = 1 / (kUnit * discs_.area_);
      for (size_t i = 0; i < total_.size(); ++i) means[i] = static_cast<float>(static_cast<int32_t>(total_[i])) * scale;
    }

   private:
    uint32_t* sums(int y) {
      return sums_.get() + size_t{1} * (y % count_) * discs_.stride_ + discs_.margin_ * kChannels;
    }

    const Discs& discs_;
    const int count_;
    std::unique_ptr<uint32_t[]> sums_;
    std::vector<uint32_t> total_;
    int next_ = 0;  // the first row without sums
  };

  Field means(Threads threads) const {
    Field means = Field::unset(light_.width, light_.height, kChannels);
    parallelRows(threads, light_.height, 1, [&](int first, int end) {
      Rows rows(*this);
      std::vector<float> values;
      for (int y = first; y < end; ++y) {
        rows(y, values);
        std::ranges::copy(values, means.row(y));
      }
    });
    return means;
  }

 private:
  static constexpr float kUnit = 1 << 16, kBrightest = 64;  // so that no disc's sum grows beyond 31 bits

  static int columns(float length) { return static_cast<int>(length + 0.25f); }

  void addUp(int y, uint32_t* sum) const {
    std::fill_n(sum - margin_ * kChannels, margin_ * kChannels, 0);
    const float* row = light_.row(y);
    const float* radii = radii_ ? radii_->row(y) : nullptr;
    for (int x = 0; x < light_.width; ++x, row += kChannels, sum += kChannels) {
      const float own = radii ? std::min(radii[x] / wholeRadius_, 1.0f) : 1;
      for (int c = 0; c < kChannels; ++c)
        sum[c] = sum[c - kChannels] +
                 static_cast<uint32_t>(static_cast<int32_t>(std::min(row[c], kBrightest) * own * own * kUnit + 0.5f));
    }
    for (int i = 0; i < margin_ * kChannels; ++i) sum[i] = sum[i - kChannels];
  }

  const Field& light_;
  const Field* const radii_;
  const float wholeRadius_;
  const int reach_;   // rows of the disc above and below its middle
  const int margin_;  // pixels beside each row
  const int stride_;
  std::vector<int> halfWidths_;  // of the disc's rows
  float area_ = 0;
};

// Adds the discs of one size to the pixels that want it. A pixel between two sizes takes some of the smaller one, and
// whatever it still lacks from the larger. What makeRows() returns gives the discs of a row, from the top down. Says
// whether any pixel out of focus still lacks some.
template <class MakeRows>
bool addDiscs(MakeRows&& makeRows, float radius, const Field& radii, Field& result, Threads threads) {
  constexpr float kEnough = 0.15f;  // of a disc's area with light in it
  std::atomic<bool> lacks = false;
  parallelRows(threads, result.height, 1, [&](int first, int end) {
    auto rowOf = makeRows();
    std::vector<float> row;
    bool lacksHere = false;
    for (int y = first; y < end; ++y) {
      rowOf(y, row);
      const float* wanted = radii.row(y);
      float* out = result.row(y);
      for (int x = 0; x < result.width; ++x, out += kChannels) {
        const float* disc = row.data() + x * kChannels;
        const float fits = std::clamp((radius * kStep - wanted[x]) / (radius * kStep - radius), 0.0f, 1.0f);
        const float share = (1 - out[3]) * fits * std::min(disc[3] / kEnough, 1.0f);
        if (share > 0)
          for (int c = 0; c < 3; ++c) out[c] += disc[c] / disc[3] * share;
        out[3] += share;
        lacksHere |= out[3] < 0.999f && wanted[x] > 0.01f;
      }
    }
    if (lacksHere) lacks = true;
  });
  return lacks;
}

}  // namespace

Field blurred(const Field& light, float radius, Threads threads) {
  if (radius > kLargestDisc) return blurred(halved(light, threads), radius / 2, threads);
  Field all = light;
  std::ranges::fill(all.values, 1.0f);
  Field result = Discs(light, 1, nullptr, std::max(radius, 1.0f)).means(threads);
  const Field inside = Discs(all, 1, nullptr, std::max(radius, 1.0f)).means(threads);
  for (size_t i = 0; i < result.values.size(); ++i) result.values[i] /= inside.values[i];
  return result;
}

Field blurred(const Field& light, const Field& radii, Threads threads) {
  Field result(light.width, light.height, kChannels);
  const float smallest = *std::ranges::min_element(radii.values);
  const float largest = static_cast<float>(std::max(light.width, light.height)) / 4;
  Field reducedLight, reducedRadii;
  const Field *currentLight = &light, *currentRadii = &radii;
  float reduction = 1;
  for (float radius = kSmallestDisc; radius < largest * kStep; radius *= kStep) {
    if (radius > kLargestDisc * reduction) {
      reducedLight = halved(*currentLight, threads);
      reducedRadii = halved(*currentRadii, threads);
      currentLight = &reducedLight;
      currentRadii = &reducedRadii;
      reduction *= 2;
    }
    if (radius * kStep < smallest) continue;
    const Discs discs(*currentLight, reduction, currentRadii, radius);
    bool lacks;
    if (reduction == 1) {
      lacks = addDiscs([&] { return Discs::Rows(discs); }, radius, radii, result, threads);
    } else {
      const Field means = discs.means(threads);
      const auto stretchedRows = [&] {
        return [&](int y, std::vector<float>& row) { stretchedRow(means, y, light.width, light.height, row); };
      };
      lacks = addDiscs(stretchedRows, radius, radii, result, threads);
    }
    if (!lacks) break;
  }
  for (size_t i = 0; i < result.values.size(); i += kChannels)
    for (int c = 0; c < 3 && result.values[i + 3] > 0; ++c) result.values[i + c] /= result.values[i + 3];
  return result;
}

}  // namespace kelo::bokeh
