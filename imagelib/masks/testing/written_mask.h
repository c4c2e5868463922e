// Masks that tests write and compare as text, one character an element: '.' is 0, any other its digit.
#pragma once

#include <string>
#include <vector>

#include "testing/guarded_image.h"

namespace kelo::testing {

using Text = std::vector<std::string>;

inline GuardedBlock<uint8_t> blockOf(const Text& rows) {
  GuardedBlock<uint8_t> block(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()));
  for (size_t y = 0; y < rows.size(); ++y)
    for (size_t x = 0; x < rows[y].size(); ++x)
      block.at(static_cast<int>(x), static_cast<int>(y)) =
          static_cast<uint8_t>(rows[y][x] == '.' ? 0 : rows[y][x] - '0');
  return block;
}

template <class T>
Text textOf(const GuardedBlock<T>& block) {
  Text rows;
  for (int y = 0; y < block.plane().height; ++y) {
    rows.emplace_back();
    for (int x = 0; x < block.plane().width; ++x)
      rows.back() += block.at(x, y) == 0 ? '.' : static_cast<char>('0' + static_cast<int>(block.at(x, y)));
  }
  return rows;
}

}  // namespace kelo::testing
