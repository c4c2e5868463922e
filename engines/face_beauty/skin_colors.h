// The skin colours of an image, measured by the engine that the settings name.
#pragma once

#include "engines/face_beauty/common/settings.h"
#include "engines/face_beauty/people_masks.h"
#include "engines/skin_color/skin_color.h"

namespace kelo {

class SkinColors {
 public:
  // Fails only when memory runs out: a photo may show no skin.
  Status measure(const BeautySettings& settings, const VImage& image, Faces faces, Faces bystanders,
                 const PeopleMasks& people);
  void clear() { measured_ = kNone; }

  // Null unless this engine has measured the image.
  const HsvSkin* hsv() const { return measured_ == kHsv ? &hsv_ : nullptr; }
  const LabSkin* lab() const { return measured_ == kLab ? &lab_ : nullptr; }

 private:
  enum Measured : uint8_t { kNone, kHsv, kLab };

  HsvSkin hsv_;
  LabSkin lab_;
  Measured measured_ = kNone;
};

}  // namespace kelo
