// Soft masks of an eye or the lips, drawn for the points of a template and laid over those of a face.
#pragma once

#include <vector>

#include "face_model/template_mesh.h"

namespace kelo {

class PartTemplate {
 public:
  // The points go round the part, the fourth on top of it and the tenth below. The triangles lie between them and the
  // corners of a box around them: left top, left bottom, right bottom, right top.
  PartTemplate(const VBLK& mask, OutlinePoints points, std::span<const uint32_t> triangles);

  // The part's points and the corners of its box, all inside the frame.
  static std::vector<OutlinePoint> place(OutlinePoints part, int frameWidth, int frameHeight);
  // The rectangle of a placed part: its left and top are even, its width and height multiples of 4.
  static VRECT rectOf(const std::vector<OutlinePoint>& placed);

  // The mask of a placed part, cut to a rectangle of the frame and 0 where the template doesn't reach.
  Status lay(void* pool, const std::vector<OutlinePoint>& placed, const VRECT& rect, OwnedBlock& mask) const;

 private:
  VBLK mask_;
  TemplateMesh mesh_;
};

}  // namespace kelo
