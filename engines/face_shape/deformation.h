// How the picture moves around a face.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "imagelib/base/face.h"
#include "imagelib/base/point.h"
#include "kelo/face_shape.h"

namespace kelo {

// Of a triangle's corner at a place inside: a little below 0, so that rounding leaves no gaps between triangles.
inline constexpr float kLeastShare = -1e-3f;
inline constexpr float kFarFromHead = 1000;

// A mesh of triangles whose corners move. All points lie inside the frame.
struct Deformation {
  std::vector<PointF> from, to;  // as many
  // Triples of indices into both, which live as long as the library. Where two cover a place, the first one counts.
  std::span<const uint32_t> triangles;
  // How far each point lies from the head, whose edge is at 1: what lies within gives way to nothing around it.
  // Triangles with a point that is far away have no part in it.
  std::vector<float> distances;

  // Where something in the picture goes; nothing when no triangle covers it.
  std::optional<PointF> moved(PointF place) const;
  PointF operator()(PointF place) const { return moved(place).value_or(place); }
};

// What renderers and `warpMesh` take.
std::vector<Pixel> pixelsOf(std::span<const PointF> points);

// The points of a reshaped face. The first are those of its outline. Contour and forehead close a line around the face;
// two rings run around that line, each with a point for every one of the line's.
inline constexpr PointRange kForehead = {kFacePoints, kFacePoints + 15};  // from the left temple to the right one
inline constexpr int kForeheadTop = kForehead.first + 7;
inline constexpr PointRange kInnerRing = {kForehead.end, kForehead.end + 34};
inline constexpr PointRange kOuterRing = {kInnerRing.end, kInnerRing.end + 34};
inline constexpr PointRange kFrameCorners = {kOuterRing.end, kOuterRing.end + 4};
inline constexpr int kShapePoints = kFrameCorners.end;
static_assert(kShapePoints == OFS_FACE_POINTS);

}  // namespace kelo
