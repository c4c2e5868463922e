// Heads in three dimensions on the graphics processor. Vertex shaders that place them begin with head.glsl.
#pragma once

#include <array>
#include <span>

#include "face_model/face_mesh.h"
#include "gl_engines/framework/gl_context.h"

namespace kelo {

// The rows of the matrix that turns around an axis, whose length is the angle in radians.
std::array<float, 9> rotationOf(Point3 axis);

// What head.glsl declares, for the program in use.
void setHead(const GLProgram& program, const FaceMesh& head, const TextureView& picture);

// With the program in use, into the framebuffer that is bound.
void drawMesh(GLContext& gl, const GLProgram& program, std::span<const VertexInput> inputs, size_t vertices,
              std::span<const MeshTriangle> triangles);

}  // namespace kelo
