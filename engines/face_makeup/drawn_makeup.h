// Simple makeup drawn on the standard face, for tests and the gallery.
#pragma once

#include <vector>

#include "imagelib/base/owned.h"
#include "kelo/makeup_template.h"

namespace kelo {

class DrawnMakeup {
 public:
  // All templates of one type.
  explicit DrawnMakeup(MakeupTemplateType type);
  std::vector<MakeupTemplate>& templates() { return records_; }

 private:
  std::vector<OwnedImage> images_;
  std::vector<MakeupTemplate> records_;
};

}  // namespace kelo
