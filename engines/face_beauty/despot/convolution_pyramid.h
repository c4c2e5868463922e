// Spreads values over a plane within a few passes, however far apart they lie: the convolution pyramid of Farbman,
// Fattal and Lischinski (2011). A hole is filled smoothly from its edge by dividing the spread values of the edge by
// its spread weights.
#pragma once

#include <vector>

#include "imagelib/base/plane.h"

namespace kelo {

// Keeps its memory from plane to plane.
class ConvolutionPyramid {
 public:
  // Both sides are at least 2. Source and destination may be one plane.
  void spread(PlaneOf<const float> source, PlaneOf<float> destination);

 private:
  struct Level {
    PlaneOf<float> forward, result;  // with a margin of 2 on each side
  };

  void makeLevels(int width, int height);

  std::vector<Level> levels_;
  std::vector<float> memory_;
  PlaneOf<float> scratch_, sum_;
};

}  // namespace kelo
