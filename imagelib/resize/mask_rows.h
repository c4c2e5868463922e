#pragma once

#include <vector>

#include "imagelib/base/plane.h"
#include "imagelib/resize/byte_line.h"
#include "imagelib/resize/taps.h"

namespace kelo {

// Where the rows of a band, or of another part of a picture, lie in the whole frame.
struct FramePart {
  int left = 0, top = 0, width = 0;  // it may reach beyond the frame
  int frameWidth = 0, frameHeight = 0;
  int step = 1;  // from one pixel of a row to the next that counts
};

// The weights that a part's rows have in a mask of the whole frame: interpolated, so that a small mask leaves no steps
// in a large picture. Beyond the frame its edge goes on.
class MaskRows {
 public:
  MaskRows(ConstPlane mask, const FramePart& part);
  MaskRows(const VBLK& mask, const FramePart& part) : MaskRows(plane(mask), part) {}
  MaskRows(const MaskRows&) = delete;
  MaskRows& operator=(const MaskRows&) = delete;

  // Of the part's row y, one weight a pixel; stays until the next call. Null where all of them are 0.
  const uint8_t* row(int y);

 private:
  // A row of the mask as wide as the part.
  struct Line {
    std::vector<uint8_t> weights;
    bool isEmpty;  // all are 0
  };

  void enlarge(int maskRow, Line& line);

  const ConstPlane mask_;
  const int top_, frameHeight_, width_;
  const CentreAxis down_;
  ByteLine across_;
  std::vector<uint16_t> products_;
  std::vector<uint8_t> row_;
  Line memory_[2];
  LinePair<Line> lines_;
};

// The weights of a part that begins there, of one pixel in `step` both ways.
void copyWeights(ConstPlane mask, const FramePart& part, const Plane& weights);
inline void copyWeights(const VBLK& mask, const FramePart& part, const Plane& weights) {
  copyWeights(plane(mask), part, weights);
}

}  // namespace kelo
