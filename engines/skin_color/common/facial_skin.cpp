#include "engines/skin_color/common/facial_skin.h"

#include <algorithm>
#include <vector>

#include "engines/skin_color/common/face_mesh.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"

namespace kelo {
namespace {

Path pathOf(PointRange part) { return {kStandardFace.begin() + part.first, kStandardFace.begin() + part.end}; }

// A part of the face with a rim of skin around it.
void cutOut(Plane mask, PointRange part, float rim) {
  Path edge = smoothCurve(pathOf(part));
  fill(mask, edge, 0);
  fill(mask, ellipse(edge.front(), {rim, 0}, rim), 0);
  edge.push_back(edge.front());
  fill(mask, stroke(edge, {2 * rim}), 0);
}

// How much skin around each feature goes with it, and how softly.
struct Rims {
  float brows, eyes, lips, nostrils;
  int softness;
};

void cutOutFeatures(Plane mask, const Rims& rims) {
  constexpr PointRange kNostrils = {67, 71};
  for (const PointRange brow : {kLeftBrow, kRightBrow}) cutOut(mask, brow, rims.brows);
  for (const PointRange eye : {kLeftEye, kRightEye}) cutOut(mask, eye, rims.eyes);
  cutOut(mask, kOuterLip, rims.lips);
  cutOut(mask, kNostrils, rims.nostrils);
  feather(mask, rims.softness);
}

void drawFacialSkin(Plane mask) {
  constexpr int kUpperBrows[] = {34, 32, 21, 19};  // from the right end to the left one
  constexpr PointF kForehead = {204, 138};
  Path skin = pathOf(kContour);
  for (const int brow : kUpperBrows) skin.push_back(kStandardFace[brow]);
  skin.insert(skin.end() - 2, kForehead);
  fill(mask, skin);
  cutOutFeatures(mask, {.brows = 5, .eyes = 9, .lips = 5, .nostrils = 3, .softness = 4});
}

// Everything but the features.
void drawSurroundings(Plane mask) {
  fillPlane(mask, 255);
  cutOutFeatures(mask, {.brows = 1, .eyes = 1, .lips = 1, .nostrils = 0, .softness = 3});
}

struct SkinTemplate {
  std::vector<uint8_t> pixels = std::vector<uint8_t>(kFaceCanvasWidth * kFaceCanvasHeight);
  VBLK mask = {pixels.data(), kFaceCanvasWidth, kFaceCanvasWidth, kFaceCanvasHeight};

  explicit SkinTemplate(void (*draw)(Plane)) { draw(plane(mask)); }
};

bool isCertain(const Face& face, float leastConfidence) {
  return face.hasOutline() && (face.confidences.empty() || face.confidence() >= leastConfidence);
}

}  // namespace

Status keepFacialSkin(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask, float leastConfidence) {
  static const SkinTemplate skin(drawFacialSkin);
  OwnedBlock visible;
  KELO_RETURN_IF_ERROR(visible.create(pool, mask.width, mask.height));
  fillPlane(plane(*visible), 0);
  Status status = Cause::kInvalid;
  for (const Face& face : faces) {
    if (!isCertain(face, leastConfidence)) continue;
    const std::vector<OutlinePoint> points =
        meshPoints(face.outline(), frameWidth, frameHeight, mask.width, mask.height);
    PlacedMask placed;
    const Status laid = layTemplate(pool, skin.mask, standardFaceMesh(), points, 0, placed);
    if (laid.ok()) fuse(placed, Fuse::kMax, plane(*visible));
    if (!status.ok()) status = laid;
  }
  fuse({.mask = std::move(visible)}, Fuse::kMin, mask);
  return status;
}

void leaveOutFeatures(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask) {
  static const SkinTemplate surroundings(drawSurroundings);
  for (const Face& face : faces) {
    if (!face.hasOutline()) continue;
    const std::vector<OutlinePoint> points =
        meshPoints(face.outline(), frameWidth, frameHeight, mask.width, mask.height);
    PlacedMask placed;
    if (layTemplate(pool, surroundings.mask, standardFaceMesh(), points, 255, placed).ok())
      fuse(placed, Fuse::kMin, mask);
  }
}

}  // namespace kelo
