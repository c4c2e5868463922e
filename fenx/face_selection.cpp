#include "fenx/face_selection.h"

#include <algorithm>
#include <array>

#include "fenx/base/log.h"

namespace kelo {
namespace {

uint64_t overlap(const VRECT& a, const VRECT& b) {
  const int64_t width = int64_t{std::min(a.right, b.right)} - std::max(a.left, b.left);
  const int64_t height = int64_t{std::min(a.bottom, b.bottom)} - std::max(a.top, b.top);
  return width > 0 && height > 0 ? static_cast<uint64_t>(width) * static_cast<uint64_t>(height) : 0;
}

// The first of those that overlap most; -1 when none does.
int bestFace(const VRECT& wanted, Faces detected) {
  int best = -1;
  uint64_t largest = 0;
  for (size_t i = 0; i < detected.size(); ++i) {
    const uint64_t area = overlap(wanted, detected[i].box);
    if (area <= largest) continue;
    largest = area;
    best = static_cast<int>(i);
  }
  return best;
}

}  // namespace

void selectFaces(const KeloFenxFaces& wanted, int32_t rotation, Vision& vision) {
  FENX_LOG(Debug, "param.faces.faceNum=%d", wanted.faceNum);
  const Faces detected(vision.faces.begin(), vision.faces.end());
  std::array<bool, kMaxFaces> keep = {};
  if (wanted.faceNum < 0) {
    keep.fill(true);
  } else if (wanted.faceRect) {
    for (int i = 0; i < std::min(wanted.faceNum, kMaxFaces); ++i) {
      const int32_t* rect = wanted.faceRect + 4 * i;
      if (const int face = bestFace({rect[0], rect[1], rect[2], rect[3]}, detected); face >= 0) keep[face] = true;
    }
  }
  Face* const faces = vision.faces.begin();
  vision.wanted = 0;
  for (int i = 0; i < vision.faces.count; ++i) {
    if (!keep[i]) continue;
    if (i != vision.wanted) std::rotate(faces + vision.wanted, faces + i, faces + i + 1);
    ++vision.wanted;
  }
  if (vision.wanted == 0) vision.orientation = rotation;
}

}  // namespace kelo
