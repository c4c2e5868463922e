#pragma once

#include "face_model/face_luma.h"
#include "face_model/standard_face.h"

namespace kelo {

// The luma that light skin would have in the light of this face; 255 where nothing can be measured.
inline float lumaOfLightSkin(const VImage& image, OutlinePoints outline) {
  const Histogram luma = lumaInside(image, outline.first(kContour.end));
  return luma.count() > 0 ? lightOn(luma) : 255;
}

}  // namespace kelo
