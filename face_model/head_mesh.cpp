#include "face_model/head_mesh.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <span>

namespace kelo {
namespace {

// Made by make_head_mesh: vertices in 64ths of a pixel on the standard face's canvas, and triangles.
#include "face_model/head_mesh.inc"

constexpr PointF kMiddle = {199.5f, 250};  // of the head, on the standard face's canvas
constexpr float kUnit = 141.0f / 221;      // of the mesh, in pixels there
constexpr PointF kHalfHead = {80, 118};    // its size, without nose and ears
constexpr float kDepth = 78;

struct Bump {
  PointF at;  // on the canvas
  PointF size;
  float height;
};

constexpr Bump kBumps[] = {
    {{200, 258}, {13, 16}, 17},  // tip of the nose
    {{200, 222}, {9, 30}, 9},    // its ridge
    {{179, 266}, {8, 8}, 5},     // its wings
    {{220, 266}, {8, 8}, 5},     //
    {{200, 308}, {30, 13}, 7},   // mouth
    {{200, 352}, {24, 16}, 7},   // chin
    {{145, 181}, {30, 9}, 4},    // brows
    {{255, 181}, {30, 9}, 4},    //
    {{151, 207}, {20, 11}, -5},  // eyes
    {{250, 207}, {20, 11}, -5},  //
    {{128, 245}, {26, 22}, 4},   // cheekbones
    {{271, 245}, {26, 22}, 4},   //
};

// The canvas is what one sees of the head from the front. Where its surface turns away, it goes on by its length.
Point3 placeOf(PointF onFace) {
  const PointF plane = {(onFace.x - kMiddle.x) * kUnit, (kMiddle.y - onFace.y) * kUnit};
  const PointF unit = {plane.x / kHalfHead.x, plane.y / kHalfHead.y};
  const float radius = length(unit);
  constexpr float kSeen = 0.88f;
  const float angle =
      radius < kSeen ? std::asin(radius) : std::asin(kSeen) + (radius - kSeen) / std::sqrt(1 - kSeen * kSeen);
  const float shrink = radius < kSeen ? 1 : std::sin(angle) / radius;
  float z = kDepth * (std::cos(angle) - 1);
  for (const Bump& bump : kBumps) {
    const float x = (onFace.x - bump.at.x) / bump.size.x, y = (onFace.y - bump.at.y) / bump.size.y;
    z += bump.height * std::exp(-(x * x + y * y) / 2);
  }
  return {plane.x * shrink, plane.y * shrink, z};
}

std::vector<Point3> normalsOf(const std::vector<Point3>& vertices, const std::vector<MeshTriangle>& triangles) {
  std::vector<Point3> normals(vertices.size());
  for (const auto& [a, b, c] : triangles) {
    const Point3 normal = cross(vertices[b - 1] - vertices[a - 1], vertices[c - 1] - vertices[a - 1]);
    for (const uint32_t corner : {a, b, c}) normals[corner - 1] = normals[corner - 1] + normal;
  }
  for (Point3& normal : normals) {
    const float size = length(normal);
    if (size > 0) normal = {normal.x / size, normal.y / size, normal.z / size};
  }
  return normals;
}

std::vector<MeshTriangle> trianglesOf(std::span<const uint16_t[3]> stored) {
  std::vector<MeshTriangle> triangles;
  for (const auto& [a, b, c] : stored) triangles.push_back({a, b, c});
  return triangles;
}

// Those that the open head lacks: they close the eyes in the upper part of the face, and the mouth.
std::vector<MeshTriangle> closingTriangles(const HeadMesh& mesh, bool ofMouth) {
  const auto fromLowest = [](MeshTriangle triangle) {
    std::ranges::rotate(triangle, std::ranges::min_element(triangle));
    return triangle;
  };
  std::set<MeshTriangle> open;
  std::ranges::transform(mesh.head, std::inserter(open, open.end()), fromLowest);
  std::vector<MeshTriangle> closing;
  std::ranges::copy_if(mesh.face, std::back_inserter(closing), [&](const MeshTriangle& triangle) {
    return (mesh.onFace[triangle[0] - 1].y > kMiddle.y) == ofMouth && !open.contains(fromLowest(triangle));
  });
  return closing;
}

// Each edge of the rim goes to the nearest border vertex, and the border's own edges to where that changes.
std::vector<MeshTriangle> borderOf(const HeadMesh& mesh) {
  constexpr PointF kBorder[HeadMesh::kBorderVertices] = {{-1, 1}, {0, 1},  {1, 1},   {1, 0},
                                                         {1, -1}, {0, -1}, {-1, -1}, {-1, 0}};
  const auto nearest = [&](int32_t vertex) {
    const PointF at = {(mesh.onFace[vertex].x - kMiddle.x) / kMiddle.x,
                       (mesh.onFace[vertex].y - kMiddle.y) / kMiddle.y};
    const float size = length(at);
    return static_cast<uint32_t>(
        std::ranges::max_element(
            kBorder, {}, [&](PointF corner) { return (corner.x * at.x + corner.y * at.y) / (length(corner) * size); }) -
        kBorder);
  };
  const auto vertexOf = [](uint32_t corner) { return HeadMesh::kVertices + corner + 1; };
  std::vector<MeshTriangle> border;
  for (size_t i = 0; i < mesh.rim.size(); ++i) {
    const int32_t from = mesh.rim[i], to = mesh.rim[(i + 1) % mesh.rim.size()];
    const uint32_t corner = nearest(from), next = nearest(to);
    const auto first = static_cast<uint32_t>(from) + 1, second = static_cast<uint32_t>(to) + 1;
    border.push_back({first, second, vertexOf(corner)});
    if (corner != next) border.push_back({second, vertexOf(next), vertexOf(corner)});
  }
  return border;
}

HeadMesh makeHead() {
  HeadMesh mesh;
  for (const auto& [x, y] : kOnFace) mesh.onFace.push_back({static_cast<float>(x) / 64, static_cast<float>(y) / 64});
  std::ranges::transform(mesh.onFace, std::back_inserter(mesh.vertices), placeOf);
  mesh.head = trianglesOf(kHead);
  mesh.face = trianglesOf(kFace);
  mesh.rim.assign(std::begin(kRim), std::end(kRim));
  std::ranges::copy(kLandmarks, mesh.landmarks.begin());
  mesh.eyes = closingTriangles(mesh, false);
  mesh.mouth = closingTriangles(mesh, true);
  mesh.border = borderOf(mesh);
  mesh.normals = normalsOf(mesh.vertices, mesh.head);
  return mesh;
}

}  // namespace

const HeadMesh& standardHead() {
  static const HeadMesh head = makeHead();
  return head;
}

}  // namespace kelo
