// The parts of the standard head that wear makeup, which all fitted heads share.
#pragma once

#include <array>
#include <vector>

#include "face_model/face_mesh.h"

namespace kelo {

struct HeadRegions {
  std::vector<MeshTriangle> lips;                 // without the opening between them
  std::array<std::vector<MeshTriangle>, 2> lids;  // around the left and the right eye
  // Where each vertex lies on the sheets for artwork.
  std::vector<PointF> onFaceSheet, onLidSheet, onLipSheet;
};

// Made when it is first asked for.
const HeadRegions& headRegions();

}  // namespace kelo
