#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>

namespace kelo {

// Sharpens a pyramid's detail: differences around 4 grow most, noise below and edges above less.
class DetailSharpener {
 public:
  explicit DetailSharpener(int64_t strength);
  int operator()(int detail) const { return (gains_[std::min(std::abs(detail), kMagnitudes - 1)] * detail) >> 5; }

 private:
  static constexpr int kMagnitudes = 129;
  std::array<int, kMagnitudes> gains_;  // 32 changes nothing
};

}  // namespace kelo
