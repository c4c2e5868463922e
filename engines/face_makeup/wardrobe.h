// The templates that an engine keeps.
#pragma once

#include <span>
#include <vector>

#include "engines/face_makeup/stored_template.h"
#include "imagelib/base/status.h"

namespace kelo {

class Wardrobe {
 public:
  // Takes the place of all templates of the same types; without any, everything goes. Types with artwork that is too
  // large stay as they are. kInvalid, and nothing changes, when a template is damaged or there is no room for all.
  Status take(std::span<const MakeupTemplate> set);

  // Those that belong together follow one another.
  std::span<const StoredTemplate> templates() const { return templates_; }

 private:
  std::vector<StoredTemplate> templates_;
};

}  // namespace kelo
