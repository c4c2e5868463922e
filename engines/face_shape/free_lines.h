// The lines of a grid beside those that a head reaches.
#pragma once

#include <vector>

#include "engines/face_shape/band_solver.h"

namespace kelo {

// How strongly nodes hold on to their neighbours, for moves in one direction.
struct LineTies {
  double within, between;  // in the same line, and from line to line
  bool endsStay;           // those of each line; otherwise it is the first and the last line that stay
};

// Between the frame's border and a line that something moves, nodes have nothing but their ties. All lines being alike,
// moves there are a sum of waves along the line, each of which fades from line to line at its own rate: this needs no
// equations for the single nodes.
class FreeLines {
 public:
  // For up to `most` of them on either side.
  FreeLines(int nodes, int most, const LineTies& ties);

  // Ties the line whose nodes start at this one to `count` free lines.
  void tie(int count, int node, BandSolver& solver) const;
  // Moves `count` free lines along with the one that they are tied to. From line to line it is `step` values.
  void follow(double* line, int count, int step) const;

 private:
  const double* wave(int index) const { return &waves_[static_cast<size_t>(index) * nodes_]; }
  // What is left of each wave in a line with so many free ones behind it.
  const double* shares(int behind) const { return &shares_[static_cast<size_t>(behind) * nodes_]; }

  int nodes_;
  double between_;
  std::vector<double> waves_;    // one after the other, with a value for each node
  std::vector<double> weights_;  // that make the waves' squares add up to 1
  std::vector<double> shares_;
};

}  // namespace kelo
