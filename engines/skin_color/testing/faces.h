#pragma once

#include <vector>

#include "imagelib/outline/outline_record.h"
#include "kelo/face_beauty.h"
#include "testing/portrait.h"

namespace kelo::testing {

// The faces of a drawn portrait, as the engines take them.
inline std::vector<Face> facesOf(Portrait& portrait) {
  std::vector<Face> faces(FB_MAX_FACES);
  faces.resize(static_cast<size_t>(readOutlines(portrait.outlines(), faces)));
  return faces;
}

}  // namespace kelo::testing
