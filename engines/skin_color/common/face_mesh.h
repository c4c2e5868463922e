// The mesh between the points of a face, forehead included, by which whole-face templates are laid over it.
#pragma once

#include "face_model/template_mesh.h"

namespace kelo {

// Of the standard face, for templates drawn on its canvas.
const TemplateMesh& standardFaceMesh();
inline constexpr int kFaceCanvasWidth = 400, kFaceCanvasHeight = 560;

// Where a face has the points of that mesh, in a mask that covers its frame. Landmarks are at least 95.
std::vector<OutlinePoint> meshPoints(OutlinePoints landmarks, int frameWidth, int frameHeight, int maskWidth,
                                     int maskHeight);

}  // namespace kelo
