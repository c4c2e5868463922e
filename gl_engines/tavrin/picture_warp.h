// Bends a picture on the graphics processor, all at once: by a mesh over the whole of it, and by heads whose profiles
// change.
#pragma once

#include <span>
#include <vector>

#include "gl_engines/framework/gl_context.h"
#include "gl_engines/tavrin/head_shape.h"

namespace kelo {

// Places in pixels; none: the picture stays as it is.
struct PictureMesh {
  std::span<const PointF> from, to;
  std::span<const uint32_t> triangles;
};

struct ReshapedHead {
  const FaceMesh* head;
  std::vector<Point3> vertices;  // as they are to be
  float faceWidth;               // in pixels
};

// Both textures are RGBA and of one size. kFailed, with a log line, where the graphics processor fails.
Status warpPicture(GLContext& gl, const TextureView& picture, const PictureMesh& mesh,
                   std::span<const ReshapedHead> heads, const Framebuffer& target);

}  // namespace kelo
