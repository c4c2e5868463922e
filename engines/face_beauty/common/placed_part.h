// An eye or the lips in a frame, and the masks that are laid over them.
#pragma once

#include <vector>

#include "face_model/face_template.h"

namespace kelo {

// The anchors of a part's templates: its points go round it, the fourth on top and the tenth below; the corners of a
// box around them follow.
std::vector<Pixel> inPartBox(OutlinePoints part);

class PlacedPart {
 public:
  PlacedPart(OutlinePoints part, int frameWidth, int frameHeight);

  // Around the part, inside the frame. Its left and top are even, its width and height multiples of 4.
  const VRECT& rect() const { return rect_; }
  bool isTooSmall() const;  // to be retouched
  // The mask of the rectangle.
  Status lay(void* pool, const FaceTemplate& drawn, OwnedBlock& mask) const;

 private:
  std::vector<Pixel> anchors_;  // in the rectangle
  VRECT rect_;
};

}  // namespace kelo
