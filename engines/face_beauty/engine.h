// What a face-beauty engine remembers between calls.
#pragma once

#include <array>
#include <string>

#include "engines/face_beauty/image_faces.h"
#include "engines/face_beauty/local_rotation.h"
#include "engines/face_beauty/skin_masks.h"
#include "kelo/face_beauty.h"

struct FaceBeautyEngine {
  void* pool;  // may be null

  // What the caller has set
  std::array<FaceBeautyParam, FB_MAX_FACES> params = {};
  std::array<SkinColorParam, FB_MAX_FACES> skinColors = {};  // the first is for all faces
  bool perFaceSkinColor = false;
  SkinConsistencyParam skinConsistency = {};
  AdvancedSoftenParam advancedSoften = {};
  std::array<AdvancedDespotParam, FB_MAX_FACES> advancedDespot = {};
  FBGtrParam retouchedFaces = {};
  AISkinEngine** aiSkin = nullptr;

  // What the pre-process found in the image
  kelo::ImageFaces faces = {};
  kelo::SkinMasks masks = {};
  kelo::LocalRotation localRotation = {};
  bool callerRunsLocalRotation = false;

  std::string processDumps = {};  // how the paths of dumps after each feature begin; empty when they are off
};
