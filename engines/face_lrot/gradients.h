// How the light changes around points of an eye's view, which tells whether something lies there.
#pragma once

#include <cstdint>
#include <span>

#include "engines/face_lrot/eye_view.h"

namespace kelo {

constexpr int kGradients = 128;  // around a point: eight directions in 4 x 4 cells

// About 1 where such a thing lies along the points as the weights were made for, and 0 where there is none. The weights
// are 1024ths, one for each gradient around each point.
float scoreGradients(const EyeView& view, std::span<const PointF> points, const int16_t* weights);

}  // namespace kelo
