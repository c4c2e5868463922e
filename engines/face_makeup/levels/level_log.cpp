#include "engines/face_makeup/levels/level_log.h"

#include <array>
#include <string>

#include "engines/face_makeup/makeup_log.h"

namespace kelo {
namespace {

using P = MakeupParam;
using Level = int32_t P::*;

struct Place {
  enum { kNowhere, kLeft, kRight } side = kNowhere;
  Level level = nullptr;
};
using Places = std::array<Place, 3>;

struct Line {
  const char* name;
  Places places;
  Level wish = nullptr;
};
constexpr Line single(const char* name, Level level) { return {name, {{{Place::kLeft, level}}}, level}; }
constexpr Line pair(const char* name, Level level) {
  return {name, {{{Place::kRight, level}, {Place::kLeft, level}}}, level};
}
constexpr Line kLines[] = {
    pair("lip", &P::iLip),
    single("blush", &P::iBlush),
    {"bling", {{{Place::kRight, &P::iBling}, {Place::kLeft, &P::iBling}, {Place::kRight, &P::iBlush}}}, &P::iBling},
    pair("eyelash", &P::iEyelash),
    pair("eyeline", &P::iEyeline),
    pair("eyeshadow", &P::iEyeshadow),
    single("faceshadow", &P::iFaceshadow),
    pair("eyebrow", &P::iEyebrow),
    pair("3DLight", &P::iLightFaceWhole3D),
    {"PBR3DLight", {{{Place::kRight, &P::iFaceshadow}, {Place::kRight, &P::iWarp3D}}}},
    single("lip3DLight", &P::iLightLip3D),
    single("faceWhole3D", &P::iWarp3D),
    pair("Eyelash3D", &P::iEyelash3D),
    pair("eyebrighten", &P::iEyeBrighten),
};

struct Stage {
  const char* header;
  const char* mode;
  const char* suffix;
  size_t width;  // up to the numbers
  bool hasWish;
};
constexpr Stage kStages[] = {
    {"capture %s, faceid: %d, pParamRight, pParamLeft, pParamReuse, pParamCur\n", "capture ", ":", 20, true},
    {"pre %s, faceid: %d, pParamPreRightTmp, pParamPreLeftTmp, pParamReuse, pParamCur\n", "pre ", "_in:", 19, true},
    {"pre %s, faceid: %d, pParamRltRight, pParamRltLeft\n", "pre ", "_out:", 20, false},
};

}  // namespace

LoggedStep::LoggedStep(const char* name, const char* ending) : name_(name), ending_(ending) {
  makeupLog.progress("%s start!!!\n", name_);
}
LoggedStep::~LoggedStep() {
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start_;
  makeupLog.progress(ending_, name_, time.count());
}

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
  const auto lifted = [&](int eye) { return view.isCornerLifted[eye] ? 0.3f : 1.0f; };
  makeupLog.progress(
      "CalcEyeWHRatio: pfEyeWHRatio[0] = %f, pfEyeWHRatio[1] = %f, pbIsClosedEye[0] = %d, pbIsClosedEye[1] = %d\n",
      left, right, view.isClosed(0), view.isClosed(1));
  makeupLog.progress("CalcEyeCornerPtRatio: pfEyeCornerPtRatio = %f, %f\n", lifted(0), lifted(1));
  makeupLog.progress("CalcMouthShape: bVideo = %d, fRatio = %f, lIsOpenMouth = %d\n", isVideo, view.mouthGap,
                     hasOpenMouth);
  if (!isVideo) makeupLog.progress("IsInvalidOutline: bIsInvalidOutline = %d\n", !view.isPlausible);
}

void logLevels(LevelStage at, int face, const MakeupLevelRecord& levels, const MakeupParam& wishes) {
  if (!makeupLog.printsProgress()) return;
  const Stage& stage = kStages[static_cast<int>(at)];
  makeupLog.progress(stage.header, "SmoothLevel", face);
  for (const auto& [name, places, wish] : kLines) {
    std::string line = std::string(stage.mode) + name + stage.suffix;
    line.resize(std::max(line.size(), stage.width), ' ');
    const char* separator = "";
    const auto add = [&](int32_t value) {
      line += separator + std::to_string(value);
      separator = ", ";
    };
    for (const auto& [side, level] : places)
      if (side != Place::kNowhere) add((side == Place::kLeft ? levels.left : levels.right).*level);
    if (stage.hasWish && wish) add(wishes.*wish);
    makeupLog.progress("%s\n", line.c_str());
  }
}

}  // namespace kelo
