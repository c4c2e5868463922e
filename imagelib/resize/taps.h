// Where a target position lies on one axis of the source.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

namespace kelo {

// Two neighbouring source samples and the second one's share.
struct Tap {
  int first;
  int second;
  int weight;
};

struct ExactTap {
  int first;
  int second;
  float weight;
};

// A tap of CentreAxis whose samples are neighbours even at an edge, where all of the weight is on one of them.
inline Tap pairOf(const Tap& tap, int samples) {
  const int first = std::min(tap.first, std::max(samples - 2, 0));
  return {first, first + 1, tap.first != tap.second ? tap.weight : tap.first > first ? 256 : 0};
}

// Pixel centres of both images lie on each other; weights count 256ths.
class CentreAxis {
 public:
  static constexpr int kWeightBits = 8;

  CentreAxis(int source, int target)
      : scale_(static_cast<float>(source) / static_cast<float>(target)), last_(source - 1) {}

  ExactTap exact(int position) const {
    const float at = scale_ * (static_cast<float>(position) + 0.5f) - 0.5f;
    const int first = std::min(static_cast<int>(std::max(at, 0.0f)), last_);
    return {first, at < 0 ? 0 : std::min(first + 1, last_), std::abs(at - static_cast<float>(first))};
  }
  Tap operator()(int position) const {
    const auto [first, second, weight] = exact(position);
    return {first, second, static_cast<int>(weight * 256)};
  }

  // The sample next to the position; half-way lies the second.
  int nearest(int position) const {
    const Tap tap = (*this)(position);
    return tap.weight < 128 ? tap.first : tap.second;
  }

 private:
  float scale_;
  int last_;
};

// The first pixels of both images lie on each other; weights count 4096ths.
class CornerAxis {
 public:
  static constexpr int kWeightBits = 12;

  CornerAxis(int source, int target)
      : scale_(static_cast<float>(source - 1) / static_cast<float>(target)), last_(source - 1) {}

  Tap operator()(int position) const {
    const float at = static_cast<float>(position) * scale_;
    const int first = std::min(static_cast<int>(at), last_);
    const int weight = static_cast<int>((at - static_cast<float>(first)) * 4096);
    return {first, std::min(first + 1, last_), weight};
  }

 private:
  float scale_;
  int last_;
};

// The horizontally resampled lines of the two source rows that a target row lies between. Going down by one source row
// costs one new line, staying between the same two none.
template <class Value>
class LinePair {
 public:
  LinePair(Value* upper, Value* lower) : upper_(upper), lower_(lower) {}

  // resample(row, line) fills the line of a source row.
  template <class Resample>
  void moveTo(int upperRow, int lowerRow, Resample&& resample) {
    if (upperRow == upperRow_ && lowerRow == lowerRow_) return;
    if (upperRow == lowerRow_)
      std::swap(upper_, lower_);
    else
      resample(upperRow, upper_);
    resample(lowerRow, lower_);
    upperRow_ = upperRow;
    lowerRow_ = lowerRow;
  }

  const Value* upper() const { return upper_; }
  const Value* lower() const { return lower_; }

 private:
  Value* upper_;
  Value* lower_;
  int upperRow_ = -1;
  int lowerRow_ = -1;
};

}  // namespace kelo
