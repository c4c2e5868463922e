// What the two skin-colour engines know of a photo's faces. The skin soften applies their corrections to the photo;
// blush and facial stereo read how the light falls on it.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"
#include "kelo/face_beauty.h"

namespace kelo {

// How strongly hue, saturation and value move towards their targets, and the statistics that decide it. All shares lie
// in 0 to 1.
struct SkinColorTuneInfo {
  float fOffsetH = 0.04f;
  float fOffsetS = 0.11f;
  float fOffsetV = 0.14f;  // taken off the measured value before it is compared with the target
  float fRatioLowHS = 0;
  float fRatioLowH = 0;
  float fRatioHighH = 0;
  float fRatioHighS = 0;
  float fSkinRatio = 0;
  float fLumaRange = 0;
  float fMaxH = 0, fMaxS = 0, fMaxV = 0;
  float fMinH = 0, fMinS = 0, fMinV = 0;
  int64_t lLevelH = 0, lLevelS = 0, lLevelV = 0;  // percent
  float fLevelFactor = 0;
};

// What the Lab engine measured on one face, and where its skin shall go.
struct SkinColorLabFaceState {
  float fShadowLimit = 0;  // ends of the tone curve
  float fHighlightLimit = 0;
  float fTargetA = 20, fTargetB = 20;
  float fABStrength = 1;
  float fSkinL = 0;  // the median colour
  float fTargetL = 0;
  float fSkinA = 20, fSkinB = 20;
  int64_t lLumaMin = 0, lLumaLow = 0, lLumaHigh = 100, lLumaMax = 100;  // percentiles of luma on a scale of 100
  std::array<int64_t, 101> alHistL = {};  // of the skin's L and chroma; counted when lLabHist is 1
  std::array<int64_t, 101> alHistC = {};
  int64_t lLabHist = 0;
};

}  // namespace kelo

// The engine that corrects in HSV. Hues are turned by half a circle, so that those of skin lie side by side.
struct SkinColorHandle {
  const SkinColorParam* pParam = nullptr;                   // the owner's, or that of `ownParam`
  const SkinConsistencyParam* pConsistencyParam = nullptr;  // the owner's
  SkinColorParam ownParam = {};                             // where no owner has any

  float fSkinH = 0.52f, fSkinS = 0.21f, fSkinV = 0.85f;  // the measured skin
  kelo::OwnedBlock blkSkinMask;                          // weight of the correction
  uint8_t u8Shadow = 0, u8Highlight = 0;                 // ends of the frame's luma
  kelo::SkinColorTuneInfo stTune;
  float fBackLightZoom = 1;  // 1 in good light, less against the light
  float fCertainty = 1;      // how much of any correction the photo allows

  bool isVideo = false;
  int64_t lFrameCount = 0;  // frames measured so far
  int64_t lFaceFrames = 0;  // video: 0 to 60, up with each frame that has faces

  kelo::OwnedBlock blkSegMask;  // the segmentation that a caller asked for
};

// The engine that corrects in CIE Lab.
struct SkinColorLabHandle {
  const SkinColorParam* pParam = nullptr;  // one a face where colours differ by face, else the first is for all
  const SkinConsistencyParam* pConsistencyParam = nullptr;
  SkinColorParam ownParam = {};

  // Where colours differ by face, the first three faces have a state each, and all other skin has the next one.
  static constexpr int kStates = 4;
  std::array<kelo::SkinColorLabFaceState, kStates> faces;
  int32_t iFaceNum = 0;      // states in use; 0: nothing was measured, and nothing is corrected
  kelo::OwnedBlock faceMap;  // whose skin it is, an index of a state; without samples: all the first one's
  std::array<float, kStates> afFaceZoomY = {};   // luma zoom of each face
  std::array<int64_t, kStates> alLevel = {};     // of the light template
  int64_t lLevelL = 0;                           // of the L pass, 0 to 100
  std::array<int64_t, kStates> lLevelLRaw = {};  // of each face's tone curve
  float fLevelFactor = 1;
  float fClarity = 1;  // 0 to 1: how clear the light on the skin is

  bool isVideo = false;
  int64_t lFrameCount = 0;
  int64_t lFaceFrames = 0;

  kelo::OwnedBlock blkSegMask;
};

namespace kelo {

// How light falls on well-lit faces, laid over those of a frame.
struct SkinLightMap {
  OwnedBlock light;  // 128 changes nothing
  OwnedBlock weight;
};

// What the Lab passes of one frame read besides the handle. The masks may have any size and cover the whole frame;
// without one, what it weighs doesn't happen.
struct SkinColorLabFrame {
  const VBLK* lMask = nullptr;         // weight of the tone curves
  const VBLK* abMask = nullptr;        // weight of the a/b pass and of shading
  const VBLK* brightenMask = nullptr;  // where shading lifts shadows
  const SkinLightMap* lightMap = nullptr;
};

}  // namespace kelo
