// Reads and judges a mesh that comes from outside. Lists have as many items as it says; false when that can't be.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "face_model/face_mesh.h"
#include "imagelib/base/given_numbers.h"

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

// Whether all numbers of a head can be calculated with, and each vertex lands somewhere in its photo or near it.
inline bool isSound(const FaceMesh& head) {
  const auto finite = [](const auto& items) {
    return items.empty() || areFinite({&items[0].x, items.size() * sizeof items[0] / sizeof(float)});
  };
  const auto lands = [&](Point3 vertex) { return isPlace(inPhoto(head, vertex)); };
  return finite(std::array{head.rotation, head.translation}) && finite(head.vertices) && finite(head.normals) &&
         finite(head.textureCoordinates) && finite(head.lashes) && finite(head.lashTextureCoordinates) &&
         areFinite(head.projection) && areFinite(head.imageTransform) && std::ranges::all_of(head.vertices, lands) &&
         std::ranges::all_of(head.lashes, lands);
}

}  // namespace kelo
