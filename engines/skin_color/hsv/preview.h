#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

// The skin of a preview, whose frames follow each other smoothly.
class HsvPreview {
 public:
  // A slider that moves reaches the picture over several frames.
  void want(const SkinColorParam& param);
  const SkinColorParam& wanted() const { return wanted_; }

  // After a failure the preview goes on as before.
  Status measure(const VImage& image, Faces faces, const Mask& skin);
  const HsvSkin& skin() const { return skin_; }

 private:
  void follow(HsvSkin now);

  SkinColorParam wanted_ = {};
  HsvSkin skin_;
  int64_t measured_ = 0;   // frames
  int64_t withFaces_ = 0;  // frames, of which those without faces are taken off again
};

}  // namespace kelo
