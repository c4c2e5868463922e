// How often each value of a byte occurs.
#pragma once

#include <array>
#include <cstdint>

namespace kelo {

struct Histogram {
  std::array<uint32_t, 256> bins = {};

  void add(uint8_t value) { ++bins[value]; }
  int64_t count() const;
  // The value up to which, or down to which, this share of all samples lies; at least one sample. `none` if there are
  // no samples.
  int fromBelow(double share, int none = 0) const;
  int fromAbove(double share, int none = 0) const;
  // Of all samples, those with smaller values.
  float shareBelow(int value) const;
  int median() const { return fromBelow(0.5); }
  int mean(int none = 0) const;
  // 0 when all samples are equal, 2.4 when they spread evenly over all values.
  float entropy() const;
};

}  // namespace kelo
