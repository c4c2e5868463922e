/*
 * Translates the merge types that makeup templates carry into the modes of the blending code, one
 * case to each, and gives an empty optional for any other number, by which the painter tells that
 * it has to skip a template instead of blending it in some default way.
 */
#include "engines/face_makeup/merge_modes.h"

#include "kelo/blend.h"
#include "kelo/makeup_template.h"

namespace kelo {

std::optional<uint32_t> mergeModeOf(int32_t mergeType) {
  switch (mergeType) {
    case kMakeupMultiply:
      return kMergeMultiply;
    case kMakeupDarken:
      return kMergeDarken;
    case kMakeupSoftLight:
      return kMergeSoftLight;
    case kMakeupColorBurn:
      return kMergeColorBurn;
    case kMakeupScreen:
      return kMergeScreen;
    case kMakeupOverlay:
      return kMergeOverlay;
    case kMakeupLinearBurn:
      return kMergeLinearBurn;
    case kMakeupDarkerColor:
      return kMergeDarkerColor;
    case kMakeupAlpha:
      return kMergeAlpha;
    case kMakeupLighten:
      return kMergeLighten;
    case kMakeupColor:
      return kMergeColor;
    case kMakeupFacialLight:
      return kMergeFacialLight;
    case kMakeupFacialDark:
      return kMergeFacialDark;
    default:
      return {};
  }
}

}  // namespace kelo
