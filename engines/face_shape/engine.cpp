/*
 * Keeps what callers set, passes it to the code that shapes and dumps, and gives results back as
 * plain records. For a photo, faces, rectangles and settings come first, then shape fills photo,
 * which grid and handOutFaces read; while photo has no faces, handOutFaces returns those that were
 * set. For a video, frame and video are read instead. The records point into the engine, so they
 * last until the same method runs again or the engine goes.
 */
#include "engines/face_shape/engine.h"

#include <algorithm>

#include "engines/face_shape/call_log.h"
#include "engines/face_shape/dumps.h"
#include "engines/face_shape/face_shape_log.h"

using namespace kelo;

void FaceShapeEngine::setFaces(Faces found) {
  faces.assign(found.begin(), found.end());
  const bool haveHeadTops = std::ranges::none_of(found, [](const Face& face) { return face.headTop().empty(); });
  // The record is built only when it gets printed. With no faces at all, none_of holds and nothing
  // is logged.
  if (!haveHeadTops && shapeLog.printsProgress()) logGivenOutlines("OFS_SetFaceOutlines", *OutlineRecord(found), 1);
}

void FaceShapeEngine::setRects(std::span<const VRECT> found, std::span<const int32_t> angles) {
  rects.clear();
  // The log below shows the rectangles as the caller gave them, not these.
  for (const VRECT& rect : found) rects.push_back(withinReach(rect));
  if (!isVideo) logGivenFaces("OFS_SetFace", found, angles);
}

Status FaceShapeEngine::shape(int width, int height, Threads threads) {
  const Stopwatch timer;
  const Status status = shapePhoto(faces, rects, settings, width, height, threads, photo);
  shapeLog.progress("%s End! res=%d, time=%.2fms\n", "OFS_GetMesh", static_cast<int>(resultOf(status)),
                    timer.milliseconds());
  return status;
}

bool FaceShapeEngine::wantsDump() { return writesDumps_ = wantsDumps(writesDumps_); }

void FaceShapeEngine::dump(const VImage& image) const { dumpPhoto(*this, image, newShapeDumpBase()); }

WarpGrid* FaceShapeEngine::grid() {
  if (!photo.grid) return nullptr;
  shapeLog.progress("%s OFS_iPtNumOneFace=%d\n", "OFS_GetWarpPoint", static_cast<int>(photo.grid->from.size()));
  shapeLog.progress("%s OFS_iTriNum=%d\n", "OFS_GetWarpPoint", static_cast<int>(photo.grid->triangles.size() / 3));
  return &*photo.grid;
}

bool FaceShapeEngine::asksForAnything() const {
  return std::ranges::any_of(settings.faces, [](const auto& face) { return face.levels.any(); });
}

VOUTLINES FaceShapeEngine::handOutFaces() {
  std::vector<Face> moved;
  if (isVideo) {
    // frame and video.faces() go by the same index, so both must stem from the same frame.
    for (size_t i = 0; i < frame.size(); ++i) {
      moved.push_back(video.faces()[i].face);
      moved[i].setPoints(pixelsOf(std::span(frame[i].to).first(kFacePoints)));
    }
  } else if (photo.faces.empty()) {
    moved = faces;
  } else {
    for (const ShapedFace& shaped : photo.faces) {
      Face& face = moved.emplace_back(shaped.face);
      for (Pixel& point : face.points) point = pixelOf(photo(placeOf(point)));
      face = inside(face, photo.width, photo.height);
    }
  }
  // Without a grid, the tops of heads aren't handed out, and neither are their confidences, the last two.
  if (!photo.grid)
    for (Face& face : moved) face.confidences.count = std::min(face.confidences.count, kFaceConfidences);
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
    const std::vector<Pixel> from = pixelsOf(frame[i].from), to = pixelsOf(frame[i].to);
    handedFrom_.insert(handedFrom_.end(), from.begin(), from.end());
    handedTo_.insert(handedTo_.end(), to.begin(), to.end());
    // Indices aren't shifted: the triangles of each face count from that face's first point, and
    // iTriNums tells where the next face's begin.
    handedTriangles_.insert(handedTriangles_.end(), frame[i].triangles.begin(), frame[i].triangles.end());
    record.iTriNums[i] = static_cast<int32_t>(frame[i].triangles.size() / 3);
    record.iStates[i] = 1;
  }
  // Comes after the loop, which would set the first state back to 1.
  if (video.hasChanged()) record.iStates[0] = 2;
  // The vectors are empty then and have no first element to point to, so the pointers stay null.
  if (frame.empty()) return record;
  record.pSourcePoints = &handedFrom_[0].x;
  record.pTargetPoints = &handedTo_[0].x;
  record.pTriangles = handedTriangles_.data();
  return record;
}
