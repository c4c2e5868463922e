// How strongly each stage of the skin soften works.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "imagelib/base/status.h"
#include "kelo/face_beauty.h"

namespace kelo {

inline constexpr int kMaxPyramidLevels = 20;
inline constexpr int kChromaLevel = 1;  // the one of the chroma's own size

enum class SoftenFilter : uint8_t { kNone, kNL4, kNL8, kSNL4, kSNL8 };
enum class SoftenFormat : uint8_t { kRGB, kNV21 };  // with RGB, each channel is softened by itself

// Level 0 is the frame's own size, each further one half of that. Strengths are 0 to 100, and 0 leaves a stage out.
struct SkinSoftenParam {
  template <class T>
  using PerLevel = std::array<T, kMaxPyramidLevels>;

  int32_t customPyramid = 0;  // levels in use

  PerLevel<SoftenFilter> filterType = {};
  PerLevel<int32_t> softenLevel = {};  // of that filter
  PerLevel<int32_t> noiseLevel = {};   // how different a neighbour may be and still be averaged
  PerLevel<int32_t> radius = {};
  PerLevel<int32_t> guideLevel = {};  // of the guided filter
  PerLevel<int32_t> guideRadius = {};
  PerLevel<int32_t> cfLevel = {};  // of the light curves
  PerLevel<int32_t> deColorBlockLevel = {};
  PerLevel<int32_t> deColorBlockRadius = {};
  PerLevel<int32_t> addtextureLevel = {};
  PerLevel<int32_t> sharpenLevel = {};
  int32_t sharpenMode = 0;  // 1: everywhere, 2: outside the skin
  int32_t PressWhiteDotLevel = 0;

  std::array<uint8_t, 256> noiseLut = {};  // how much of the effect a luma level gets

  SoftenFormat ImgFormat = SoftenFormat::kNV21;

  bool bUsingSkinMask = true;        // without it nothing is softened
  bool bUsingFacialMask = true;      // whether only faces are skin where nobody knows the people: of several
  bool bUsingBackgroundMask = true;  // and of one
  bool bUsingDeCoarseTex = false;
  bool bUsingDeBlackHead = false;
  bool bUsingDeColorBlock = false;
  bool bUsingAddTexture = false;
  bool bEnableDistanceAdjust = false;
  bool bEnableGpuPro = false;
  bool bSkinColorInSoften = true;  // false for frames that are too small

  std::array<int32_t, FB_MAX_FACES> faceSoftenLevel = {};
  std::array<int32_t, FB_MAX_FACES> faceFullFusionLevel = {};  // of a face that the skin network retouched, 1 to 100

  // What documents carry along for others.
  bool Enable = false, bUsingUChannel = false, bUsingVChannel = false;
  int32_t MaxPyramid = 0, uRadius = 0, vRadius = 0;
  float uSoftenLevel = 0, vSoftenLevel = 0;
  std::string FacialMaskPath, backgroundMaskPath;
  int32_t keyPointNum = 0;
  std::array<std::array<int32_t, 2>, 5> keyPoint = {};
};

}  // namespace kelo
