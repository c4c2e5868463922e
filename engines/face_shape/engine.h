// What stands behind a FaceShapeEngine.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engines/face_shape/photo.h"
#include "engines/face_shape/video.h"
#include "imagelib/outline/outline_record.h"

struct FaceShapeEngine {
  // 0 stands for photos, all else for a video. These two show a feature's full strength in the first frame.
  explicit FaceShapeEngine(int64_t bisVideo = 0) : isVideo(bisVideo != 0), video(bisVideo != 2 && bisVideo != 3) {}

  // The road of a photo. Whoever has faces in the library's own form takes it from here, and logs and dumps like the
  // callers of the exported functions.
  void setLevels(const FaceShapeParam& param, int32_t face);  // -1 stands for all
  void setFaces(kelo::Faces found);
  void setRects(std::span<const VRECT> found, std::span<const int32_t> angles);
  kelo::Status shape(int width, int height, kelo::Threads threads);
  // Before the photo changes, when somebody wants files of it.
  bool wantsDump();
  void dump(const VImage& image) const;
  kelo::WarpGrid* grid();  // null where the background may bend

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

 private:
  bool writesDumps_ = false;
  std::optional<kelo::OutlineRecord> handedFaces_;
  std::vector<kelo::Pixel> handedFrom_, handedTo_;
  std::vector<uint32_t> handedTriangles_;
};
