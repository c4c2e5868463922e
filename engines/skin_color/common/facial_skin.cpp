/*
 * Limits a skin mask to the measurable skin of faces, or takes their features out of it. Both
 * functions lay a template drawn on the standard face over the real ones, and fuse by minimum, so
 * the mask can lose skin but not gain any. The templates are static and serve all calls.
 */
#include "engines/skin_color/common/facial_skin.h"

#include "face_model/face_template.h"
#include "face_model/facial_features.h"
#include "imagelib/base/optional_step.h"

namespace kelo {
namespace {

void drawFacialSkin(Plane mask) {
  constexpr int kUpperBrows[] = {kOuterBrows[1], kBrowTops[1], kBrowTops[0], kOuterBrows[0]};
  constexpr PointF kForehead = {204, 138};
  Path skin(kStandardFace.begin(), kStandardFace.begin() + kContour.end);
  for (const int brow : kUpperBrows) skin.push_back(kStandardFace[brow]);
  // Goes between the two brow tops, so that the outline rises to the forehead there instead of
  // running straight across.
  skin.insert(skin.end() - 2, kForehead);
  fill(mask, skin);
  // The features are drawn after the skin, which would cover them otherwise, and before
  // feathering, which softens their edges too.
  fillFeatures(mask, {.brows = 5, .eyes = 9, .lips = 5, .nostrils = 3});
  feather(mask, 4);
}

// Everything but the features.
void drawSurroundings(Plane mask) {
  fillPlane(mask, 255);
  fillFeatures(mask, {.brows = 1, .eyes = 1, .lips = 1, .nostrils = 0});
  feather(mask, 3);
}

bool isCertain(const Face& face, float leastConfidence) {
  return face.confidences.empty() || face.confidence() >= leastConfidence;
}

}  // namespace

Status keepFacialSkin(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask, float leastConfidence) {
  static const FaceTemplate skin({.anchors = withForehead}, drawFacialSkin);
  OwnedBlock visible;
  KELO_RETURN_IF_ERROR(visible.create(pool, mask.width, mask.height));
  // Starts empty and collects faces by maximum, so that one face does not erase another.
  fillPlane(plane(*visible), 0);
  Status status = Cause::kInvalid;
  for (const Face& face : faces) {
    if (!isCertain(face, leastConfidence)) continue;
    const Status laid = skin.layOver(pool, {&face, 1}, frameWidth, frameHeight, Fuse::kMax, plane(*visible));
    // Returns before the mask is touched; other failures go on to the next face.
    if (laid == Cause::kNoMemory) return laid;
    // One face that could be laid makes the call succeed, whatever happens to those after it.
    if (!status.ok()) status = laid;
  }
  // Without a usable face `visible` is still 0 throughout, and this clears the mask.
  fuse({.mask = std::move(visible)}, Fuse::kMin, mask);
  return status;
}

Status leaveOutFeatures(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask) {
  // Beyond the template the value is 255, which a minimum leaves without effect.
  static const FaceTemplate surroundings({.anchors = withForehead, .outside = 255}, drawSurroundings);
  const Status status = surroundings.layOver(pool, faces, frameWidth, frameHeight, Fuse::kMin, mask);
  return unlessForMemory(status);  // without a face there is nothing to leave out
}

}  // namespace kelo
