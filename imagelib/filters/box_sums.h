// Sums over the square window around each sample, at a cost that doesn't depend on the window's size.
#pragma once

#include <algorithm>
#include <cstdint>
#include <numeric>

#include "imagelib/base/owned.h"

namespace kelo {

// What a window finds beyond the edge of its plane.
enum class Border {
  kNothing,
  kMirrored,      // the edge sample is the mirror: b a b c
  kMirroredTwice  // the edge itself is the mirror: a a b c
};

// The sample that stands for one beyond the edge, however far out; -1 for none.
inline int insideBorder(int at, int size, Border border) {
  if (at >= 0 && at < size) return at;
  if (border == Border::kNothing) return -1;
  if (size == 1) return 0;
  const int period = border == Border::kMirrored ? 2 * size - 2 : 2 * size;
  at = (at % period + period) % period;
  return at < size ? at : period - at - (border == Border::kMirroredTwice);
}

// How many of the samples from `at - radius` to `at + radius` lie inside.
inline int windowLength(int at, int size, int radius) {
  return std::min(at + radius + 1, size) - std::max(at - radius, 0);
}

// Sum must hold the sum over a whole window. Windows move down the plane.
template <class Sum>
class BoxSums {
 public:
  // Tests false afterwards when there was no memory left.
  BoxSums(void* pool, int width, int height, int radius, Border border, const char* tag)
      : width_(width),
        height_(height),
        radius_(radius),
        border_(border),
        memory_(pool, 2 * int64_t{width} + 2 * int64_t{radius}, tag) {
    if (memory_) std::fill_n(memory_.get(), width + 2 * int64_t{radius}, Sum{0});
  }
  explicit operator bool() const { return static_cast<bool>(memory_); }

  // The sums of the windows around row y, which is at or below the last call's row. values(row) gives a function from a
  // column to what is summed there.
  template <class Values>
  const Sum* at(int y, Values&& values) {
    if (y_ == y) return sums();
    if (y_ < 0) {
      for (int row = y - radius_; row <= y + radius_; ++row) add(row, values);
      y_ = y;
    }
    for (; y_ < y; ++y_) exchange(y_ - radius_, y_ + radius_ + 1, values);
    sumAcross();
    return sums();
  }

 private:
  Sum* columns() const { return memory_.get() + radius_; }
  Sum* sums() const { return memory_.get() + width_ + 2 * int64_t{radius_}; }

  template <class Values>
  void add(int row, Values& values) {
    row = insideBorder(row, height_, border_);
    if (row < 0) return;
    const auto value = values(row);
    Sum* __restrict column = columns();
    for (int x = 0; x < width_; ++x) column[x] += value(x);
  }

  template <class Values>
  void exchange(int oldRow, int newRow, Values& values) {
    oldRow = insideBorder(oldRow, height_, border_);
    if (oldRow < 0) return add(newRow, values);
    newRow = insideBorder(newRow, height_, border_);
    const auto leaving = values(oldRow);
    Sum* __restrict column = columns();
    if (newRow < 0) {
      for (int x = 0; x < width_; ++x) column[x] -= leaving(x);
      return;
    }
    const auto entering = values(newRow);
    for (int x = 0; x < width_; ++x) column[x] += entering(x) - leaving(x);
  }

  void sumAcross() {
    if (border_ != Border::kNothing) {
      for (int i = 1; i <= radius_; ++i) {
        columns()[-i] = columns()[insideBorder(-i, width_, border_)];
        columns()[width_ - 1 + i] = columns()[insideBorder(width_ - 1 + i, width_, border_)];
      }
    }
    switch (radius_) {  // a few columns are added faster side by side than by a running sum
      case 0:
        return sumFew<1>();
      case 1:
        return sumFew<3>();
      case 2:
        return sumFew<5>();
      case 3:
        return sumFew<7>();
    }
    const Sum* __restrict first = memory_.get();
    const Sum* __restrict last = first + 2 * int64_t{radius_};
    Sum* __restrict out = sums();
    Sum sum = out[0] = std::accumulate(first, last + 1, Sum{0});
    for (int x = 1; x < width_; ++x) out[x] = sum += last[x] - first[x - 1];
  }

  template <int kWindow>
  void sumFew() {
    const Sum* __restrict first = memory_.get();
    Sum* __restrict out = sums();
    for (int x = 0; x < width_; ++x) {
      Sum sum = first[x];
      for (int i = 1; i < kWindow; ++i) sum += first[x + i];
      out[x] = sum;
    }
  }

  int width_, height_, radius_;
  Border border_;
  int y_ = -1;
  OwnedBuffer<Sum> memory_;  // column sums with a margin on each side, then the windows' sums
};

}  // namespace kelo
