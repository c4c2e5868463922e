// What retouching does to a face beside smoothing its skin.
#pragma once

#include <span>

#include "phone/power.h"

// Levels from 0 to 100.
struct FaceRepair {
  const PowerFace* face;
  int32_t blemishes = 0;
  int32_t pouches = 0;
  int32_t foldsBesideMouth = 0;
  bool removesMoles = false;
};

// Works on faces with landmarks, in pictures of 8 bits. The body mask is 0 on people, and may be missing. False when
// memory ran out.
bool repairFaces(const VImage& image, const VImage& body, std::span<const FaceRepair> repairs);
