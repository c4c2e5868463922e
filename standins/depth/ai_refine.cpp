/*
 * Refines a disparity map by fitting it to the edges of the photo, and writes it both as disparity
 * and as depth. Settings are only noted and remembered between Create and Init, and Init answers
 * whether they are still intact; Process does not use them, as all it needs comes with its own
 * parameters.
 */
#include "phone/ai_refine.h"

#include <string>
#include <vector>

#include "imagelib/base/plane.h"
#include "phone/depth_units.h"
#include "standins/calls/calls.h"
#include "standins/common/given.h"
#include "standins/depth/maps.h"

using namespace kelo;
using namespace kelo::standins;

namespace {

struct Network : Living {
  Given settings;  // until it begins
};

Network& of(void* handle) { return *static_cast<Network*>(handle); }

}  // namespace

VVersion2 keloAIRefineGetVersion() { return {{1, 0, 0, 0}, "airefine", "stand-in"}; }

void* keloAIRefineCreate(const AIRefineCreateParam* param) {
  return noteCall("keloAIRefineCreate \"%s\"", param->confPath) ? new Network : nullptr;
}

int32_t keloAIRefineSetParam(void* handle, uint32_t key, const void* value) {
  // Remembers the caller's own object, not a copy, so it has to stay as it is until Init has
  // checked it. The type of the pointer is kept, so that each kind of setting is added as what it
  // is.
  const auto take = [&](const auto* setting) -> const auto& {
    of(handle).settings.add(setting);
    return *setting;
  };
  size_t number;
  // The number to note is how many faces or objects there are, or the value itself. Each key not
  // named here must point to a uint32_t.
  if (key == kAIRefineFaces)
    number = take(static_cast<const std::vector<AIRefineFace>*>(value)).size();
  else if (key == kAIRefineMattingROI)
    number = take(static_cast<const AIRefineObjects*>(value)).count;
  else
    number = take(static_cast<const uint32_t*>(value));
  return resultOf(noteCall("keloAIRefineSetParam %u: %zu", key, number));
}

int32_t keloAIRefineInit(void* handle) {
  if (!noteCall("keloAIRefineInit")) return kForcedFailure;
  return of(handle).settings.intact() ? 0 : kBadCall;
}

int32_t keloAIRefineProcess(void*, const AIRefineProcParam* param) {
  const bool works = noteCall(
      "keloAIRefineProcess photo %s, disparity %s, person %s, matte %s, hair %s, faces %d, box %d to %d, focus %d,%d, "
      "FB %.0f",
      describe(*param->photo).c_str(), describe(*param->disparity).c_str(), describe(*param->personMask).c_str(),
      describe(*param->mattingMask).c_str(), describe(*param->hairMask).c_str(), param->roi->faces.faceNum,
      param->roi->box.left, param->roi->box.right, param->focusPoint[0], param->focusPoint[1], param->rectifyFB);
  if (!works) return kForcedFailure;
  if (!hasPixels(*param->photo) || !hasPixels(*param->disparity)) return kBadCall;
  // The caller's dense disparity sets the working size; photo and disparity are both brought to
  // it, so that they match pixel by pixel.
  const int width = param->denseDisp->i32Width, height = param->denseDisp->i32Height;
  Map map = fitToEdges(mapOf(*param->disparity, width, height), mapOf(*param->photo, width, height));
  // Must come before both writes, as depthOfDisparity below is meant for disparities in this
  // range.
  for (float& value : map.values) value = std::clamp(value, 0.0f, static_cast<float>(kMostDisparity));
  writeMap(map, *param->denseDisp);
  // Overwrites the disparities in place, so they have to be written out first. Fractions are
  // dropped: 100.7 is looked up as 100.
  for (float& value : map.values) value = depthOfDisparity(static_cast<int>(value));
  writeMap(map, *param->denseDepth);
  return 0;
}

int32_t keloAIRefineUninit(void*) { return resultOf(noteCall("keloAIRefineUninit")); }

int32_t keloAIRefineDestroy(void** handle) {
  // The caller's handle is cleared as well, so a second call deletes null, which does nothing.
  delete static_cast<Network*>(*handle);
  *handle = nullptr;
  return resultOf(noteCall("keloAIRefineDestroy"));
}

int32_t keloAIRefineSetDebugLevel(void*, uint32_t) { return 0; }
int32_t keloAIRefineGetParam(void*, uint32_t, void*) { return 0; }
int32_t keloAIRefineAbort(void*) { return 0; }
