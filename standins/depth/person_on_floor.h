// What a picture's depth is mostly like: people in front of a floor that runs away from the camera, or of a wall.
#pragma once

#include "kelo/image.h"
#include "standins/depth/maps.h"

namespace kelo::standins {

inline constexpr float kPersonDisparity = 2000;

// 1 on people and 0 elsewhere, also where the mask has no pixels. It is 0 on people and 255 elsewhere.
Map peopleOf(const VImage& bodyMask, int width, int height);

// Disparities. The rotation is how far the picture must be turned clockwise
// to stand upright.
Map personOnFloor(const VImage& bodyMask, int rotation, int width, int height);

}  // namespace kelo::standins
