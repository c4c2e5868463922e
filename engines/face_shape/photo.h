// What becomes of the faces of a photo.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engines/face_shape/reshape.h"
#include "engines/face_shape/straight_background.h"
#include "engines/face_shape/warp_grid.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

struct ShapedPhoto {
  int width = 0, height = 0;
  std::vector<ShapedFace> faces;  // those that are seen
  std::vector<HeadShape> heads;   // one for each
  std::optional<WarpGrid> grid;   // carries them all where the background is to stay straight

  // Where something in the picture goes.
  PointF operator()(PointF place) const;
};

// `rects` are those of all faces, which also start with the `found` ones. Heads that have no more than that keep their
// shape, and without any there is no grid. A photo that is too small for one (kUnsupported) can be warped without.
Status shapePhoto(Faces found, std::span<const VRECT> rects, const ShapeSettings& settings, int width, int height,
                  Threads threads, ShapedPhoto& photo);

// Without the grid, whose renderer is the caller's. Both images may be one.
Status warp(const ShapedPhoto& photo, Threads threads, const VImage& source, const VImage& target);

}  // namespace kelo
