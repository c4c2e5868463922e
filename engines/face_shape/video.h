// Reshapes the faces of a video: outlines follow their faces smoothly, features fade in.
#pragma once

#include <vector>

#include "engines/face_shape/reshape.h"

namespace kelo {

class VideoShaper {
 public:
  // When features are at full strength from the first frame on.
  enum class FadeIn { kAlways, kNever, kNotAtStart };

  explicit VideoShaper(FadeIn fadeIn) : fadeIn_(fadeIn) {}

  // The deformations of the next frame's faces, which keep their places in the list from frame to frame; a face without
  // points isn't seen at the moment.
  std::vector<Deformation> next(Faces faces, const ShapeSettings& settings, int width, int height);

  // Of the last frame: its faces as they were reshaped, and whether any level differs from the frame before.
  std::span<const ShapedFace> faces() const { return shaped_; }
  bool levelsChanged() const { return levelsChanged_; }

 private:
  FadeIn fadeIn_;
  std::vector<ShapedFace> shaped_;
  bool levelsChanged_ = false;
};

}  // namespace kelo
