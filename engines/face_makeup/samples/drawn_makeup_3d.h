// Makeup in three dimensions, drawn on the standard head: the samples, and what tests and the gallery paint with.
#pragma once

#include <array>
#include <vector>

#include "imagelib/base/owned.h"
#include "kelo/makeup_template.h"

namespace kelo {

class DrawnMakeup3D {
 public:
  explicit DrawnMakeup3D(MakeupTemplateType type);
  DrawnMakeup3D(const DrawnMakeup3D&) = delete;
  DrawnMakeup3D& operator=(const DrawnMakeup3D&) = delete;

  // Points into this object.
  const MakeupTemplate& record() const { return record_; }

 private:
  MakeupTemplate record_ = {};
  OwnedImage artwork_, normals_, material_, glitter_;
  std::array<float, 3> lightDirection_, lightColor_, lightShine_;
  std::array<float, 6> glitterParams_;
  float shineLevel_ = 0, shininess_ = 0;
  std::vector<float> surroundingsValues_, irradianceValues_;
  MakeupFloatImage surroundings_ = {}, irradiance_ = {};
};

}  // namespace kelo
