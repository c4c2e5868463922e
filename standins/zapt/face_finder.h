// Finds faces and their landmarks in a gray picture.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "imagelib/base/plane.h"
#include "imagelib/base/point.h"

namespace kelo::zapt {

// 17 points of the jaw, twice 5 of the brows, 9 of the nose, twice 6 of the eyes, 12 of the outer and 8 of the inner
// lip, each group from the picture's left to its right and back.
using Landmarks = std::array<PointF, 68>;

struct FoundFace {
  VRECT box;
  float score;  // how clearly it is a face, from 0 up; most score above 1
  Landmarks landmarks;
};

class FaceFinder {
 public:
  FaceFinder();
  ~FaceFinder();

  // Upright faces from 80 pixels on, in small pictures from 40, the clearest first.
  std::vector<FoundFace> find(const ConstPlane& luma);

 private:
  struct Detector;
  std::unique_ptr<Detector> detector_;
};

}  // namespace kelo::zapt
