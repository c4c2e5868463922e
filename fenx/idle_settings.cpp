#include "fenx/idle_settings.h"

#include <algorithm>
#include <cstring>

#include "fenx/base/log.h"

namespace kelo {
namespace {

template <class Levels>
bool hasAny(const Levels (&faces)[kFenxBeautyFaces], int32_t count) {
  const Levels none = {};
  return std::any_of(faces, faces + std::clamp<int32_t>(count, 0, kFenxBeautyFaces),
                     [&](const Levels& face) { return std::memcmp(&face, &none, sizeof none) != 0; });
}

}  // namespace

void logIdleSettings(const KeloFenxProcParam& frame, uint32_t ability) {
  static constexpr KeloFenxBeautyParams kNoBeauty = {};
  const KeloFenxBeautyParams& beauty = frame.beautyParams ? *frame.beautyParams : kNoBeauty;
  const bool hasProfile = beauty.noseHigh || beauty.mouthBulge || beauty.chin;
  const struct {
    bool isGiven;
    const char* name;
    uint32_t abilities;
    const char* needed;
  } settings[] = {
      {hasAny(beauty.basicBeauty, beauty.basicBeautyNum), "basicBeauty", kKFABasicBeauty, "kKFABasicBeauty"},
      {hasAny(beauty.shape, beauty.shapeNum) || hasProfile, "shape", kKFAShape, "kKFAShape"},
      {hasAny(beauty.makeup, beauty.makeupNum), "makeup", kKFAMakeup, "kKFAMakeup"},
      {frame.gtrParams != nullptr, "gtrParams", kKFAGtrMask, "a bit of kKFAGtrMask"},
      {frame.bokehParams != nullptr, "bokehParams", kKFABokehMask, "a bit of kKFABokehMask"}};
  for (const auto& [isGiven, name, abilities, needed] : settings)
    if (isGiven && !(ability & abilities))
      FENX_LOG(Warning, "%s changes nothing: the handle was created without %s", name, needed);
}

}  // namespace kelo
