// Reshapes the faces of a video: outlines follow their faces smoothly, and features set in over the first frames.
#pragma once

#include <array>
#include <vector>

#include "engines/face_shape/reshape.h"

namespace kelo {

class VideoShaper {
 public:
  // Without fading in, features are at full strength from the first frame on.
  explicit VideoShaper(bool fadesIn) : fadesIn_(fadesIn) {}

  // How the next frame moves, one deformation for each of its `faces`. Those found in it keep their places in the list
  // from frame to frame; one that isn't seen at the moment has no points, or only zeros.
  std::vector<Deformation> next(Faces found, const ShapeSettings& settings, int width, int height);

  int frames() const { return frame_; }  // so far
  // Of the last frame: the faces with their smooth outlines, and whether its levels or size differ from those before or
  // a place in the list has its first face. That is new in one frame only, but in 20 where levels fade in.
  std::span<const ShapedFace> faces() const { return shaped_; }
  bool hasChanged() const { return hasChanged_; }

 private:
  bool fadesIn_;
  int frame_ = 0;
  std::array<Face, OFS_MAX_FACES> tracked_;
  std::array<std::vector<PointF>, OFS_MAX_FACES> places_;  // of their points, also between pixels
  std::array<int, OFS_MAX_FACES> framesAsNew_ = {};
  std::vector<ShapedFace> shaped_;
  ShapeSettings shown_;  // with the levels that the last frame had
  int width_ = 0, height_ = 0;
  bool hasChanged_ = false;
};

}  // namespace kelo
