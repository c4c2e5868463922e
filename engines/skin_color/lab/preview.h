#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

// The skin of a preview, whose frames follow each other smoothly.
class LabPreview {
 public:
  // A slider that moves reaches the picture over several frames.
  void want(const SkinColorParam& param);
  const SkinColorParam& wanted() const { return wanted_; }

  // Looks at some frames only. After a failure the preview goes on as before.
  Status measure(const VImage& image, Faces faces);
  const LabSkin& skin() const { return skin_; }

 private:
  // Fades the correction in and out with the faces. False for a frame that isn't measured.
  bool advance(bool hasFaces);

  SkinColorParam wanted_ = {};
  LabSkin skin_;
  int64_t frames_ = 0;
  int64_t withFaces_ = 0;  // frames, of which those without faces are taken off again
};

}  // namespace kelo
