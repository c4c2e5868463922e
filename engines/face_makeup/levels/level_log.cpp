/*
 * Turns what is known of a face and its makeup into lines of the progress log. Certainties and
 * view go out as single formatted lines, while logLevels picks the row of kStages that belongs to
 * its stage and builds a header and one line per kind of makeup from it. The functions only read
 * what they get, so that a level is the same with and without the log.
 */
#include "engines/face_makeup/levels/level_log.h"

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <string>

#include "engines/face_makeup/makeup_log.h"

namespace kelo {
namespace {

struct Stage {
  const char* header;
  const char* mode;
  const char* suffix;
  size_t width;  // up to the numbers
  bool hasWish;
};
// Indexed by the value of LevelStage, so the rows must stay in the order of that enum. The widths
// fit the longest names, which have 11 letters: "capture faceWhole3D:" fills its 20 exactly.
constexpr Stage kStages[] = {
    {"capture %s, faceid: %d, pParamRight, pParamLeft, pParamReuse, pParamCur\n", "capture ", ":", 20, true},
    {"pre %s, faceid: %d, pParamPreRightTmp, pParamPreLeftTmp, pParamReuse, pParamCur\n", "pre ", "_in:", 19, true},
    {"pre %s, faceid: %d, pParamRltRight, pParamRltLeft\n", "pre ", "_out:", 20, false},
};

}  // namespace

void logCertainties(bool isVideo, const Face& face, const std::array<float, 10>& shares) {
  const auto found = [&](int part) { return face.confidence(part); };
  makeupLog.progress("CalcCondfidZoom: bIsVideo = %d, pfCondfid = %f, %f, %f, %f, %f, %f, %f, %f, %f, %f\n", isVideo,
                     found(0), found(1), found(2), found(3), found(4), found(5), found(6), found(7), found(8),
                     found(9));
  makeupLog.progress("CalcCondfidZoom: pfCondfidZoom = %f, %f, %f, %f, %f, %f, %f, %f, %f, %f\n", shares[0], shares[1],
                     shares[2], shares[3], shares[4], shares[5], shares[6], shares[7], shares[8], shares[9]);
}

void logView(bool isVideo, const FaceView& view, bool hasOpenMouth) {
  const auto& [left, right] = view.eyeOpenings;
  // The view holds only a yes or no here; the log shows it as a factor.
  const auto lifted = [&](int eye) { return view.isCornerLifted[eye] ? 0.3f : 1.0f; };
  makeupLog.progress(
      "CalcEyeWHRatio: pfEyeWHRatio[0] = %f, pfEyeWHRatio[1] = %f, pbIsClosedEye[0] = %d, pbIsClosedEye[1] = %d\n",
      left, right, view.isClosed(0), view.isClosed(1));
  makeupLog.progress("CalcEyeCornerPtRatio: pfEyeCornerPtRatio = %f, %f\n", lifted(0), lifted(1));
  makeupLog.progress("CalcMouthShape: bVideo = %d, fRatio = %f, lIsOpenMouth = %d\n", isVideo, view.mouthGap,
                     hasOpenMouth);
  if (!isVideo) makeupLog.progress("IsInvalidOutline: bIsInvalidOutline = %d\n", !view.isPlausible);
}

void logLevels(LevelStage at, int face, const MakeupLevels& levels, const MakeupParam& wishes) {
  // Spares the building of all the strings below when nobody would see them.
  if (!makeupLog.printsProgress()) return;
  const Stage& stage = kStages[static_cast<int>(at)];
  makeupLog.progress(stage.header, "SmoothLevel", face);
  const auto log = [&](const char* name, std::initializer_list<int32_t> values, std::optional<int32_t> wish = {}) {
    std::string line = std::string(stage.mode) + name + stage.suffix;
    // Pads short names so that the numbers line up: "capture lip:" has 12 characters and gets 8
    // spaces. The maximum keeps a longer name from being cut.
    line.resize(std::max(line.size(), stage.width), ' ');
    const char* separator = "";
    const auto add = [&](int32_t value) {
      line += separator + std::to_string(value);
      separator = ", ";
    };
    std::ranges::for_each(values, add);
    // The last stage drops the wish even where a caller passes one, as its header names no such
    // column.
    if (stage.hasWish && wish) add(*wish);
    makeupLog.progress("%s\n", line.c_str());
  };
  const auto logPair = [&](const char* name, const MakeupLevels::Pair& pair, int32_t wish) {
    // Pairs are stored left first and printed right first, as the headers announce.
    log(name, {pair[1], pair[0]}, wish);
  };
  log("lip", {levels.coveredLips, levels.tintedLips}, wishes.iLip);
  log("blush", {levels.blush}, wishes.iBlush);
  log("bling", {levels.glitter[1], levels.glitter[0], levels.lipGlitter}, wishes.iBling);
  logPair("eyelash", levels.lashes, wishes.iEyelash);
  logPair("eyeline", levels.eyelines, wishes.iEyeline);
  logPair("eyeshadow", levels.eyeshadow, wishes.iEyeshadow);
  log("faceshadow", {levels.contour}, wishes.iFaceshadow);
  logPair("eyebrow", levels.brows, wishes.iEyebrow);
  logPair("3DLight", levels.light, wishes.iLightFaceWhole3D);
  // Has no wish to compare with, so its line ends after the two levels.
  log("PBR3DLight", {levels.physicalLight[0], levels.physicalLight[1]});
  log("lip3DLight", {levels.lipLight}, wishes.iLightLip3D);
  log("faceWhole3D", {levels.artwork}, wishes.iWarp3D);
  logPair("Eyelash3D", levels.lashes3D, wishes.iEyelash3D);
  logPair("eyebrighten", levels.brightEyes, wishes.iEyeBrighten);
}

}  // namespace kelo
