#pragma once

#include <vector>

#include "face_model/face_outline.h"
#include "face_model/template_mesh.h"

namespace kelo {

// A mask drawn around the standard face, to be laid over the faces of a frame.
class FaceTemplate {
 public:
  static constexpr int kWidth = 400, kHeight = 560;

  // It reaches beyond the face as far as the margins say, and is `outside` further out.
  FaceTemplate(const BoxMargins& margins, uint8_t outside, void (*draw)(Plane canvas));

  // The points of a clear face, in a mask that covers a frame of the given size; else false.
  Status lay(void* pool, const Face& face, int frameWidth, int frameHeight, const Plane& mask, PlacedMask& out) const;
  // Over all clear faces. kInvalid when there is none.
  Status layOver(void* pool, Faces faces, int frameWidth, int frameHeight, Fuse how, const Plane& mask) const;

 private:
  BoxMargins margins_;
  uint8_t outside_;
  std::vector<uint8_t> pixels_;
  TemplateMesh mesh_;
};

}  // namespace kelo
