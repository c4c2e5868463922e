// Where the mesh of a face has its points before anything moves.
#pragma once

#include <array>
#include <span>

#include "engines/face_shape/deformation.h"

namespace kelo {

// All but the frame's corners.
using MeshPoints = std::array<PointF, kFrameCorners.first>;

// Of a face that stands upright. Among other faces of a photo, the rings are narrower.
MeshPoints meshPointsOf(std::span<const PointF> outline, bool isVideo, bool amongOthers);

}  // namespace kelo
