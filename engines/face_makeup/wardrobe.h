// The templates that an engine keeps.
#pragma once

#include <span>
#include <vector>

#include "engines/face_makeup/stored_template.h"
#include "imagelib/base/status.h"

namespace kelo {

class Wardrobe {
 public:
  // Takes the place of all templates of the same types, over and below the same others; without any, everything goes.
  // Types with artwork that is too large stay as they are. kInvalid, and nothing changes, when that is all that there
  // is, when a template is damaged and when there is no room for all.
  Status take(std::span<const MakeupTemplate> set);

  // Those that belong together follow one another.
  std::span<const StoredTemplate> templates() const { return templates_; }

 private:
  std::vector<StoredTemplate> templates_;
};

}  // namespace kelo
