// What callers give the engine and what they get, in the log.
#pragma once

#include <span>

#include "kelo/face_shape.h"

namespace kelo {

inline constexpr int kFaceConfidences = 10;  // and two more with the points of the head's top

// Of outlines that the engine doesn't serve as they are.
void logOddCounts(const char* function, const VOUTLINES& outlines);
void logGivenOutlines(const char* function, const VOUTLINES& outlines, int mode);
void logGivenFaces(const char* function, std::span<const VRECT> rects, std::span<const int32_t> angles);
void logMovedOutlines(const char* function, const VOUTLINES& outlines);

}  // namespace kelo
