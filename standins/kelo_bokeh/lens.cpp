#include "standins/kelo_bokeh/lens.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <utility>

namespace kelo::bokeh {
namespace {

constexpr int kChannels = 4;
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
        stride_((light.width + 2 * margin_) * kChannels),
        sums_(std::make_unique_for_overwrite<uint32_t[]>(size_t{1} * (2 * reach_ + 1) * stride_)),
        total_(light.rowSize()) {
    const float radius = wholeRadius / reduction;
    for (int dy = -reach_; dy <= reach_; ++dy) {
      halfWidths_.push_back(columns(std::sqrt(radius * radius - static_cast<float>(dy * dy))));
      area_ += 2 * halfWidths_.back() + 1;
    }
  }

  // The means of a row from one pixel to before another, times its share of the disc's area. Goes through rows from the
  // top down, with the sums of only as many as a disc is high.
  void operator()(int y, int left, int right, float* means) {
    const int top = std::max(y - reach_, 0), bottom = std::min(y + reach_, light_.height - 1);
    for (next_ = std::max(next_, top); next_ <= bottom; ++next_) addUp(next_, sums(next_));
    std::fill(total_.begin() + left * kChannels, total_.begin() + right * kChannels, 0);
    for (int row = top; row <= bottom; ++row) {
      const int halfWidth = halfWidths_[row - y + reach_];
      const uint32_t *after = sums(row) + halfWidth * kChannels, *before = sums(row) - (halfWidth + 1) * kChannels;
      for (int i = left * kChannels; i < right * kChannels; ++i) total_[i] += after[i] - before[i];
    }
    const float scale = 1 / (kUnit * static_cast<float>(area_));
    for (int i = left * kChannels; i < right * kChannels; ++i)
      means[i] = static_cast<float>(static_cast<int32_t>(total_[i])) * scale;
  }

  // How much of each disc lies inside the picture.
  void sharesInside(int y, std::vector<float>& shares) const {
    std::vector<int> inside(light_.width);
    for (int row = std::max(y - reach_, 0); row <= std::min(y + reach_, light_.height - 1); ++row) {
      const int halfWidth = halfWidths_[row - y + reach_];
      for (int x = 0; x < light_.width; ++x)
        inside[x] += std::min(x + halfWidth, light_.width - 1) - std::max(x - halfWidth, 0) + 1;
    }
    shares.resize(inside.size());
    for (size_t x = 0; x < inside.size(); ++x) shares[x] = static_cast<float>(inside[x]) / static_cast<float>(area_);
  }

 private:
  static constexpr float kUnit = 1 << 16, kBrightest = 64;  // so that no disc's sum grows beyond 31 bits

  static int columns(float length) { return static_cast<int>(length + 0.25f); }

  uint32_t* sums(int y) { return sums_.get() + size_t{1} * (y % (2 * reach_ + 1)) * stride_ + margin_ * kChannels; }

  void addUp(int y, uint32_t* sum) const {
    std::fill_n(sum - margin_ * kChannels, margin_ * kChannels, 0);
    const float* row = light_.row(y);
    const float* radii = radii_ ? radii_->row(y) : nullptr;
    for (int x = 0; x < light_.width; ++x) {
      const float own = radii ? std::min(radii[x] / wholeRadius_, 1.0f) : 1;
      for (int c = 0; c < kChannels; ++c)
        sum[x * kChannels + c] = static_cast<uint32_t>(
            static_cast<int32_t>(std::min(row[x * kChannels + c], kBrightest) * own * own * kUnit + 0.5f));
    }
    for (int i = 0; i < light_.width * kChannels; ++i) sum[i] += sum[i - kChannels];
    sum += light_.width * kChannels;
    for (int i = 0; i < margin_ * kChannels; ++i) sum[i] = sum[i - kChannels];
  }

  const Field& light_;
  const Field* const radii_;
  const float wholeRadius_;
  const int reach_;   // rows of the disc above and below its middle
  const int margin_;  // pixels beside each row
  const int stride_;
  std::vector<int> halfWidths_;  // of the disc's rows
  int area_ = 0;
  std::unique_ptr<uint32_t[]> sums_;
  std::vector<uint32_t> total_;
  int next_ = 0;  // the first row without sums
};

// Adds the discs of one size to the pixels that want it. A pixel between two sizes takes some of the smaller one, and
// whatever it still lacks from the larger. makeRow(y, left, right, row) gives the discs of a part of a row, from the
// top down. Says whether any pixel that is seen lacked some.
template <class MakeRow>
bool addDiscs(MakeRow&& makeRow, float radius, const Field& radii, const Field& shown, Field& result) {
  constexpr float kEnough = 0.15f;  // of a disc's area with light in it
  std::vector<float> row(result.rowSize());
  bool lacks = false;
  for (int y = result.first; y < result.end; ++y) {
    const float *wanted = radii.row(y), *seen = shown.row(y);
    float* const out = result.row(y);
    const auto isWhole = [&](int x) { return seen[x] <= 0 || out[x * kChannels + 3] >= 0.999f; };
    int left = 0, right = result.width;
    while (left < right && isWhole(left)) ++left;
    while (left < right && isWhole(right - 1)) --right;
    if (left == right) continue;
    lacks = true;
    const auto isLarger = [&](int x) { return wanted[x] >= radius * kStep; };
    while (left < right && isLarger(left)) ++left;
    while (left < right && isLarger(right - 1)) --right;
    if (left == right) continue;
    makeRow(y, left, right, row.data());
    for (int x = left; x < right; ++x) {
      const float* disc = row.data() + x * kChannels;
      float* pixel = out + x * kChannels;
      const float fits = std::min(std::max((radius * kStep - wanted[x]) / (radius * kStep - radius), 0.0f), 1.0f);
      const float share = (1 - pixel[3]) * fits * std::min(disc[3] / kEnough, 1.0f);
      const float scale = share > 0 ? share / disc[3] : 0;
      for (int c = 0; c < kChannels; ++c) pixel[c] += disc[c] * scale;
    }
  }
  return lacks;
}

}  // namespace

Field blurred(const Field& light, float radius, int first, int end) {
  Field result = Field::unsetRows(light.width, light.height, kChannels, first, end);
  Discs discs(light, 1, nullptr, std::max(radius, 1.0f));
  std::vector<float> inside;
  for (int y = first; y < end; ++y) {
    float* row = result.row(y);
    discs(y, 0, light.width, row);
    discs.sharesInside(y, inside);
    for (int i = 0; i < light.rowSize(); ++i) row[i] /= inside[i / kChannels];
  }
  return result;
}

Lens::Lens(Field light, Field radii, Threads threads) {
  const float largest = static_cast<float>(std::max(light.width, light.height)) / 2;
  float reduction = 2;
  for (float radius = kSmallestDisc; radius < largest * kStep; radius *= kStep) {
    if (radius <= kReach) continue;
    if (radius > kReach * reduction) {
      light = halved(light, threads);
      radii = halved(radii, threads);
      reduction *= 2;
    }
    Field means = Field::unset(light.width, light.height, kChannels);
    parallelRows(threads, means.height, 1, [&](int first, int end) {
      Discs discs(light, reduction, &radii, radius);
      for (int y = first; y < end; ++y) discs(y, 0, means.width, means.row(y));
    });
    large_.push_back({radius, std::move(means)});
  }
}

Field Lens::blurred(const Field& light, const Field& radii, const Field& shown) const {
  Field result = Field::unsetRows(light.width, light.height, kChannels, shown.first, shown.end);
  std::ranges::fill(result.values, 0.0f);
  bool lacks = true;
  for (float radius = kSmallestDisc; radius <= kReach && lacks; radius *= kStep)
    lacks = addDiscs(Discs(light, 1, &radii, radius), radius, radii, shown, result);
  for (size_t i = 0; i < large_.size() && lacks; ++i) {
    Stretcher stretcher(large_[i].means, light.width, light.height);
    const auto stretchedDiscs = [&](int y, int left, int right, float* row) { stretcher.draw(y, left, right, row); };
    lacks = addDiscs(stretchedDiscs, large_[i].radius, radii, shown, result);
  }
  float* const pixels = result.values.data();
  for (size_t i = 0; i < result.values.size(); i += kChannels) {
    const float scale = pixels[i + 3] > 0 ? 1 / pixels[i + 3] : 0;
    for (int c = 0; c < kChannels; ++c) pixels[i + c] *= scale;
  }
  return result;
}

}  // namespace kelo::bokeh
