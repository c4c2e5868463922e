#pragma once

#include <vector>

#include "engines/skin_color/common/mask_axis.h"
#include "engines/skin_color/skin_color.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {

// Parts the weights of a band's rows by whose skin they lie on, so that a pass works on one face at a time.
class FaceRows {
 public:
  FaceRows(const LabSkin& skin, const FramePart& place);

  int count() const { return count_; }
  // Of the band's row y, those on one face; stays until the next call. Null where all of them are 0.
  const uint8_t* of(int face, int y, const uint8_t* weights);

 private:
  const int count_, top_, frameHeight_;
  ConstPlane map_;
  std::vector<int> columns_;
  std::vector<uint8_t> row_;
};

}  // namespace kelo
