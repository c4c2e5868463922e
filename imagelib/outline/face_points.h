// Whether the landmarks of faces can be trusted.
#pragma once

#include <algorithm>

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"

namespace kelo {

// The first face says for all whether they belong to a picture of this size.
inline Status checkLandmarks(Faces faces, int width, int height) {
  if (faces.empty()) return Cause::kMissing;
  if (!std::ranges::all_of(faces, &Face::hasOutline)) return Cause::kNoPixels;
  const VRECT box = boxOf(faces[0].outline());
  const bool inside = box.left >= 0 && box.top >= 0 && box.right < width && box.bottom < height;
  const bool onEdge = box.right == 0 || box.bottom == 0;  // as a record that was cleared and never filled
  return inside && !onEdge ? Status() : Cause::kInvalid;
}

}  // namespace kelo
