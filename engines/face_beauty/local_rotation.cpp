/*
 * Runs the local rotation on an image, keeps its results by face, and repacks them into flat
 * arrays for callers. What handOut gives away points into this object, so it holds only until the
 * next handOut or the object's end.
 */
#include "engines/face_beauty/local_rotation.h"

#include <algorithm>

#include "imagelib/base/result.h"
#include "kelo/outline.h"

namespace kelo {
namespace {

// The pair of probabilities comes as a pointer to a member because the two records name it
// differently, fProb and fValue.
template <class Face, class Arrays>
FBLRotParam gather(const Face* found, int faces, float (Face::*probabilities)[2], Arrays& arrays) {
  // Pairs of coordinates in one face, both eyes together. The points of face i start at i *
  // kPoints.
  constexpr int kPoints = sizeof(Face::ptPoints) / sizeof(arrays.points[0]);
  auto* points = arrays.points;
  for (int i = 0; i < faces; ++i) {
    std::copy_n(found[i].iClass, 2, arrays.classes[i]);
    for (const auto& eye : found[i].ptPoints)
      for (const auto& point : eye) std::copy_n(point, 2, *points++);
    std::copy_n(found[i].*probabilities, 2, arrays.probabilities[i]);
  }
  return {faces, 2, arrays.classes[0], kPoints, arrays.points, 2, arrays.probabilities[0]};
}

}  // namespace

int64_t LocalRotation::find(void* pool, const VImage& image, const VOUTLINES& outlines) {
  clear();
  const int64_t result = VFaceOutline_LRot(pool, &image, &outlines, silkworms_.data(), glasses_.data());
  found_ = result == kOk;
  return result;
}

void LocalRotation::handOut(int faces, FBLRotParam& silkworms, FBLRotParam& glasses) {
  // The arrays have rows for no more faces than this.
  const int count = std::min<int>(faces, LROT_MAX_FACES);
  silkworms = gather(silkworms_.data(), count, &VLROT_SILKWORM::fProb, forSilkworms_);
  glasses = gather(glasses_.data(), count, &VLROT_GLASS::fValue, forGlasses_);
}

}  // namespace kelo
