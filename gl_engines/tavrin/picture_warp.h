// Bends pictures on the graphics processor, all at once: by a mesh over the whole, by heads whose profiles change, and
// by faces that move besides.
#pragma once

#include <span>
#include <vector>

#include "gl_engines/framework/gl_context.h"
#include "gl_engines/framework/picture_colors.h"
#include "gl_engines/tavrin/head_shape.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {

struct ReshapedHead {
  const FaceMesh* head;
  std::vector<Point3> vertices;  // as they are to be
  float faceWidth;               // in pixels
};

// All of it fails with a log line where the graphics processor does.
class PictureWarp {
 public:
  // Of a picture of this size, in whose pixels all places are. Without a mesh it stays as it is.
  PictureWarp(GLContext& gl, PointF size, const FineMesh& mesh) : gl_(gl), size_(size), mesh_(mesh) {}

  // Of the faces' mean width depends how much is sharpened: small ones lose more of their detail when they move.
  void sharpen(float faceWidth);
  // Besides the mesh.
  Status move(std::span<const ReshapedHead> heads, std::span<const FineMesh> faces = {});

  // The picture, or one that belongs to it and may have another size. The target has the size of what it is to show.
  Status draw(const TextureView& picture, const Framebuffer& target, const PictureColors& colors = {});

 private:
  float fieldPixels(float pixels) const;
  Status drawHeads(std::span<const ReshapedHead> heads);
  Status drawFaces(std::span<const FineMesh> faces);

  GLContext& gl_;
  const PointF size_;
  const FineMesh mesh_;
  LentFramebuffer shifts_;  // how far each place moves besides the mesh
  float sharpness_ = 0;
};

}  // namespace kelo
