// Cuts people out of a frame: colours, edges and what is known of people decide together.
#pragma once

#include <vector>

#include "standins/common/edge_filter.h"
#include "standins/zapt/face_outline.h"
#include "standins/zapt/upright_frame.h"

namespace kelo::zapt {

using standins::Map;

struct PersonCut {
  int factor;  // by which the frame was reduced
  Map people;  // 1 on them, else 0
};

PersonCut cutPeople(const UprightFrame& frame, const std::vector<OutlinePoints>& faces);

}  // namespace kelo::zapt
