// Coefficients computed at a reduced size, enlarged row by row while they are applied.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <type_traits>

#include "imagelib/base/owned.h"

namespace kelo {

// Two neighbouring samples and the first one's share. Pixel centres of both sizes lie on each other; whole-number
// weights round the first one's share down, unlike those of the resizes.
struct GuidedTap {
  int first, second;
  float share;

  GuidedTap(int position, int source, int target) {
    const float ratio = static_cast<float>(source) / static_cast<float>(target);
    const auto at = static_cast<float>((position + 0.5) * ratio - 0.5);
    const int floor = static_cast<int>(std::floor(at));
    first = std::clamp(floor, 0, source - 1);
    second = std::min(first + 1, source - 1);
    share = floor < 0 || floor >= source - 1 ? 1.0f : static_cast<float>(floor) - at + 1;
  }
};

template <class T>
struct Mix {
  using Weight = std::conditional_t<std::is_floating_point_v<T>, float, int>;
  static constexpr Weight kOne = std::is_floating_point_v<T> ? 1 : 256;
  static Weight weight(float share) { return static_cast<Weight>(share * kOne); }

  static T mix(T first, T second, Weight weight) {
    if constexpr (std::is_floating_point_v<T>)
      return first * weight + second * (1 - weight);
    else
      return static_cast<T>((first * weight + second * (kOne - weight) + kOne / 2) >> 8);
  }
};

// What enlargeRows turns into what.
struct EnlargedSize {
  int width, height;  // reduced
  int fullWidth, fullHeight;
};

// produce(row, lines) fills one row of each of the planes at the reduced size, top down and each once; consume(row,
// lines) takes rows [firstRow, endRow) of the full size. False when there is no memory left.
template <class T, int kPlanes, class Produce, class Consume>
bool enlargeRows(const EnlargedSize& size, int firstRow, int endRow, const char* tag, Produce&& produce,
                 Consume&& consume) {
  const auto [width, height, fullWidth, fullHeight] = size;
  using Lines = std::array<T*, kPlanes>;
  using Weight = typename Mix<T>::Weight;
  const OwnedBuffer<T> memory(nullptr, kPlanes * (int64_t{width} + 3 * int64_t{fullWidth}), tag);
  const OwnedBuffer<int> columns(nullptr, 2 * int64_t{fullWidth}, tag);
  const OwnedBuffer<Weight> weights(nullptr, fullWidth, tag);
  if (!memory || !columns || !weights) return false;

  int *first = columns.get(), *second = first + fullWidth;
  for (int x = 0; x < fullWidth; ++x) {
    const GuidedTap tap(x, width, fullWidth);
    first[x] = tap.first, second[x] = tap.second, weights[x] = Mix<T>::weight(tap.share);
  }

  Lines reduced, enlarged[2], between;
  for (int i = 0; i < kPlanes; ++i) {
    reduced[i] = memory.get() + i * int64_t{width};
    T* full = memory.get() + kPlanes * int64_t{width} + 3 * i * int64_t{fullWidth};
    enlarged[0][i] = full, enlarged[1][i] = full + fullWidth, between[i] = full + 2 * int64_t{fullWidth};
  }

  int produced = GuidedTap(firstRow, height, fullHeight).first - 1;  // neighbouring rows take turns in the two lines
  const auto lineOf = [&](int row) -> const Lines& {
    while (produced < row) {
      const Lines& lines = enlarged[++produced % 2];
      produce(produced, width == fullWidth ? lines : reduced);
      for (int i = 0; i < kPlanes && width != fullWidth; ++i)
        for (int x = 0; x < fullWidth; ++x)
          lines[i][x] = Mix<T>::mix(reduced[i][first[x]], reduced[i][second[x]], weights[x]);
    }
    return enlarged[row % 2];
  };

  for (int y = firstRow; y < endRow; ++y) {
    const GuidedTap tap(y, height, fullHeight);
    const Weight weight = Mix<T>::weight(tap.share);
    const Lines& upper = lineOf(tap.first);
    if (weight == Mix<T>::kOne) {
      consume(y, upper);
      continue;
    }
    const Lines& lower = lineOf(tap.second);
    for (int i = 0; i < kPlanes; ++i) {
      const T* __restrict above = upper[i], * __restrict below = lower[i];
      T* __restrict out = between[i];
      for (int x = 0; x < fullWidth; ++x) out[x] = Mix<T>::mix(above[x], below[x], weight);
    }
    consume(y, between);
  }
  return true;
}

}  // namespace kelo
