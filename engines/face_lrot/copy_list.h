// Takes the lists of a local-rotation result over into a caller's record.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

namespace kelo {

// Copies as much of a list as the target holds and clears the rest. Returns how many values were copied.
template <class T>
int32_t copyList(const T* list, int32_t count, std::span<T> target) {
  const int32_t copied = list ? std::clamp(count, 0, static_cast<int32_t>(target.size())) : 0;
  std::fill(std::copy_n(list, copied, target.begin()), target.end(), T{});
  return copied;
}

}  // namespace kelo
