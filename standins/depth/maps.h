// Pictures and depth as planes of numbers, for the libraries that find depth.
#pragma once

#include <string>

#include "kelo/image.h"
#include "standins/common/edge_filter.h"

namespace kelo::standins {

inline constexpr int32_t kBadCall = 3;  // for images that a library can't use

// The first plane of an image, brought to a size: luma in 0 to 255 for pictures of any depth, disparities as they are.
// All 0 for an image without pixels.
Map mapOf(const VImage& image, int width, int height);

// Into the first plane of an 8-bit or a 16-bit image of any size.
void writeMap(const Map& map, const VImage& image);

// Smooths a map without crossing the edges of its picture's luma. Both have one size.
Map fitToEdges(const Map& map, Map luma);

// The size of depth maps: the longer side takes 640 samples, or as many as the photo.
void measureDepth(int width, int height, int32_t& depthWidth, int32_t& depthHeight);

// For notes of calls, like "640x480 of 9".
std::string describe(const VImage& image);

}  // namespace kelo::standins
