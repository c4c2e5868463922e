// What the frame's border means for a face beside it.
#pragma once

#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/mesh_points.h"

namespace kelo {

// The mesh of a face, in pixels of its frame.
class NearBorder {
 public:
  NearBorder(const MeshPoints& inPicture, const ShapeFrame& frame) : points_(inPicture), frame_(frame) {}

  // How much of a head's shrinking is left: 1 while it has room around it.
  float shrinking() const;
  // Where a head has to shrink to so that what surrounds it can follow. Nothing comes from outside the frame.
  PointF centreOfShrinking(PointF centre) const;
  // Takes back a part of how features have moved a face; mouth and brows keep all.
  void weaken(const ShapePoints& before, ShapePoints& moved) const;

 private:
  struct Box {
    PointF low, high;
  };
  Box boxOf(PointRange range) const;
  // The room between a part and the border, counted in such shares of the frame's sides.
  float room(PointRange part, float shares) const;
  // How much of its moves a part keeps: least where it touches the border.
  float shareOf(PointRange part, float shares, double middle, double steepness) const;
  float shareOfOutline() const;

  const MeshPoints& points_;
  const ShapeFrame& frame_;
};

}  // namespace kelo
