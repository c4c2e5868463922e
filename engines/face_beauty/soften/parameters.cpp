/*
 * Works out the soften's parameters for a strength and a frame size. The base is a built-in
 * document for the middle level; advanced settings overwrite parts of it, and then the lists per
 * pyramid level are blended with those of a second document for the full level. softenParamOf
 * looks at the frame's size only to limit the strength and returns lists for the whole pyramid.
 * fitToFrame then cuts the pyramid to the frame and moves the lists along, so it has to come
 * second.
 */
#include "engines/face_beauty/soften/parameters.h"

#include <algorithm>
#include <cmath>

#include "engines/face_beauty/soften/document.h"
#include "imagelib/base/built_in_param.h"

namespace kelo {
namespace {

constexpr float kMiddleLevel = 50, kFullLevel = 100;

// Taken as it is at level 50. What the full document does not list, such as the radii, comes from
// here at every level. The first entry of a list belongs to the finest pyramid level.
constexpr const char* kMiddleDocument = R"({"skinSoften": {
  "Enable": true,
  "bUsingSkinMask": true,
  "bUsingFacialMask": true,
  "bUsingBackgroundMask": true,
  "bUsingDeColorBlock": true,
  "PressWhiteDotLevel": 100,
  "uRadius": 7,
  "uSoftenLevel": 50,
  "vRadius": 7,
  "vSoftenLevel": 50,
  "ImgFormat": "NV21",
  "keyPointNum": 4,
  "keyPoint": [[0, 254], [179, 244], [208, 202], [255, 0]],
  "MaxPyramid": 10,
  "customPyramid": 5,
  "filterType": ["NL_8", "SNL_8", "NL_8", "NL_4", "NL_4"],
  "noiseLevel": [0, 70, 0, 0, 0],
  "softenLevel": [0, 20, 0, 0, 0],
  "sharpenLevel": [0, 0, 0, 0, 0],
  "guideLevel": [4, 0, 50, 0, 30],
  "guideRadius": [12, 0, 12, 6, 6],
  "addtextureLevel": [0, 0, 0, 0, 0],
  "cfLevel": [0, 0, 0, 100, 0],
  "radius": [3, 3, 3, 3, 3],
  "deColorBlockRadius": [12, 12, 12, 6, 6],
  "deColorBlockLevel": [0, 0, 0, 25, 25],
  "noiseLut": [
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 254, 253, 253, 252, 252, 251, 250, 249, 249, 248, 247, 247,
    246, 245, 244, 244, 243, 242, 241, 240, 239, 238, 237, 236, 235, 234, 233, 232, 231, 230, 228, 227, 225, 224,
    222, 221, 219, 217, 215, 213, 211, 209, 206, 204, 202, 199, 196, 193, 190, 187, 184, 181, 178, 174, 171, 167,
    163, 160, 156, 152, 148, 144, 140, 135, 131, 127, 122, 118, 113, 109, 104, 100, 95, 90, 85, 80, 76, 71,
    66, 61, 56, 51, 46, 41, 35, 30, 25, 20, 15, 10, 5, 0]}})";

// The lists that depend on the level.
constexpr const char* kFullDocument = R"({"skinSoften": {
  "customPyramid": 5,
  "noiseLevel": [0, 90, 30, 70, 50],
  "softenLevel": [0, 0, 0, 0, 0],
  "guideLevel": [90, 0, 0, 80, 0],
  "deColorBlockLevel": [0, 0, 0, 25, 25]}})";

using Levels = SkinSoftenParam::PerLevel<int32_t>;

// Both ends count. A setting outside the range, such as -1, is mostly taken as not given.
bool isLevel(int value, int highest = 100) { return value >= 0 && value <= highest; }

// Runs before the blending, so a level set here replaces the one for the middle and still changes
// with the strength. A guide level of 60 at index 2, where the full document has 0, becomes 30 at
// strength 75.
void applyAdvanced(const AdvancedSoftenParam& advanced, SkinSoftenParam& param) {
  const int last = param.customPyramid - 1;
  const auto set = [](int level, int32_t& target, int highest = 100) {
    if (isLevel(level, highest)) target = level;
  };
  // The radius is set along with the level, because the document has other radii for some entries.
  const auto setGuide = [&](int index, int level) { param.guideLevel[index] = level, param.guideRadius[index] = 12; };
  if (advanced.bModifyColorBlock) {
    set(advanced.iDeColorBlockLevel1, param.deColorBlockLevel[last - 1]);
    set(advanced.iDeColorBlockLevel2, param.deColorBlockLevel[last]);
  }
  if (advanced.bModifySoften) {
    // The finest guide level goes only up to 50; a higher one is ignored, not cut.
    if (isLevel(advanced.iSkinSoftHFreqLevel, 50)) setGuide(0, advanced.iSkinSoftHFreqLevel);
    set(advanced.iSkinSoftMFreqLevel, param.softenLevel[1]);
    if (isLevel(advanced.iSkinSoftLFreqLevel)) setGuide(2, advanced.iSkinSoftLFreqLevel);
    // Unlike its neighbours, a 0 here changes nothing. The coarsest level gets 12 percent, rounded
    // down: 80 gives 9.
    if (const int coarse = advanced.iSkinSoftSLFreqLevel; coarse > 0 && isLevel(coarse)) {
      setGuide(3, coarse);
      setGuide(4, static_cast<int>(static_cast<float>(coarse) * 0.12f));
    }
  }
  if (advanced.bModifyFaceContrast) {
    set(advanced.iSkinSoftCfLevel1, param.cfLevel[last - 1]);
    set(advanced.iSkinSoftCfLevel2, param.cfLevel[last]);
  }
  if (advanced.bModifySharpen) {
    // Too high a level is cut to 100, while 0 and below leave the sharpening as it was.
    const int mode = advanced.iSharpenMode, level = std::min(advanced.iSharpenLevel, 100);
    param.sharpenMode = mode == 1 || mode == 2 ? mode : 0;
    if (level > 0) {
      param.sharpenLevel[1] = level;
      // The second entry jumps beyond the middle: 50 gives 50 and 50, but 51 gives 51 and 100.
      param.sharpenLevel[2] = level <= 50 ? level : 100;
    }
  }
  // Can only switch this on; without it the document's value stays.
  if (advanced.bEnableDistanceAdjust) param.bEnableDistanceAdjust = true;
  if (advanced.bModifyTexture) {
    // Here a level out of range becomes 0 instead of leaving the old one.
    const auto orNone = [](int level) { return isLevel(level) ? level : 0; };
    // Only a value of 1 turns the texture on. Any other that is not 0 turns it off, though the
    // levels below are still set.
    param.bUsingAddTexture = advanced.bModifyTexture == 1;
    param.PressWhiteDotLevel = orNone(advanced.iPressWhiteDotLevel);
    param.addtextureLevel[2] = param.addtextureLevel[3] = orNone(advanced.iTextureLevel1);
    param.addtextureLevel[0] = param.addtextureLevel[1] = orNone(advanced.iTextureLevel2);
  }
  param.bEnableGpuPro = advanced.bEnableGPUProcess != 0;
}

// Of a pyramid's levels, as many as a frame has: smaller ones leave the finest out.
int levelsOfFrame(int levels, int width, int height) {
  constexpr int kSideOfAllLevels = 12;  // the binary logarithm of the frame's shorter side
  // Rounded to the nearest, so with five levels a shorter side of 2897 still has all of them and
  // 2896 has four. A side of 1000 gives 10 and so three levels, and 240 would give one, which is
  // raised to two. Both sides must be at least 1.
  const int size = static_cast<int>(std::log2(std::min(width, height)) + 0.5);
  return std::max(std::min(size + levels - kSideOfAllLevels, levels), 2);
}

}  // namespace

SkinSoftenParam softenParamOf(int level, const AdvancedSoftenParam& advanced, int width, int height) {
  // Read once, at the first call, and copied for each result.
  static const SkinSoftenParam atMiddle = builtInParam(readSoftenDocument, kMiddleDocument),
                               atFull = builtInParam(readSoftenDocument, kFullDocument);
  SkinSoftenParam param = atMiddle;
  if (advanced.bEnAdvancedOption) applyAdvanced(advanced, param);

  // The full level counts on the finest filters. Beyond this one, a frame without them would be softened less, unless
  // only two pyramid levels are left.
  constexpr int kHighestWithoutFinest = 75;
  // A frame of 4000 x 2000 has four of five levels, so every strength above 75 counts as 75 there.
  const int frameLevels = levelsOfFrame(param.customPyramid, width, height);
  const int highest =
      frameLevels > 2 && frameLevels < param.customPyramid ? kHighestWithoutFinest : kHighestSoftenLevel;
  const auto at = static_cast<float>(std::clamp(level, 0, highest));
  // Up to the middle only the first value moves, beyond it only the second: a level of 25 gives 25
  // and 50, a level of 75 gives 50 and 75.
  const float upToMiddle = std::min(at, kMiddleLevel), upToFull = std::clamp(at, kMiddleLevel, kFullLevel);
  // A strength of kMiddleLevel takes the levels as they are, and so does 1 beyond the full one.
  const auto fuse = [&](Levels& levels, const Levels& fullLevels, float strength, float beyond = 1) {
    for (int i = 0; i < param.customPyramid; ++i) {
      const auto middle = static_cast<float>(levels[i]), full = static_cast<float>(fullLevels[i]) * beyond;
      // At level 75 a guide level of 4 in the middle and 90 at full gives (25 * 4 + 25 * 90) / 50
      // = 47. At level 25 the full one has no share, and 4 is halved to 2.
      const float value =
          ((kFullLevel - upToFull) * middle + (upToFull - kMiddleLevel) * full) / (kFullLevel - kMiddleLevel);
      levels[i] = std::min(static_cast<int>(value * strength / kMiddleLevel), 100);
    }
  };
  // Noise levels do not shrink below the middle: the 70 of the document stays 70 at level 25.
  fuse(param.noiseLevel, atFull.noiseLevel, kMiddleLevel);
  fuse(param.softenLevel, atFull.softenLevel, upToMiddle);
  // Beyond level 100 the full guide levels keep growing until they reach 100.
  fuse(param.guideLevel, atFull.guideLevel, upToMiddle, std::max(at / kFullLevel, 1.0f));
  fuse(param.deColorBlockLevel, atFull.deColorBlockLevel, upToMiddle);
  // These levels are not blended, so without this they would stay in force at level 0.
  if (level < 1) param.cfLevel = {};  // the filters fade by themselves
  return param;
}

// Call it once for a set of parameters, as it starts from the number of levels that it changes: a
// shorter side of 1000 takes five levels to three, and a second call would take them to two.
void fitToFrame(SkinSoftenParam& param, int width, int height) {
  const int levels = param.customPyramid;
  param.customPyramid = levelsOfFrame(levels, width, height);
  // Not below 0, since a pyramid of a single level is raised to two.
  const int dropped = std::max(levels - param.customPyramid, 0);
  const auto shift = [dropped](auto& list) {
    // The coarse levels keep their values under lower indices. With two levels dropped, 90, 0, 0,
    // 80, 0 becomes 0, 80, 0, and the freed end is cleared so that no old value stays there.
    std::shift_left(list.begin(), list.end(), dropped);
    std::fill(list.end() - dropped, list.end(), typename std::remove_reference_t<decltype(list)>::value_type{});
  };
  shift(param.filterType);
  // Lists that are not named here, such as cfLevel and sharpenLevel, keep their places.
  constexpr Levels SkinSoftenParam::*kShifted[] = {
      &SkinSoftenParam::softenLevel,    &SkinSoftenParam::noiseLevel,        &SkinSoftenParam::guideLevel,
      &SkinSoftenParam::guideRadius,    &SkinSoftenParam::deColorBlockLevel, &SkinSoftenParam::deColorBlockRadius,
      &SkinSoftenParam::addtextureLevel};
  for (const auto list : kShifted) shift(param.*list);

  // From here on the number of levels is the frame's own. Fewer than four have no texture stages,
  // and two also go without skin colour and colour blocks.
  if (param.customPyramid < 4) param.bUsingAddTexture = param.bUsingDeCoarseTex = false;
  if (param.customPyramid == 3) param.deColorBlockLevel[0] = param.deColorBlockLevel[1] = 0;
  param.bSkinColorInSoften = param.customPyramid > 2;
  if (!param.bSkinColorInSoften) param.bUsingDeColorBlock = false;
}

}  // namespace kelo
