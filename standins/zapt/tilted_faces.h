// Faces of heads that lean to one side, which the detector doesn't know.
#pragma once

#include <vector>

#include "standins/zapt/face_finder.h"

namespace kelo::zapt {

// Looks at the picture turned a little to either side. Places are those of the picture as it came.
std::vector<FoundFace> findTilted(FaceFinder& finder, const ConstPlane& luma);

}  // namespace kelo::zapt
