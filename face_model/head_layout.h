// How the standard head is made of triangles: work for make_head_mesh, which stores the result in head_mesh.inc.
#pragma once

#include <array>
#include <vector>

#include "face_model/face_mesh.h"
#include "imagelib/base/face.h"

namespace kelo {

struct HeadLayout {
  // In 64ths of a pixel on a plane: the standard face's canvas, which goes on around the head.
  std::vector<Pixel> vertices;
  std::vector<MeshTriangle> head, face;
  std::vector<int32_t> rim;
  std::array<int32_t, kFacePoints> landmarks;
};

HeadLayout layOutHead();

}  // namespace kelo
