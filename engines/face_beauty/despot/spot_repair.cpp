#include "engines/face_beauty/despot/spot_repair.h"

#include <array>
#include <cmath>
#include <numeric>

#include "engines/face_beauty/despot/convolution_pyramid.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/summed_area.h"

namespace kelo {
namespace {

constexpr int kChannels = 2;  // at most, side by side

// Luma, or the chroma pairs.
struct Samples {
  ConstPlane source;  // as it was before the first repair
  Plane target;
  int channels;

  int width() const { return target.width / channels; }
  int height() const { return target.height; }
};

// The mask of spots as seen from the pixels of a plane.
class PlacedSpots {
 public:
  PlacedSpots(ConstPlane mask, int width, int height) : mask_(mask), height_(height), columns_(width) {
    for (int x = 0; x < width; ++x) columns_[x] = x * mask.width / width;
  }

  // From pixel (x, y) on, 1 on spots.
  void read(int x, int y, int count, uint8_t* out) const {
    const uint8_t* row = mask_.row(y * mask_.height / height_);
    for (int i = 0; i < count; ++i) out[i] = row[columns_[x + i]] != 0;
  }
  VRECT place(const VRECT& rect) const {
    const auto width = static_cast<int>(columns_.size());
    return {rect.left * width / mask_.width, rect.top * height_ / mask_.height, (rect.right + 1) * width / mask_.width,
            (rect.bottom + 1) * height_ / mask_.height};
  }

 private:
  ConstPlane mask_;
  int height_;
  std::vector<int> columns_;
};

// What is to be written for one spot.
struct Patch {
  VRECT rect = {};
  std::vector<uint8_t> region;  // 255 where pixels are replaced
  std::array<std::vector<uint8_t>, kChannels> values;
  bool isRepaired = false;

  int width() const { return rect.right - rect.left; }
  int height() const { return rect.bottom - rect.top; }
};

struct Reach {
  int texture;  // radius of what counts as fine texture
  int margin;   // how far the repair goes beyond the spot
};

Reach reachOf(const VRECT& spot, int dilation, int blurRadius) {
  const int size = std::min(spot.right - spot.left, spot.bottom - spot.top);
  const int texture = std::max(std::min(size * blurRadius / 10, dilation), 2);
  return {texture, std::min(std::max(texture, size / 2), dilation)};
}

class Dither {
 public:
  explicit Dither(const VRECT& place) : state_(static_cast<uint32_t>(place.left * 7919 + place.top)) {}
  int operator()() {
    state_ = state_ * 1664525 + 1013904223;
    return static_cast<int>((state_ >> 16) % 3) - 1;
  }

 private:
  uint32_t state_;
};

// Works out patches one after the other, in memory that it keeps.
class SpotSolver {
 public:
  SpotSolver(const Samples& samples, const PlacedSpots& spots, int dilation, const DespotParam& param)
      : samples_(samples), spots_(spots), dilation_(dilation), param_(param) {}

  void solve(const VRECT& spot, Patch& patch);

 private:
  bool place(const VRECT& spot, Patch& patch);
  void findRegion(Patch& patch);
  bool isRingEven(int channel, const Patch& patch);
  void findTexture(int channel, const Patch& patch);
  void fill(int channel, Patch& patch);
  void dilate(const std::vector<uint8_t>& mask, int width, int height, int radius, std::vector<uint8_t>& out);

  template <class T>
  static PlaneOf<T> asPlane(std::vector<T>& values, const Patch& patch) {
    values.resize(size_t(patch.width()) * patch.height());
    return {values.data(), patch.width(), patch.height(), patch.width()};
  }
  uint8_t sample(int channel, int x, int y) const { return samples_.source.row(y)[x * samples_.channels + channel]; }

  const Samples& samples_;
  const PlacedSpots& spots_;
  const int dilation_;
  const DespotParam& param_;

  Reach reach_ = {};
  std::vector<uint8_t> mask_, dilated_, window_, ringValues_;
  std::vector<uint32_t> sums_;
  std::vector<int> texture_;
  std::vector<float> ring_, weights_, values_;
  ConvolutionPyramid pyramid_;
};

bool SpotSolver::place(const VRECT& spot, Patch& patch) {
  if (spot.right - spot.left < 2 || spot.bottom - spot.top < 2) return false;
  reach_ = reachOf(spot, dilation_, param_.diffBlurRadius);
  const int margin = reach_.margin, frame = margin + reach_.texture;
  patch.rect = {spot.left - margin, spot.top - margin, spot.right + margin, spot.bottom + margin};
  return spot.left >= frame && spot.top >= frame && spot.right + frame <= samples_.width() &&
         spot.bottom + frame <= samples_.height();
}

void SpotSolver::dilate(const std::vector<uint8_t>& mask, int width, int height, int radius,
                        std::vector<uint8_t>& out) {
  const int64_t pitch = width + 1;
  sums_.resize(pitch * (height + 1));
  sumArea({mask.data(), width, height, width}, sums_.data(), pitch);
  out.resize(mask.size());
  for (int y = 0; y < height; ++y) {
    const uint32_t* above = sums_.data() + std::max(y - radius, 0) * pitch;
    const uint32_t* below = sums_.data() + std::min(y + radius + 1, height) * pitch;
    for (int x = 0; x < width; ++x) {
      const int left = std::max(x - radius, 0), right = std::min(x + radius + 1, width);
      out[y * width + x] = below[right] - below[left] != above[right] - above[left] ? 255 : 0;
    }
  }
}

// The spot grown by the margin, but not up to the patch's edge, and the ring of pixels around it.
void SpotSolver::findRegion(Patch& patch) {
  const int width = patch.width(), height = patch.height();
  mask_.resize(size_t(width) * height);
  for (int y = 0; y < height; ++y) spots_.read(patch.rect.left, patch.rect.top + y, width, &mask_[y * width]);
  dilate(mask_, width, height, reach_.margin, patch.region);
  for (int x = 0; x < width; ++x) patch.region[x] = patch.region[(height - 1) * width + x] = 0;
  for (int y = 0; y < height; ++y) patch.region[y * width] = patch.region[y * width + width - 1] = 0;

  dilate(patch.region, width, height, 1, dilated_);
  ring_.resize(mask_.size());
  // Other spots on the ring tell nothing of the skin.
  for (size_t i = 0; i < ring_.size(); ++i) ring_[i] = dilated_[i] && !patch.region[i] && !mask_[i];
}

bool SpotSolver::isRingEven(int channel, const Patch& patch) {
  ringValues_.clear();
  for (int y = 0; y < patch.height(); ++y)
    for (int x = 0; x < patch.width(); ++x)
      if (ring_[y * patch.width() + x]) ringValues_.push_back(sample(channel, patch.rect.left + x, patch.rect.top + y));
  if (ringValues_.empty()) return false;

  const auto meanOf = [](auto first, auto last) {
    return static_cast<float>(std::accumulate(first, last, 0)) / static_cast<float>(last - first);
  };
  const float mean = meanOf(ringValues_.begin(), ringValues_.end());
  float squares = 0;
  for (const uint8_t value : ringValues_) {
    const float difference = static_cast<float>(value) - mean;
    squares += difference * difference;
  }
  const float variance = squares / static_cast<float>(ringValues_.size());
  if (param_.bOptPerformance) return variance <= 330;
  std::ranges::sort(ringValues_);
  const auto fifth = static_cast<ptrdiff_t>(ringValues_.size() / 5 + 1);
  const float contrast =
      meanOf(ringValues_.end() - fifth, ringValues_.end()) - meanOf(ringValues_.begin(), ringValues_.begin() + fifth);
  return variance <= 480 && contrast <= 35;
}

// How much each pixel's fine detail changes the smooth fill; it only darkens.
void SpotSolver::findTexture(int channel, const Patch& patch) {
  const int radius = reach_.texture, side = 2 * radius + 1, area = side * side;
  const int width = patch.width() + 2 * radius, height = patch.height() + 2 * radius;
  window_.resize(size_t(width) * height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      window_[y * width + x] = sample(channel, patch.rect.left - radius + x, patch.rect.top - radius + y);
  const int64_t pitch = width + 1;
  sums_.resize(pitch * (height + 1));
  sumArea({window_.data(), width, height, width}, sums_.data(), pitch);

  const PlaneOf<int> texture = asPlane(texture_, patch);
  int onRing = 0, ringPixels = 0;
  for (int y = 0; y < texture.height; ++y) {
    const uint32_t *above = sums_.data() + y * pitch, *below = above + side * pitch;
    const uint8_t* pixels = window_.data() + (y + radius) * width + radius;
    for (int x = 0; x < texture.width; ++x) {
      const auto sum = static_cast<int>(below[x + side] - below[x] - above[x + side] + above[x]);
      const int darker = texture.row(y)[x] = std::max((sum + area / 2) / area - pixels[x], 0);
      if (ring_[y * texture.width + x] == 0) continue;
      onRing += darker;
      ++ringPixels;
    }
  }
  // What is stronger than in the skin around is the spot's own edge.
  const int strongest = 5 * onRing / ringPixels + 1;
  Dither dither(patch.rect);
  for (int& detail : texture_) detail = dither() - std::min(detail, strongest);
}

void SpotSolver::fill(int channel, Patch& patch) {
  // Added everywhere, so that pixels that the ring doesn't reach get its mean.
  constexpr float kTrace = 1e-6f;
  const PlaneOf<float> values = asPlane(values_, patch);
  float sum = 0, count = 0;
  for (int y = 0; y < values.height; ++y)
    for (int x = 0; x < values.width; ++x) {
      const int i = y * values.width + x,
                smooth = sample(channel, patch.rect.left + x, patch.rect.top + y) - texture_[i];
      values_[i] = ring_[i] * static_cast<float>(smooth);
      sum += values_[i];
      count += ring_[i];
    }
  pyramid_.eval_PyramidProc(values, values);
  std::vector<uint8_t>& out = patch.values[channel];
  out.resize(values_.size());
  for (size_t i = 0; i < out.size(); ++i) {
    const float smooth = (values_[i] + kTrace * sum / count) / (weights_[i] + kTrace);
    out[i] = saturate<uint8_t>(smooth + static_cast<float>(texture_[i]) + 0.5f);
  }
}

void SpotSolver::solve(const VRECT& spot, Patch& patch) {
  patch.isRepaired = false;
  if (!place(spot, patch)) return;
  findRegion(patch);
  for (int channel = 0; channel < samples_.channels; ++channel)
    if (!isRingEven(channel, patch)) return;
  const PlaneOf<float> weights = asPlane(weights_, patch);
  pyramid_.eval_PyramidProc({ring_.data(), weights.width, weights.height, weights.pitch}, weights);
  for (int channel = 0; channel < samples_.channels; ++channel) {
    findTexture(channel, patch);
    fill(channel, patch);
  }
  patch.isRepaired = true;
}

void write(const Patch& patch, bool gentle, const Samples& samples) {
  const bool isLuma = samples.channels == 1;
  for (int y = 0; y < patch.height(); ++y)
    for (int x = 0; x < patch.width(); ++x) {
      const int i = y * patch.width() + x;
      if (!patch.region[i]) continue;
      uint8_t* pixel = samples.target.row(patch.rect.top + y) + (patch.rect.left + x) * samples.channels;
      if (isLuma) {
        const int value = gentle ? (patch.values[0][i] + 3 * *pixel + 2) >> 2 : patch.values[0][i];
        *pixel = static_cast<uint8_t>(std::max<int>(value, *pixel));
      } else {
        for (int channel = 0; channel < samples.channels; ++channel) pixel[channel] = patch.values[channel][i];
      }
    }
}

// Spots are worked out side by side from the untouched plane, then written in their order. `repaired` loses those that
// stay as they are.
Status repairPlane(void* pool, Threads threads, const DespotSpotList& list, Plane target, int channels, int dilation,
                   const DespotParam& param, std::vector<uint8_t>& repaired) {
  constexpr int kGroup = 16, kGroupsAtOnce = 32;
  OwnedBlock copy;
  if (const Status status = copy.create(pool, target.width, target.height); !status.ok()) return status;
  copyPlane<const uint8_t>(target, plane(*copy));
  const Samples samples = {plane(*copy), target, channels};
  const PlacedSpots placed(list.mask, samples.width(), samples.height());

  const auto count = static_cast<int>(list.spots.size());
  std::vector<Patch> patches(std::min(count, kGroup * kGroupsAtOnce));
  for (int first = 0; first < count; first += kGroup * kGroupsAtOnce) {
    const int end = std::min(first + kGroup * kGroupsAtOnce, count);
    parallelFor(threads, (end - first + kGroup - 1) / kGroup, [&](int group) {
      SpotSolver solver(samples, placed, dilation, param);
      for (int i = first + group * kGroup; i < std::min(first + (group + 1) * kGroup, end); ++i) {
        patches[i - first].isRepaired = false;
        if (repaired[i]) solver.solve(placed.place(list.spots[i].rect), patches[i - first]);
      }
    });
    for (int i = first; i < end; ++i) {
      repaired[i] = patches[i - first].isRepaired;
      if (repaired[i]) write(patches[i - first], list.spots[i].gentle, samples);
    }
  }
  return {};
}

}  // namespace

Status spot_repair(void* pool, Threads threads, const DespotSpotList& list, int spotClass, const DespotParam& param,
                   const VImage& face) {
  if (list.spots.empty()) return {};
  std::vector<uint8_t> repaired(list.spots.size(), 1);
  const Status status =
      repairPlane(pool, threads, list, plane(face), 1, param.spotDilateR_Y[spotClass], param, repaired);
  if (!status.ok()) return status;
  return repairPlane(pool, threads, list, plane(face, 1), 2, param.spotDilateR_UV[spotClass], param, repaired);
}

}  // namespace kelo
