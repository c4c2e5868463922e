// Makeup drawn on the standard face: the samples, and what tests and the gallery paint with.
#pragma once

#include <memory>
#include <vector>

#include "engines/face_makeup/samples/makeup_looks.h"
#include "imagelib/base/owned.h"
#include "imagelib/filters/color_table.h"
#include "kelo/makeup_template.h"

namespace kelo {

class DrawnMakeup {
 public:
  // All templates of one type.
  explicit DrawnMakeup(MakeupTemplateType type, const MakeupLook& look = makeupLooks()[0]);
  std::vector<MakeupTemplate>& templates() { return records_; }

 private:
  std::vector<OwnedImage> images_;
  std::unique_ptr<ColorTable> table_;
  std::vector<MakeupTemplate> records_;
};

}  // namespace kelo
