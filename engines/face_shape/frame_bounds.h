// Keeps a deformation inside its frame.
#pragma once

#include "engines/face_shape/deformation.h"
#include "face_model/upright.h"

namespace kelo {

class FrameBounds {
 public:
  FrameBounds(int width, int height) : right_(static_cast<float>(width - 1)), bottom_(static_cast<float>(height - 1)) {}

  // The middle of those places that lie in the frame; the frame's own when none does.
  PointF middleOf(std::span<const PointF> places) const;
  PointF inside(PointF place) const;
  // How far a place lies from the frame's border; below 0 outside.
  float roomAt(PointF place) const { return std::min({place.x, place.y, right_ - place.x, bottom_ - place.y}); }
  // Adds a point of a mesh around `centre`, a place in the frame, and where it goes. The frame's border stays where it
  // is, and nothing folds over there. A point outside is drawn in towards the centre.
  void add(Deformation& deformation, PointF centre, PointF from, PointF to) const;
  // Adds the corners that enclose the mesh of a face: those of the frame, or of a box around the mesh's points.
  void addCorners(Deformation& deformation, const Upright& face, bool ofFrame) const;

 private:
  float right_, bottom_;
};

}  // namespace kelo
