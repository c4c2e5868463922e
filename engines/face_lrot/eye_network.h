// The small network that sees glasses and folds around an eye.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/point.h"
#include "ruva/ruva_net.h"

namespace kelo {

constexpr int kFoldPoints = 5, kRimPoints = 12;

enum Glasses { kNoGlasses, kClearGlasses, kDarkGlasses };

// Places are those of the patch that the network sees.
struct EyeFindings {
  bool hasFold = false;  // under the eye, as a smile makes it
  Glasses glasses = kNoGlasses;
  std::array<PointF, kFoldPoints> fold;  // along its lower edge, from the outer corner of the eye to the inner one
  std::array<PointF, kRimPoints> rim;    // clockwise from the outer end: seven over the top, five back below
};

class EyeNetwork {
 public:
  Status load();
  // The patch has kPatch x kPatch pixels of blue, green and red.
  Status look(const uint8_t* patch, EyeFindings& found);

 private:
  Status forward();

  ruva_net net_;
  _vtensor_ values_, room_;  // what the layers have made of the patch so far, and room for the next one
  _vtensor_ rim_, fold_, glasses_, hasFold_;
};

}  // namespace kelo
