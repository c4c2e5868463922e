// Reading an outline record: one face's points, their box, and whether they can be trusted.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "imagelib/base/face.h"
#include "imagelib/base/result.h"
#include "kelo/faces.h"

namespace kelo {

inline OutlinePoints facePoints(const VOUTLINES& outlines, int face) {
  const auto count = static_cast<size_t>(outlines.iOutlineNumOneFace);
  return {reinterpret_cast<const OutlinePoint*>(outlines.pptOutlines) + static_cast<size_t>(face) * count, count};
}

inline float faceConfidence(const VOUTLINES& outlines, int face) {
  return outlines.pOutConfidence[int64_t{face} * outlines.iConfidNum];
}

// Right and bottom are those of the outermost points.
inline VRECT boxOf(OutlinePoints points) {
  VRECT box = {points[0].x, points[0].y, points[0].x, points[0].y};
  for (const auto [x, y] : points)
    box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
  return box;
}

// Whether the outlines can belong to a picture of this size; the first face stands for all.
inline int64_t checkOutlines(const VOUTLINES* outlines, int width, int height) {
  if (!outlines) return kNullArgument;
  if (outlines->iOutlineNumOneFace != 95 && outlines->iOutlineNumOneFace != 103) return kDisabled;
  if (outlines->iFacesNum < 1 || !outlines->pptOutlines || !outlines->pOutConfidence) return kNullArgument;
  const VRECT box = boxOf(facePoints(*outlines, 0));
  const bool inside = box.left >= 0 && box.top >= 0 && box.right < width && box.bottom < height;
  const bool onEdge = box.right == 0 || box.bottom == 0;  // as a record that was cleared and never filled
  return inside && !onEdge ? kOk : kInvalidValue;
}

}  // namespace kelo
