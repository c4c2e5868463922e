#include "standins/kelo_bokeh/lens.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace kelo::bokeh {
namespace {

constexpr int kChannels = 4;
constexpr float kLargestDisc = 12;  // pixels; larger discs are drawn on reduced light
constexpr float kSmallestDisc = 1.5f;
constexpr float kStep = 1.4142f;  // from one disc to the next

// The mean light under a disc around each pixel, by running sums of its rows. Sums of integers don't lose what is dark
// beside what is bright; beyond the edges there is none.
Field discMeans(const Field& light, float radius, Threads threads) {
  constexpr float kUnit = 1 << 17;
  const int reach = static_cast<int>(radius);
  std::vector<int> halfWidths;
  float area = 0;
  for (int dy = -reach; dy <= reach; ++dy) {
    halfWidths.push_back(static_cast<int>(std::sqrt(radius * radius - static_cast<float>(dy * dy)) + 0.25f));
    area += static_cast<float>(2 * halfWidths.back() + 1);
  }

  const int margin = reach + 1, stride = (light.width + 2 * margin) * kChannels;
  std::vector<uint32_t> sums(size_t{1} * stride * light.height);
  parallelRows(threads, light.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {
      uint32_t* sum = sums.data() + size_t{1} * y * stride + margin * kChannels;
      const float* row = light.row(y);
      for (int i = 0; i < light.rowSize(); ++i)
        sum[i] = sum[i - kChannels] + static_cast<uint32_t>(static_cast<int32_t>(row[i] * kUnit));
      for (int i = light.rowSize(); i < light.rowSize() + margin * kChannels; ++i) sum[i] = sum[i - kChannels];
    }
  });

  Field means(light.width, light.height, kChannels);
  parallelRows(threads, light.height, 1, [&](int first, int end) {
    std::vector<uint32_t> total(light.rowSize());
    for (int y = first; y < end; ++y) {
      std::ranges::fill(total, 0);
      for (int dy = std::max(-reach, -y); dy <= std::min(reach, light.height - 1 - y); ++dy) {
        const int halfWidth = halfWidths[dy + reach];
        const uint32_t* sum = sums.data() + size_t{1} * (y + dy) * stride + margin * kChannels;
        const uint32_t *right = sum + halfWidth * kChannels, *left = sum - (halfWidth + 1) * kChannels;
        for (size_t i = 0; i < total.size(); ++i) total[i] += right[i] - left[i];
      }
      float* out = means.row(y);
      const float scale = 1 / (kUnit * area);
      for (size_t i = 0; i < total.size(); ++i) out[i] = static_cast<float>(static_cast<int32_t>(total[i])) * scale;
    }
  });
  return means;
}

// Light counts less where it would make a much smaller disc itself.
Field weighted(const Field& light, const Field& radii, float radius, Threads threads) {
  Field result(light.width, light.height, kChannels);
  parallelRows(threads, light.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {
      const float *in = light.row(y), *own = radii.row(y);
      float* out = result.row(y);
      for (int x = 0; x < light.width; ++x) {
        const float weight = std::min(own[x] / radius, 1.0f);
        for (int c = 0; c < kChannels; ++c) out[kChannels * x + c] = in[kChannels * x + c] * weight * weight;
      }
    }
  });
  return result;
}

// Adds the discs of one size to the pixels that want it. A pixel between two sizes takes some of the smaller one, and
// whatever it still lacks from the larger.
void addDiscs(const Field& discs, float radius, const Field& radii, Field& result, Threads threads) {
  constexpr float kEnough = 0.15f;  // of a disc's area with light in it
  parallelRows(threads, result.height, 1, [&](int first, int end) {
    std::vector<float> row;
    for (int y = first; y < end; ++y) {
      stretchedRow(discs, y, result.width, result.height, row);
      const float* wanted = radii.row(y);
      float* out = result.row(y);
      for (int x = 0; x < result.width; ++x, out += kChannels) {
        const float* disc = row.data() + x * kChannels;
        const float fits = std::clamp((radius * kStep - wanted[x]) / (radius * kStep - radius), 0.0f, 1.0f);
        const float share = (1 - out[3]) * fits * std::min(disc[3] / kEnough, 1.0f);
        if (share <= 0) continue;
        for (int c = 0; c < 3; ++c) out[c] += disc[c] / disc[3] * share;
        out[3] += share;
      }
    }
  });
}

}  // namespace

Field blurred(const Field& light, float radius, Threads threads) {
  if (radius <= kLargestDisc) return discMeans(light, std::max(radius, 1.0f), threads);
  return blurred(halved(light, threads), radius / 2, threads);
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
    const Field discs = discMeans(weighted(*currentLight, *currentRadii, radius, threads), radius / reduction, threads);
    addDiscs(discs, radius, radii, result, threads);
  }
  for (size_t i = 0; i < result.values.size(); i += kChannels)
    for (int c = 0; c < 3 && result.values[i + 3] > 0; ++c) result.values[i + c] /= result.values[i + 3];
  return result;
}

}  // namespace kelo::bokeh
