#pragma once

#include "imagelib/base/owned.h"

namespace kelo {

// A face of a frame that was retouched elsewhere, and is to come back into it.
struct RetouchedFace {
  int face = 0;              // its index among the frame's faces
  VRECT rect = {};           // the part of the frame that the picture shows; all edges are even
  VImage skin = {};          // NV21, of any even size; somebody else owns its pixels
  bool isOfNetwork = false;  // else of the retouch library
};

// What the NV21 frame shows there, in the size of a retouched picture; both sides are even. The network sees it, and
// what comes back is compared with it: so skin that was left alone stays as it is.
Status makeFacePicture(void* pool, const VImage& frame, const VRECT& rect, int width, int height, OwnedImage& picture);

}  // namespace kelo
