// Maps of numbers, with one or more channels that lie side by side.
#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>
#include <vector>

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
  Field(int fieldWidth, int fieldHeight, int fieldChannels)
      : width(fieldWidth),
        height(fieldHeight),
        channels(fieldChannels),
        values(size_t{1} * fieldWidth * fieldHeight * fieldChannels, 0.0f) {}
  // For whoever writes all values.
  static Field unset(int width, int height, int channels) {
    Field field;
    field.width = width;
    field.height = height;
    field.channels = channels;
    field.values.resize(size_t{1} * width * height * channels);
    return field;
  }

  int rowSize() const { return width * channels; }
  float* row(int y) { return values.data() + size_t{1} * y * rowSize(); }
  const float* row(int y) const { return values.data() + size_t{1} * y * rowSize(); }

  int width = 0;
  int height = 0;
  int channels = 0;
  std::vector<float, UnsetAllocator<float>> values;
};

// Each value is the mean of four.
Field halved(const Field& field, Threads threads);

// Halved until its longer side has at most `longest` pixels.
Field reduced(const Field& field, int longest, Threads threads);

// Row y of the field when it is stretched over a picture of another size, bilinear.
void stretchedRow(const Field& field, int y, int width, int height, std::vector<float>& row);

// The whole field in another size, bilinear.
Field stretched(const Field& field, int width, int height, Threads threads);

// 1 where the values are larger, else 0.
Field whereAbove(float least, Field field);

// Spreads what is known into the places without a value. `known` says from 0 to 1 how sure each value is.
void fillGaps(Field& field, const Field& known, Threads threads);

}  // namespace kelo::bokeh
