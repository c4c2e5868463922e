/*
 * Prepares heads for drawing: setHead fills the uniforms that place a head, and drawMesh turns its
 * triangles into the indices that GLContext::drawTriangles takes. The program must be in use
 * before either is called, as uniforms go to the current one.
 */
#include "gl_engines/framework/head_drawing.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace kelo {

// Rodrigues' formula.
std::array<float, 9> rotationOf(Point3 axis) {
  const float angle = std::sqrt(axis.x * axis.x + axis.y * axis.y + axis.z * axis.z);
  // Without a turn there is no direction, and the division below would be by zero.
  if (angle < 1e-6f) return {1, 0, 0, 0, 1, 0, 0, 0, 1};
  const float x = axis.x / angle, y = axis.y / angle, z = axis.z / angle;
  const float cosine = std::cos(angle), sine = std::sin(angle), rest = 1 - cosine;
  // A quarter turn around z has cosine 0 and sine 1, which gives the rows 0 -1 0, 1 0 0, 0 0 1: x
  // goes to y.
  return {cosine + rest * x * x,   rest * x * y - sine * z, rest * x * z + sine * y,
          rest * x * y + sine * z, cosine + rest * y * y,   rest * y * z - sine * x,
          rest * x * z - sine * y, rest * y * z + sine * x, cosine + rest * z * z};
}

void setHead(const GLProgram& program, const FaceMesh& head, const TextureView& picture) {
  std::array<float, 16> projection = {};
  std::ranges::copy(head.projection, projection.begin());
  projection[15] = 1;
  std::array<float, 9> transform = {};
  std::ranges::copy(head.imageTransform, transform.begin());
  transform[8] = 1;
  program.setMatrix("projection", projection);
  program.setMatrix("imageTransform", transform);
  program.setMatrix("rotation", rotationOf(head.rotation));
  program.set("pictureSize", sizeOf(picture));
}

void drawMesh(GLContext& gl, const GLProgram& program, std::span<const VertexInput> inputs, size_t vertices,
              std::span<const MeshTriangle> triangles) {
  std::vector<uint32_t> indices;
  indices.reserve(3 * triangles.size());
  // Corners count from 1 and GL's indices from 0. A corner of 0 would wrap round to 4294967295.
  for (const MeshTriangle& triangle : triangles)
    for (const uint32_t corner : triangle) indices.push_back(corner - 1);
  gl.drawTriangles(program, inputs, static_cast<int>(vertices), indices);
}

}  // namespace kelo
