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

// The sums of `window` neighbours, from each of the first `width` on. Few are added faster side by side than by a
// running sum. Not inlined, as that would lose what the compiler knows about the pointers.
template <int kWindow, class Column, class Sum>
[[gnu::noinline]] void sumFew(const Column* __restrict columns, int width, Sum* __restrict out) {
  for (int x = 0; x < width; ++x) {
    Column sum = columns[x];
    for (int i = 1; i < kWindow; ++i) sum += columns[x + i];
    out[x] = sum;
  }
}

template <class Column, class Sum>
[[gnu::noinline]] void sumMany(const Column* __restrict columns, int window, int width, Sum* __restrict out) {
  const Column* __restrict last = columns + window - 1;
  Sum sum = out[0] = std::accumulate(columns, columns + window, Sum{0});
  int x = 1;
  for (; x + 3 < width; x += 4) {  // four at a time wait for each other once
    const Sum one = Sum{last[x]} - columns[x - 1], two = one + (Sum{last[x + 1]} - columns[x]);
    const Sum three = two + (Sum{last[x + 2]} - columns[x + 1]), four = three + (Sum{last[x + 3]} - columns[x + 2]);
    out[x] = sum + one;
    out[x + 1] = sum + two;
    out[x + 2] = sum + three;
    out[x + 3] = sum += four;
  }
  for (; x < width; ++x) out[x] = sum += Sum{last[x]} - columns[x - 1];
}

// Sum must hold the sum over a whole window, Column that over its height and over the whole window up to radius 3.
// Windows move down the plane.
template <class Sum, class Column = Sum>
class BoxSums {
 public:
  // Tests false afterwards when there was no memory left.
  BoxSums(void* pool, int width, int height, int radius, Border border, const char* tag)
      : width_(width),
        height_(height),
        radius_(radius),
        border_(border),
        columns_(pool, width + 2 * int64_t{radius}, tag),
        sums_(pool, width, tag) {
    if (columns_) std::fill_n(columns_.get(), width + 2 * int64_t{radius}, Column{0});
  }
  explicit operator bool() const { return columns_ && sums_; }

  // The sums of the windows around row y, which is at or below the last call's row. values(row) gives a function from a
  // column to what is summed there.
  template <class Values>
  const Sum* at(int y, Values&& values) {
    if (y_ == y) return sums_.get();
    if (y_ < 0) {
      for (int row = y - radius_; row <= y + radius_; ++row) add(row, values);
      y_ = y;
    }
    for (; y_ < y; ++y_) exchange(y_ - radius_, y_ + radius_ + 1, values);
    sumAcross();
    return sums_.get();
  }

 private:
  Column* columns() const { return columns_.get() + radius_; }

  template <class Values>
  void add(int row, Values& values) {
    row = insideBorder(row, height_, border_);
    if (row < 0) return;
    const auto value = values(row);
    const int width = width_;
    Column* __restrict column = columns();
    for (int x = 0; x < width; ++x) column[x] += value(x);
  }

  template <class Values>
  void exchange(int oldRow, int newRow, Values& values) {
    oldRow = insideBorder(oldRow, height_, border_);
    if (oldRow < 0) return add(newRow, values);
    newRow = insideBorder(newRow, height_, border_);
    const auto leaving = values(oldRow);
    const int width = width_;
    Column* __restrict column = columns();
    if (newRow < 0) {
      for (int x = 0; x < width; ++x) column[x] -= leaving(x);
      return;
    }
    const auto entering = values(newRow);
    for (int x = 0; x < width; ++x) column[x] += entering(x) - leaving(x);
  }

  void sumAcross() {
    if (border_ != Border::kNothing) {
      for (int i = 1; i <= radius_; ++i) {
        columns()[-i] = columns()[insideBorder(-i, width_, border_)];
        columns()[width_ - 1 + i] = columns()[insideBorder(width_ - 1 + i, width_, border_)];
      }
    }
    switch (radius_) {
      case 0:
        return sumFew<1>(columns_.get(), width_, sums_.get());
      case 1:
        return sumFew<3>(columns_.get(), width_, sums_.get());
      case 2:
        return sumFew<5>(columns_.get(), width_, sums_.get());
      case 3:
        return sumFew<7>(columns_.get(), width_, sums_.get());
      default:
        return sumMany(columns_.get(), 2 * radius_ + 1, width_, sums_.get());
    }
  }

  int width_, height_, radius_;
  Border border_;
  int y_ = -1;
  OwnedBuffer<Column> columns_;  // sums over the windows' rows, with a margin on each side
  OwnedBuffer<Sum> sums_;
};

}  // namespace kelo
