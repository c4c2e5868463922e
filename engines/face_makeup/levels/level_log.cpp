#include "engines/face_makeup/levels/level_log.h"

#include <string>

#include "engines/face_makeup/makeup_log.h"

namespace kelo {
namespace {

using P = MakeupParam;

struct Line {
  const char* name;
  int32_t P::*level;
  bool isPair;
};
constexpr Line kLines[] = {
    {"lip", &P::iLip, true},
    {"blush", &P::iBlush, false},
    {"bling", &P::iBling, true},
    {"eyelash", &P::iEyelash, true},
    {"eyeline", &P::iEyeline, true},
    {"eyeshadow", &P::iEyeshadow, true},
    {"faceshadow", &P::iFaceshadow, false},
    {"eyebrow", &P::iEyebrow, true},
    {"3DLight", &P::iLightFaceWhole3D, true},
    {"lip3DLight", &P::iLightLip3D, false},
    {"faceWhole3D", &P::iWarp3D, false},
    {"Eyelash3D", &P::iEyelash3D, true},
    {"eyebrighten", &P::iEyeBrighten, true},
};

}  // namespace

void logReasons(const FaceView& view, const FaceLight& light) {
  makeupLog.progress("%s: bIsInvalidOutline = %d\n", __func__, !view.isPlausible);
  makeupLog.progress("%s: pfEyeWHRatio[0] = %f, pfEyeWHRatio[1] = %f, pbIsClosedEye[0] = %d, pbIsClosedEye[1] = %d\n",
                     __func__, view.eyeOpenings[0], view.eyeOpenings[1], view.isClosed(0), view.isClosed(1));
  const auto& [left, right, chin] = light.spots;
  makeupLog.progress("%s: lFaceYMean = %.0f, plMidY = %.0f, %.0f, %.0f, fEyeDarkRatio = %f\n", __func__, light.face,
                     left, right, chin, light.darkEyes);
}

void logLevels(bool isVideo, int face, const MakeupLevelRecord& levels, const MakeupParam& wishes) {
  const char* mode = isVideo ? "pre" : "capture";
  makeupLog.progress("%s %s, faceid: %d, pParamRight, pParamLeft, pParamCur\n", mode, "SmoothLevel", face);
  for (const auto& [name, level, isPair] : kLines) {
    const std::string right = isPair ? std::to_string(levels.right.*level) + ", " : "";
    makeupLog.progress("%s %-12s%s%d, %d\n", mode, (std::string(name) + ":").c_str(), right.c_str(), levels.left.*level,
                       wishes.*level);
  }
  makeupLog.progress("%s PBR3DLight: %d, %d\n", mode, levels.right.iFaceshadow, levels.right.iWarp3D);
}

}  // namespace kelo
