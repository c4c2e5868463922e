// Draws makeup over a picture on the graphics processor.
#pragma once

#include "gl_engines/framework/gl_context.h"
#include "kelo/face_makeup.h"

namespace kelo::standins {

class Renderer {
 public:
  // Sets OpenGL up for all that it paints later.
  Renderer();

  // Each template at its place and level.
  Status paint(std::span<const MakeupDeformEntry> entries, const TextureView& picture, GLenum format);

 private:
  struct Mesh;

  Status paint(const MakeupDeformEntry& entry, GLenum format);
  Status calmEye(const MakeupDeformEntry& entry, const Mesh& mesh, GLenum format);
  GLProgram* start(const char* fragmentShader, const MakeupDeformEntry& entry, const Mesh& mesh, GLenum format,
                   Framebuffer& below);
  void draw(const Mesh& mesh);

  GLContext gl_;
  Framebuffer target_;
};

}  // namespace kelo::standins
