// Reads lists of a mesh that comes from outside: as many items as it says that it has; false when that can't be.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "face_model/face_mesh.h"

namespace kelo {

template <class Item, class Number>
bool copyItems(const Number* numbers, int32_t count, int32_t most, std::vector<Item>& items) {
  if (count < 0 || count > most || (count > 0 && !numbers)) return false;
  items.resize(static_cast<size_t>(count));
  if (count > 0) std::memcpy(static_cast<void*>(items.data()), numbers, items.size() * sizeof(Item));
  return true;
}

// Triangles have corners from 1 to the number of vertices.
inline bool copyTriangles(const uint32_t* corners, int32_t count, int32_t most, int32_t vertices,
                          std::vector<MeshTriangle>& triangles) {
  return copyItems(corners, count, most, triangles) &&
         std::ranges::all_of(triangles, [=](const MeshTriangle& triangle) {
           return std::ranges::all_of(
               triangle, [=](uint32_t corner) { return corner >= 1 && corner <= static_cast<uint32_t>(vertices); });
         });
}

}  // namespace kelo
