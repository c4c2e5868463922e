/*
 * Evens out patches of colour in a part of a frame by running guided filters over float planes,
 * weighted by a mask. In Lab, a and b are smoothed one after the other as magnitudes, and then, if
 * lightness is included, each colour's distance from white. In HSV, h and s are smoothed directly.
 * The planes are changed in place, so a failure midway can leave some of them smoothed and others
 * not.
 */
#include "engines/face_beauty/soften/color/blotches.h"

#include <algorithm>
#include <cmath>

#include "imagelib/filters/guided_filter.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// Filters a plane in place, as far as the mask says.
Status smooth(void* pool, const FramePart& place, const VBLK& mask, const GuidedFilter& filter,
              const PlaneOf<float>& values) {
  OwnedBlock weights;
  KELO_RETURN_IF_ERROR(weights.create(pool, values.width, values.height));
  copyWeights(mask, place, plane(*weights));
  const VRECT whole = {0, 0, values.width, values.height};
  // The plane is its own guide, so strong edges in it hold while weak variations even out.
  return filterGuided(pool, {}, values, values, filter, *weights, whole);
}

// Smooths how far values lie from 0 and keeps their signs.
Status smoothMagnitudes(void* pool, const FramePart& place, const VBLK& mask, const BlotchFilter& filter,
                        const PlaneOf<float>& magnitudes, const PlaneOf<float>& values) {
  constexpr float kLargest = BlotchFilter::kLargest;
  for (int y = 0; y < values.height; ++y)
    for (int x = 0; x < values.width; ++x) magnitudes.row(y)[x] = std::abs(values.row(y)[x]) / kLargest;
  KELO_RETURN_IF_ERROR(smooth(pool, place, mask, filter.ofMagnitudes(), magnitudes));
  // A value of -32 has the magnitude 0.25; smoothed to 0.2 it returns as -25.6. Neighbours at 10
  // and -10 do not cancel out to grey, as both have the same magnitude.
  for (int y = 0; y < values.height; ++y)
    for (int x = 0; x < values.width; ++x)
      values.row(y)[x] = std::copysign(magnitudes.row(y)[x] * kLargest, values.row(y)[x]);
  return {};
}

// A colour's distance from white, in which lightness counts half.
float distanceFromWhite(float l, float a, float b) {
  // With l = 80, a = 10 and b = 10 this is sqrt(100 + 100 + 200) / 160 = 0.125.
  return std::sqrt(a * a + b * b + 0.5f * (100 - l) * (100 - l)) / BlotchFilter::kFarthest;
}

// Colours keep their direction from white.
Status smoothDistances(void* pool, const FramePart& place, const VBLK& mask, const BlotchFilter& filter,
                       const PlaneOf<float>& distances, const LabPlanes& lab) {
  const auto forPixels = [&](auto&& body) {
    for (int y = 0; y < lab.l.height; ++y)
      for (int x = 0; x < lab.l.width; ++x)
        body(distances.row(y)[x], lab.l.row(y)[x], lab.a.row(y)[x], lab.b.row(y)[x]);
  };
  forPixels([](float& distance, float l, float a, float b) { distance = distanceFromWhite(l, a, b); });
  KELO_RETURN_IF_ERROR(smooth(pool, place, mask, filter.ofDistances(), distances));
  forPixels([](float distance, float& l, float& a, float& b) {
    const float before = distanceFromWhite(l, a, b);
    // White itself has no direction, and its distance of 0 cannot be divided by.
    if (before <= 0) return;
    // Scaling 100 - l, a and b by one factor scales the distance by it too: 0.5 takes l = 60, a =
    // 20 to l = 80, a = 10.
    const float factor = distance / before;
    l = 100 - (100 - l) * factor;
    a *= factor;
    b *= factor;
  });
  return {};
}

}  // namespace

Status evenBlotches(void* pool, const FramePart& place, const VBLK& mask, const BlotchFilter& filter,
                    const LabPlanes& lab) {
  OwnedBlockF32 memory;
  Status status = memory.create(pool, lab.l.width, lab.l.height);
  KELO_RETURN_IF_ERROR(status);
  const PlaneOf<float> distances = planeOf<float>(*memory);
  // Both channels share one scratch plane, which smoothMagnitudes() fills before it reads it. The
  // distances come last and so are taken from the smoothed a and b.
  for (const PlaneOf<float>& channel : {lab.a, lab.b})
    if (status.ok()) status = smoothMagnitudes(pool, place, mask, filter, distances, channel);
  return status.ok() && filter.withLight ? smoothDistances(pool, place, mask, filter, distances, lab) : status;
}

Status evenBlotches(void* pool, const FramePart& place, const VBLK& mask, const BlotchFilter& filter,
                    const HsvPlanes& hsv) {
  for (const PlaneOf<float>& channel : {hsv.h, hsv.s})
    KELO_RETURN_IF_ERROR(smooth(pool, place, mask, filter.ofDistances(), channel));
  return {};
}

}  // namespace kelo
