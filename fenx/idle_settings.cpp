/*
 * Logs why settings that a caller gave have no effect on a frame. A table pairs each setting with
 * its count and the abilities that can carry it out, and one loop tests them all in the same
 * order: count, ability, found faces, wanted faces. The first reason that applies is the only one
 * logged for a setting, and nothing in the frame is changed.
 */
#include "fenx/idle_settings.h"

#include <algorithm>
#include <cstring>

#include "fenx/base/log.h"

namespace kelo {
namespace {

// Looks at all kFenxBeautyFaces entries and not just the counted ones, so that settings with a
// forgotten count are noticed. An entry is set once one of its bytes is not zero.
template <class Levels>
bool hasAny(const Levels (&faces)[kFenxBeautyFaces]) {
  const Levels none = {};
  return std::ranges::any_of(faces, [&](const Levels& face) { return std::memcmp(&face, &none, sizeof none) != 0; });
}

}  // namespace

void logIdleSettings(const KeloFenxProcParam& frame, uint32_t ability, const Vision& vision) {
  static constexpr KeloFenxBeautyParams kNoBeauty = {};
  const KeloFenxBeautyParams& beauty = frame.beautyParams ? *frame.beautyParams : kNoBeauty;
  // Both 0 and 50 mean no tint, so neither is reported.
  const bool hasTint = beauty.skinColor != 0 && beauty.skinColor != 50;
  const bool hasProfile = beauty.noseHigh || beauty.mouthBulge || beauty.chin;
  // labSkinColor depends on two counts: with skinColorNum 2 and basicBeautyNum 0 the smaller one,
  // 0, is tested and basicBeautyNum is named.
  const struct {
    const char* name;
    bool isGiven;
    const char* countName;
    int32_t count;  // of its entries
    uint32_t abilities;
    const char* needed;
  } settings[] = {
      {"basicBeauty", hasAny(beauty.basicBeauty), "basicBeautyNum", beauty.basicBeautyNum, kKFABasicBeauty,
       "kKFABasicBeauty"},
      {"labSkinColor", beauty.labSkinColor[0].enabled != 0, beauty.skinColorNum < 1 ? "skinColorNum" : "basicBeautyNum",
       std::min(beauty.skinColorNum, beauty.basicBeautyNum), kKFABasicBeauty, "kKFABasicBeauty"},
      {"skinWhiten", beauty.skinWhiten != 0, "basicBeautyNum", beauty.basicBeautyNum, kKFABeautyMask,
       "a bit of kKFABeautyMask"},
      {"skinColor", hasTint, "basicBeautyNum", beauty.basicBeautyNum, kKFABeautyMask, "a bit of kKFABeautyMask"},
      {"shape", hasAny(beauty.shape) || hasProfile, "shapeNum", beauty.shapeNum, kKFAShape, "kKFAShape"},
      {"makeup", hasAny(beauty.makeup), "makeupNum", beauty.makeupNum, kKFAMakeup, "kKFAMakeup"},
      {"gtrParams", frame.gtrParams != nullptr, "", 1, kKFAGtrMask, "a bit of kKFAGtrMask"},
      {"bokehParams", frame.bokehParams != nullptr, "", 1, kKFABokehMask, "a bit of kKFABokehMask"}};
  const bool hasFaces = !vision.faces.empty();
  for (const auto& [name, isGiven, countName, count, abilities, needed] : settings) {
    // Blur, whitening and tint are not tied to faces, so a frame without people is no reason for
    // them to be idle.
    const bool isForPeople = abilities != kKFABokehMask && abilities != kKFABeautyMask;
    if (!isGiven) continue;
    if (count < 1) {
      // Silent without faces, as a count of 0 is then to be expected.
      if (hasFaces) FENX_LOG(Warning, "%s changes nothing: %s is %d", name, countName, count);
    } else if (!(ability & abilities)) {
      // One shared bit is enough, so a mask here means any of its abilities.
      FENX_LOG(Warning, "%s changes nothing: the handle was created without %s", name, needed);
    } else if (isForPeople && !hasFaces) {
      FENX_LOG(Info, "%s changes nothing: no face was found", name);  // as in many frames of a preview
    } else if (isForPeople && vision.wanted == 0) {
      FENX_LOG(Warning, "%s changes nothing: %s", name,
               frame.faces.faceNum == 0 ? "faces.faceNum is 0, which means nobody"
                                        : "no face that was found lies in a rectangle of faces.faceRect");
    }
  }
}

}  // namespace kelo
