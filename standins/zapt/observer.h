// Looks at frames and keeps what it saw, since a caller asks several things of each.
#pragma once

#include <optional>

#include "standins/zapt/face_finder.h"
#include "standins/zapt/scene.h"

namespace kelo::zapt {

class Observer {
 public:
  // Null when the frame can't be read. The scene lives until the next look.
  Scene* look(const ZAPTFrame& frame);

 private:
  FaceFinder finder_;
  std::optional<UprightFrame> frame_;
  Scene scene_;
};

}  // namespace kelo::zapt
