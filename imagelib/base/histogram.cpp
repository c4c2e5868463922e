/*
 * Derives its figures from the 256 counts anew at each call, so samples may be added in between.
 * Shares become a number of samples, and the searches walk the bins from one end until that many
 * are used up.
 */
#include "imagelib/base/histogram.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace kelo {
namespace {

int64_t samplesOf(double share, int64_t count) {
  // Rounds down, but asks for one sample at least: 0.001 of 100 samples gives 1, not 0.
  return std::max<int64_t>(static_cast<int64_t>(share * static_cast<double>(count)), 1);
}

}  // namespace

int64_t Histogram::count() const { return std::accumulate(bins.begin(), bins.end(), int64_t{0}); }

int Histogram::fromBelow(double share, int none) const {
  // Without samples, one is still missing after the last bin, which leads to `none`.
  int64_t missing = samplesOf(share, count());
  for (int value = 0; value < 256; ++value)
    if (missing -= bins[value]; missing <= 0) return value;
  return none;
}

int Histogram::fromAbove(double share, int none) const {
  int64_t missing = samplesOf(share, count());
  for (int value = 255; value >= 0; --value)
    if (missing -= bins[value]; missing <= 0) return value;
  return none;
}

float Histogram::shareBelow(int value) const {
  // Leaves out the bin of `value` itself, which may be 0 to 256.
  const auto below = std::accumulate(bins.begin(), bins.begin() + value, int64_t{0});
  return static_cast<float>(below) / static_cast<float>(std::max<int64_t>(count(), 1));
}

int Histogram::mean(int none) const {
  int64_t sum = 0;
  for (int value = 0; value < 256; ++value) sum += int64_t{value} * bins[value];
  const int64_t samples = count();
  return samples ? static_cast<int>(sum / samples) : none;
}

float Histogram::entropy() const {
  const auto samples = static_cast<double>(std::max<int64_t>(count(), 1));
  double sum = 0;
  for (const uint32_t bin : bins) {
    const double share = bin / samples;
    // The small addend keeps the logarithm finite for empty bins, which then add 0.
    sum -= share * std::log10(share + 1e-6);
  }
  return static_cast<float>(sum);
}

}  // namespace kelo
