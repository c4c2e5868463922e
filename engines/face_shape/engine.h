// What stands behind a FaceShapeEngine.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engines/face_shape/photo.h"
#include "engines/face_shape/video.h"
#include "imagelib/outline/outline_record.h"

struct FaceShapeEngine {
  FaceShapeEngine(bool forVideo, bool fadesIn) : isVideo(forVideo), video(fadesIn) {}

  bool asksForAnything() const;
  // Callers tell of every frame of a video, and the log of few.
  bool logsFrame() const { return video.frames() % 60 == 0; }
  // Both are copies that stay until the next ones.
  VOUTLINES handOutFaces();  // in their new shape
  FaceShapeDeformPoints handOutFrame();

  const bool isVideo;
  kelo::ShapeSettings settings;
  std::vector<kelo::Face> faces;  // as they were set
  bool hasPoses = false;
  std::vector<VRECT> rects;

  kelo::ShapedPhoto photo;
  kelo::VideoShaper video;
  std::vector<kelo::Deformation> frame;                                  // the video's last one
  std::unique_ptr<void, int32_t (*)(void*)> tasks = {nullptr, nullptr};  // that warp photos
  bool writesDumps = false;

 private:
  std::optional<kelo::OutlineRecord> handedFaces_;
  std::vector<kelo::OutlinePoint> handedFrom_, handedTo_;
  std::vector<uint32_t> handedTriangles_;
};
