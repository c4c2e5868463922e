/*
 * Keeps the eye regions found for a caller's outlines and passes them on in two forms: written
 * into the engine's own faces, or copied to flat arrays that the caller's structs point to. Both
 * read what the last find left, so find has to come first.
 */
#include "engines/face_beauty/callers_eyes.h"

#include <algorithm>

#include "engines/face_lrot/eye_regions.h"
#include "imagelib/outline/outline_record.h"

namespace kelo {

Status CallersEyes::find(const VImage& image, const VOUTLINES& outlines) {
  // Set before the search, so a failed one counts as searched too.
  searched_ = true;
  faces_.clear();
  faces_ = readOutlines(outlines, LROT_MAX_FACES);
  return findEyeRegions(image, faces_);
}

void CallersEyes::writeTo(std::span<Face> faces) const {
  // Faces are matched by their place in the list; those beyond the shorter list stay unchanged.
  for (size_t i = 0; i < std::min(faces.size(), faces_.size()); ++i) {
    faces[i].eyesSearched = faces_[i].eyesSearched;
    faces[i].folds = faces_[i].folds;
    faces[i].glasses = faces_[i].glasses;
  }
}

FBLRotParam CallersEyes::gather(std::span<const Face> faces, EyeRegions Face::*regions, int points, Arrays& arrays) {
  // Points of successive faces lie without gaps: with 10 points each, the second face starts at
  // index 10, not 24.
  int32_t(*point)[2] = arrays.points;
  for (size_t i = 0; i < faces.size(); ++i) {
    const EyeRegions& found = faces[i].*regions;
    std::ranges::copy(found.labels.items, arrays.classes[i]);
    std::ranges::copy(found.confidences.items, arrays.probabilities[i]);
    for (int k = 0; k < points; ++k, ++point) {
      (*point)[0] = found.points[k].x;
      (*point)[1] = found.points[k].y;
    }
  }
  // The result points into the arrays, so it holds as long as this object does, and until the next
  // handOut.
  return {static_cast<int32_t>(faces.size()), 2, arrays.classes[0], points, arrays.points, 2, arrays.probabilities[0]};
}

void CallersEyes::handOut(FBLRotParam& silkworms, FBLRotParam& glasses) {
  silkworms = gather(faces_, &Face::folds, 10, forSilkworms_);
  glasses = gather(faces_, &Face::glasses, 24, forGlasses_);
}

}  // namespace kelo
