// What despot takes for a blemish, and what it leaves alone.
#pragma once

#include <array>

#include "imagelib/base/status.h"
#include "kelo/face_beauty.h"

namespace kelo {

// Spots are looked for in three sizes: as fine as a blackhead, small, and as wide as a pimple's halo. Everything is
// measured on a face at its working size.
inline constexpr int kSpotClasses = 3;
template <class T>
using PerClass = std::array<T, kSpotClasses>;

inline constexpr int kLargestBoxRadius = 63;

struct DespotParam {
  bool bDespotProtectMustache = true;
  bool bDespotProtectTilak = false;
  bool bDespotDeBlackhead = true;
  bool bDespotDeBlacknevus = true;
  bool bDespotProtectfreckle = false;
  bool bOptPerformance = false;  // one map of spots for all sizes

  int32_t pyramidLevel = 4;  // in how many sizes the face is searched; the thorough search has a class for three
  int32_t boxFilterR = 4;    // of the skin that a spot is compared with, at each size: up to kLargestBoxRadius

  // How much darker than the skin around it a pixel of a spot is, at least, and a spot as a whole.
  PerClass<int32_t> spotDtDiffWeakTh = {40, 40, 40};
  PerClass<int32_t> spotDtDiffStrongTh = {40, 40, 40};
  PerClass<int32_t> spotMeanDifTh = {10, 10, 10};
  PerClass<int32_t> protectValue = {14, 14, 14};  // spots that touch a zone up to this code stay
  PerClass<int32_t> spotMinSize = {15, 15, 15};
  PerClass<int32_t> spotMaxSize = {15, 15, 15};
  PerClass<float> spotWHRatio = {0.4f, 0.4f, 0.4f};
  PerClass<float> spotAreaRatio = {0.4f, 0.4f, 0.4f};
  // Larger and darker ones are part of the face, whatever the other switches say.
  int32_t nevusMinSize = 400;
  int32_t nevusMeanDifTh = 40;
  int32_t dimpleMinSize = 100;
  int32_t beardMapTh = 15;
  float beardRatioTh = 0.01f;

  int32_t diffBlurRadius = 2;  // in tenths of a spot's size
  PerClass<int32_t> spotDilateR_Y = {9, 9, 9};
  PerClass<int32_t> spotDilateR_UV = {9, 9, 9};
};

// Reads the "deSpot" section of a document. A key that is missing gives its default. The record stays as it was without
// a section, or after a failure.
Status readDespotParam(const char* text, DespotParam& param);

// Below this confidence a face may be something else.
inline constexpr float kDoubtfulFace = 0.05f;
// The less certain a face is, the smaller its widest spots have to be.
void limitSpots(float confidence, DespotParam& param);

// The built-in parameters, with the switches that the caller set for a face, at its level from 0 to 100: a lower one
// leaves the paler spots. How quickly spots are found is the first face's choice for all.
DespotParam despotParamFor(const AdvancedDespotParam& advanced, int level, const AdvancedDespotParam& first);

}  // namespace kelo
