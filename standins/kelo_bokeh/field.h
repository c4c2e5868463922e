// Maps of numbers, with one or more channels that lie side by side.
#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <new>
#include <utility>
#include <vector>

#include "imagelib/resize/taps.h"
#include "imagelib/threads/parallel.h"

namespace kelo::bokeh {

// Lets vectors grow without setting what is new to 0, which takes long for a photo.
template <class T>
struct UnsetAllocator : std::allocator<T> {
  template <class U>
  struct rebind {
    using other = UnsetAllocator<U>;
  };
  void construct(T* place) { ::new (static_cast<void*>(place)) T; }
  template <class... Arguments>
  void construct(T* place, Arguments&&... arguments) {
    std::construct_at(place, std::forward<Arguments>(arguments)...);
  }
};

struct Field {
  Field() = default;
  Field(int fieldWidth, int fieldHeight, int fieldChannels) : Field(unset(fieldWidth, fieldHeight, fieldChannels)) {
    std::ranges::fill(values, 0.0f);
  }
  // For whoever writes all values.
  static Field unset(int width, int height, int channels) { return unsetRows(width, height, channels, 0, height); }
  // Only some rows of a field that would take much memory as a whole.
  static Field unsetRows(int width, int height, int channels, int first, int end) {
    Field field;
    field.width = width;
    field.height = height;
    field.channels = channels;
    field.first = first;
    field.end = end;
    field.values.resize(size_t{1} * width * (end - first) * channels);
    return field;
  }

  int rowSize() const { return width * channels; }
  float* row(int y) { return values.data() + size_t{1} * (y - first) * rowSize(); }
  const float* row(int y) const { return values.data() + size_t{1} * (y - first) * rowSize(); }

  int width = 0;
  int height = 0;  // of the whole
  int channels = 0;
  int first = 0, end = 0;  // the rows that are here
  std::vector<float, UnsetAllocator<float>> values;
};

// Calls body(first, end) for strips of rows whose fields stay in a processor's cache. They begin at even rows.
template <class Body>
void parallelStrips(Threads threads, int rows, Body&& body) {
  constexpr int kRows = 96;
  parallelFor(threads, (rows + kRows - 1) / kRows,
              [&](int strip) { body(strip * kRows, std::min((strip + 1) * kRows, rows)); });
}

// Each value is the mean of four.
Field halved(const Field& field, Threads threads);

// The same of a field that is never there as a whole: rowsOf(first, end) makes some of its rows.
template <class RowsOf>
Field halvedRows(int width, int height, int channels, Threads threads, RowsOf&& rowsOf) {
  Field half = Field::unset((width + 1) / 2, (height + 1) / 2, channels);
  parallelStrips(threads, height, [&](int first, int end) {
    const Field strip = halved(rowsOf(first, end), {});
    std::ranges::copy(strip.values, half.row(strip.first));
  });
  return half;
}

// Halves a field until its longer side has at most `longest` pixels.
void reduce(Field& field, int longest, Threads threads);
Field reduced(const Field& field, int longest, Threads threads);

// Makes the rows of a field that is stretched over a picture of another size, bilinear.
class Stretcher {
 public:
  Stretcher(const Field& field, int width, int height);

  void draw(int y, float* row) { draw(y, 0, static_cast<int>(across_.size()), row); }
  // Only the pixels from `left` to before `right`.
  void draw(int y, int left, int right, float* row);
  // The row stays until the next is made.
  float* operator()(int y) {
    row_.resize(across_.size() * field_.channels);
    draw(y, row_.data());
    return row_.data();
  }

 private:
  using Row = std::vector<float, UnsetAllocator<float>>;

  const Field& field_;
  const CentreAxis down_;
  std::vector<ExactTap> across_;
  Row line_, row_;
};

// The whole field in another size, bilinear, or some of its rows.
Field stretched(const Field& field, int width, int height, Threads threads);
Field stretchedRows(const Field& field, int width, int height, int first, int end);

// Some of its rows.
Field partOf(const Field& field, int first, int end);

// 1 where the values are larger, else 0.
Field whereAbove(float least, Field field);

// Spreads what is known into the places without a value. `known` says from 0 to 1 how sure each value is.
void fillGaps(Field& field, const Field& known, Threads threads);

// The two steps of it: what fills the gaps, at half the size, and filling those of the rows that are here.
Field gapFilling(const Field& field, const Field& known, Threads threads);
void fillGaps(const Field& filling, const Field& known, Field& field, Threads threads);

}  // namespace kelo::bokeh
