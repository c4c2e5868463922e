/*
 * Scales points up by 64, so that a curve through whole pixels keeps steps of 1/64, and scales its
 * samples back; a failed curve throws std::bad_alloc.
 */
#include "engines/face_shape/smooth_line.h"

#include <new>
#include <vector>

#include "imagelib/warp/curve.h"

namespace kelo {

void sampleLine(std::initializer_list<PointF> through, std::span<PointF> samples) {
  constexpr float kPerPixel = 64;  // curves run through whole numbers
  std::vector<Pixel> knots;
  for (const PointF place : through) knots.push_back(pixelOf(place * kPerPixel));
  if (!sampleCurve(nullptr, knots, samples).ok()) throw std::bad_alloc();
  for (PointF& sample : samples) sample = sample * (1 / kPerPixel);
}

}  // namespace kelo
