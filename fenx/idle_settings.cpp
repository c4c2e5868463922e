#include "fenx/idle_settings.h"

#include <algorithm>
#include <cstring>

#include "fenx/base/log.h"

namespace kelo {
namespace {

template <class Levels>
bool hasAny(const Levels (&faces)[kFenxBeautyFaces]) {
  const Levels none = {};
  return std::ranges::any_of(faces, [&](const Levels& face) { return std::memcmp(&face, &none, sizeof none) != 0; });
}

}  // namespace

void logIdleSettings(const KeloFenxProcParam& frame, uint32_t ability, bool hasFaces) {
  static constexpr KeloFenxBeautyParams kNoBeauty = {};
  const KeloFenxBeautyParams& beauty = frame.beautyParams ? *frame.beautyParams : kNoBeauty;
  const bool hasProfile = beauty.noseHigh || beauty.mouthBulge || beauty.chin;
  const struct {
    const char* name;
    bool isGiven;
    int32_t count;  // of its entries
    uint32_t abilities;
    const char* needed;
  } settings[] = {
      {"basicBeauty", hasAny(beauty.basicBeauty), beauty.basicBeautyNum, kKFABasicBeauty, "kKFABasicBeauty"},
      {"shape", hasAny(beauty.shape) || hasProfile, hasProfile ? 1 : beauty.shapeNum, kKFAShape, "kKFAShape"},
      {"makeup", hasAny(beauty.makeup), beauty.makeupNum, kKFAMakeup, "kKFAMakeup"},
      {"gtrParams", frame.gtrParams != nullptr, 1, kKFAGtrMask, "a bit of kKFAGtrMask"},
      {"bokehParams", frame.bokehParams != nullptr, 1, kKFABokehMask, "a bit of kKFABokehMask"}};
  for (const auto& [name, isGiven, count, abilities, needed] : settings) {
    if (!isGiven) continue;
    if (count < 1) {
      if (hasFaces) FENX_LOG(Warning, "%s changes nothing: %sNum is %d", name, name, count);
    } else if (!(ability & abilities)) {
      FENX_LOG(Warning, "%s changes nothing: the handle was created without %s", name, needed);
    } else if (hasFaces && frame.faces.faceNum == 0 && abilities != kKFABokehMask) {
      FENX_LOG(Warning, "%s changes nothing: faces.faceNum is 0, which means nobody", name);
    }
  }
}

}  // namespace kelo
