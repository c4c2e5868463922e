#include "engines/face_shape/engine.h"

#include <algorithm>

using namespace kelo;

bool FaceShapeEngine::asksForAnything() const {
  return std::ranges::any_of(settings.faces, [](const auto& face) { return face.levels.any(); });
}

VOUTLINES FaceShapeEngine::handOutFaces() {
  std::vector<Face> moved;
  if (isVideo) {
    for (size_t i = 0; i < frame.size(); ++i) {
      moved.push_back(video.faces()[i].face);
      moved[i].setPoints(pixelsOf(std::span(frame[i].to).first(kFacePoints)));
    }
  } else if (photo.faces.empty()) {
    moved = faces;
  } else {
    for (const ShapedFace& shaped : photo.faces) {
      Face& face = moved.emplace_back(shaped.face);
      for (OutlinePoint& point : face.points) point = pixelOf(photo(placeOf(point)));
      face = inside(face, photo.width, photo.height);
    }
  }
  handedFaces_.emplace(moved, photo.grid.has_value());
  VOUTLINES record = **handedFaces_;
  if (!hasPoses) record.iPoseNum = 0;
  return record;
}

FaceShapeDeformPoints FaceShapeEngine::handOutFrame() {
  handedFrom_.clear();
  handedTo_.clear();
  handedTriangles_.clear();
  FaceShapeDeformPoints record = {.iPtNumOneFace = kShapePoints, .iFaceNum = static_cast<int32_t>(frame.size())};
  for (size_t i = 0; i < frame.size(); ++i) {
    const std::vector<OutlinePoint> from = pixelsOf(frame[i].from), to = pixelsOf(frame[i].to);
    handedFrom_.insert(handedFrom_.end(), from.begin(), from.end());
    handedTo_.insert(handedTo_.end(), to.begin(), to.end());
    handedTriangles_.insert(handedTriangles_.end(), frame[i].triangles.begin(), frame[i].triangles.end());
    record.iTriNums[i] = static_cast<int32_t>(frame[i].triangles.size() / 3);
    record.iStates[i] = 1;
  }
  if (video.levelsChanged()) record.iStates[0] = 2;
  if (frame.empty()) return record;
  record.pSourcePoints = &handedFrom_[0].x;
  record.pTargetPoints = &handedTo_[0].x;
  record.pTriangles = handedTriangles_.data();
  return record;
}
