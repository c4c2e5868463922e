// A list with room for a fixed number of items, which lie in the record that holds it.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

namespace kelo {

template <class T, int kMost>
struct List {
  using value_type = T;
  using const_iterator = const T*;

  int32_t count = 0;
  std::array<T, kMost> items = {};

  static constexpr int capacity() { return kMost; }
  bool empty() const { return count == 0; }
  T& operator[](int i) { return items[i]; }
  const T& operator[](int i) const { return items[i]; }
  T* begin() { return items.data(); }
  T* end() { return begin() + count; }
  const T* begin() const { return items.data(); }
  const T* end() const { return begin() + count; }

  // False, and nothing changes, when the list is full.
  bool add(const T& item) {
    if (count == kMost) return false;
    items[count++] = item;
    return true;
  }
  // As much as there is room for.
  void assign(std::span<const T> values) {
    count = static_cast<int32_t>(std::min<size_t>(values.size(), kMost));
    std::copy_n(values.begin(), count, items.begin());
  }
};

}  // namespace kelo
