// How clear the light on the faces of a photo is: against the light, skin has few lumas and the background glares.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

struct SkinLight {
  bool measured = false;  // whether the photo shows enough skin, and any background
  float entropy = 0;      // of the skin's luma: 1.5 for a veiled face, 1.75 and more for a clear one
  int glare = 0;          // percentage of the background that is blown out

  // Both are 1 in clear light.
  float clearnessByGlare() const;
  float clearnessByEntropy() const;
};

// Skin is where the mask, of any size, is full: on its edges, hair and background would hide a veil. Soft masks have no
// full samples, and count from the half on. What lies below a chin is no background. The faces' points are pixels of a
// frame of the given size, which the luma plane shows in a size of its own.
SkinLight measureSkinLight(ConstPlane luma, ConstPlane mask, Faces faces, int frameWidth, int frameHeight);

}  // namespace kelo
