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
};

struct WarpedFrame {
  PointF size;          // in whose pixels all places are
  float faceShare = 0;  // how much of it a face's box covers, in the mean
  bool isPhoto = true;  // or a preview, whose faces move less smoothly
};

// Of the first faces, those that profiles are known of.
float meanShare(Faces faces, PointF frameSize);

// All of it fails with a log line where the graphics processor does.
class PictureWarp {
 public:
  // Without a mesh the picture stays as it is.
  PictureWarp(GLContext& gl, const WarpedFrame& frame, const FineMesh& mesh) : gl_(gl), frame_(frame), mesh_(mesh) {}

  // What is drawn from now on, where it moves: small faces would lose too much of their detail.
  void sharpenSmallFaces();
  // Besides the mesh.
  Status move(std::span<const ReshapedHead> heads, std::span<const FineMesh> faces = {});

  // Where that has taken what lay at some places.
  Status follow(std::span<const PointF> from, std::span<PointF> to) const;

  // The picture, or one that belongs to it and may have another size. The target has the size of what it is to show.
  Status draw(const TextureView& picture, const Framebuffer& target, const PictureColors& colors = {});

 private:
  Status drawHeads(std::span<const ReshapedHead> heads);
  Status drawFaces(std::span<const FineMesh> faces);
  Status smoothShifts();

  GLContext& gl_;
  const WarpedFrame frame_;
  const FineMesh mesh_;
  LentFramebuffer shifts_;  // how far each place moves besides the mesh
  float sharpness_ = 0;
};

}  // namespace kelo
