// Maps of the plane that are found from pairs of points.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "imagelib/base/point.h"

namespace kelo::zapt {

// Turns, scales and moves, as fits the pairs best.
class Similarity {
 public:
  Similarity(std::span<const PointF> from, std::span<const PointF> to);
  PointF operator()(PointF point) const;

 private:
  PointF centreFrom_;
  PointF centreTo_;
  float along_ = 0;
  float across_ = 0;
};

// A thin plate that is bent until every point lies on its partner, and is as smooth as can be between them.
class ThinPlate {
 public:
  ThinPlate(std::span<const PointF> from, std::span<const PointF> to);
  PointF operator()(PointF point) const;

 private:
  std::vector<double> pulls(PointF point) const;

  std::vector<PointF> from_;
  std::vector<std::array<double, 2>> weights_;  // of each pull, on x and y
};

}  // namespace kelo::zapt
