// A grid over a whole frame that moves the picture: whole nodes, and evenly what lies between them.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "imagelib/base/point.h"
#include "imagelib/base/status.h"

namespace kelo {

class WarpGrid {
 public:
  // kInvalid for a frame so long that fewer than three nodes lie across it, kUnsupported for one that is too small for
  // its nodes.
  static Status check(int width, int height);
  // Nothing moves yet.
  WarpGrid(int width, int height);

  int columns() const { return columns_; }
  int rows() const { return rows_; }
  PointF cell() const { return cell_; }  // its size in pixels

  // The corners of the triangle around a place, and the share of each in it.
  struct Corner {
    int node;
    float share;
  };
  std::array<Corner, 3> around(PointF place) const;

  // Where something in the picture goes.
  PointF operator()(PointF place) const;
  // Weakens all moves until nothing is folded over or squeezed to a line.
  void unfold();

  std::vector<PointF> from, to;  // nodes, row by row
  std::vector<uint32_t> triangles;

 private:
  bool isFolded(float strength) const;

  int columns_, rows_;
  float right_, bottom_;  // the last pixels
  PointF cell_;
};

}  // namespace kelo
