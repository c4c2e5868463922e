// Places and areas of a picture in another size of it.
#pragma once

#include "imagelib/base/face.h"
#include "kelo/fenx.h"

namespace kelo {

// From the pixels of one picture to those of the same view in another size.
class Rescale {
 public:
  Rescale(const VImageF& from, const VImageF& to) : Rescale(from.width, from.height, to.width, to.height) {}
  Rescale(int32_t fromWidth, int32_t fromHeight, int32_t toWidth, int32_t toHeight)
      : fromWidth_(fromWidth), fromHeight_(fromHeight), toWidth_(toWidth), toHeight_(toHeight) {}

  bool isNone() const { return fromWidth_ == toWidth_ && fromHeight_ == toHeight_; }
  Pixel operator()(Pixel point) const;
  VRECT operator()(const VRECT& rect) const;
  Face operator()(Face face) const;

 private:
  int32_t fromWidth_, fromHeight_, toWidth_, toHeight_;
};

}  // namespace kelo
