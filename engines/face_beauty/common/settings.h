// Everything that a caller asks of the face-beauty engine, as one value.
#pragma once

#include <array>

#include "kelo/face_beauty.h"

namespace kelo {

// Entry i of a list belongs to face i.
struct BeautySettings {
  std::array<FaceBeautyParam, FB_MAX_FACES> faces = {};
  std::array<SkinColorParam, FB_MAX_FACES> skinColors = {};
  bool perFaceSkinColor = false;  // else the first colour is for all faces
  SkinConsistencyParam skinConsistency = {};
  AdvancedSoftenParam advancedSoften = {};
  std::array<AdvancedDespotParam, FB_MAX_FACES> advancedDespot = {};
  FBGtrParam retouchedFaces = {};
  AISkinEngine** aiSkin = nullptr;  // the caller's pointer, which a release clears at any time

  // Else in HSV. The first colour decides for all faces.
  bool skinColorInLab() const { return skinColors[0].iSkinColorMode == 1; }
};

}  // namespace kelo
