// The road of one frame through the engine's features.
#pragma once

#include <span>

#include "engines/face_beauty/feature.h"

namespace kelo {

using BeautyFeatures = std::span<const BeautyFeature* const>;

// All features, in the order in which they work on a frame.
BeautyFeatures beautyFeatures();

// The frame without its image and threads.
BeautyFrame frameOf(const FaceBeautyEngine& engine);

// OZKFB_Process with features of the caller's choice.
int64_t processFrame(const FaceBeautyEngine& engine, const VImage& input, VImage& output, BeautyFeatures features);

}  // namespace kelo
