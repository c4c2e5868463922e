// Finds how the picture has to move for faces to get the shape that their levels ask for.
//
//   const std::vector<ShapedFace> faces = facesToShape(found, settings);
//   const std::vector<Deformation> skulls = raiseSkulls(faces, width, height);     // photos only, before the others
//   const std::vector<Deformation> deformations = reshape(faces, frame);
#pragma once

#include <vector>

#include "engines/face_shape/deformation.h"
#include "engines/face_shape/settings.h"

namespace kelo {

struct ShapedFace {
  Face face;
  ShapeLevels levels;
};

struct ShapeFrame {
  int width, height;
  bool isVideo = false;
  bool straightBackground = false;  // a grid over the whole frame carries the deformations
};

// Whether a face has a whole outline. Callers may keep the place of one that isn't there at the moment, and clear its
// points.
bool isSeen(const Face& face);
// Those that are seen, each with its own levels, whether these ask for anything or not.
std::vector<ShapedFace> facesToShape(Faces faces, const ShapeSettings& settings);

// One for each face, of `kShapePoints` points.
std::vector<Deformation> reshape(std::span<const ShapedFace> faces, const ShapeFrame& frame);

// One for each face; without triangles where a skull keeps its height. The first point lies between the brows, the next
// eleven lie over the top of the head from the left to the right.
std::vector<Deformation> raiseSkulls(std::span<const ShapedFace> faces, int width, int height);

}  // namespace kelo
