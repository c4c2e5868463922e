// A head in three dimensions, as the face reconstruction fits it to a face of a photo. The engines' exported functions
// make their own records of it.
#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

#include "imagelib/base/list.h"
#include "imagelib/base/point.h"

namespace kelo {

struct Point3 {
  float x = 0;
  float y = 0;
  float z = 0;

  friend constexpr Point3 operator+(Point3 a, Point3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend constexpr Point3 operator-(Point3 a, Point3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend constexpr Point3 operator*(Point3 a, float factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
};

inline float dot(Point3 a, Point3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Point3 cross(Point3 a, Point3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(Point3 a) { return std::sqrt(dot(a, a)); }

// Indices of vertices, counted from 1.
using MeshTriangle = std::array<uint32_t, 3>;

struct FaceMesh {
  bool empty() const { return vertices.empty(); }

  std::vector<Point3> vertices;  // of the head, in its own space
  std::vector<Point3> normals;
  std::vector<PointF> textureCoordinates;
  std::vector<MeshTriangle> head;
  std::vector<MeshTriangle> border;  // from the head to 8 vertices around the picture
  std::vector<MeshTriangle> face;    // the part that wears makeup, with eyes and mouth closed
  std::vector<MeshTriangle> eyes;    // what closes them
  std::vector<int32_t> landmarks;    // the vertex at each point of the outline

  // From the head's space into the photo.
  Point3 rotation;  // its length is the angle in radians
  Point3 translation;
  std::array<float, 12> projection = {};     // three rows of four; then divide by the last value
  std::array<float, 6> imageTransform = {};  // two rows of three, after that

  std::vector<Point3> lashes;
  std::vector<PointF> lashTextureCoordinates;
  std::vector<MeshTriangle> lashTriangles;
};

// Where a vertex lies in the photo.
inline PointF inPhoto(const FaceMesh& head, Point3 vertex) {
  const auto row = [&](int i) {
    const float* p = &head.projection[4 * i];
    return p[0] * vertex.x + p[1] * vertex.y + p[2] * vertex.z + p[3];
  };
  const float x = row(0) / row(2), y = row(1) / row(2);
  const auto& e = head.imageTransform;
  return {e[0] * x + e[1] * y + e[2], e[3] * x + e[4] * y + e[5]};
}

inline constexpr int kMaxFaceMeshes = 3;
using FaceMeshes = List<FaceMesh, kMaxFaceMeshes>;

}  // namespace kelo
