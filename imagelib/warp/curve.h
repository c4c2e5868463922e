#pragma once

#include <span>

#include "imagelib/base/point.h"
#include "imagelib/base/status.h"

namespace kelo {

// Samples a cubic spline through two points or more. The first sample is the first point; the last point isn't sampled:
// a closed curve passes its first point again at the end.
Status sampleCurve(void* pool, PixelSpan points, std::span<PointF> samples);
// The same, truncated to whole pixels.
Status sampleCurve(void* pool, PixelSpan points, std::span<Pixel> samples);

}  // namespace kelo
