/*
 * Lists the engine's retouch features in one table of pointers to the objects that their own
 * headers declare.
 */
#include <array>

#include "engines/face_beauty/blush/blush_feature.h"
#include "engines/face_beauty/despot/despot_feature.h"
#include "engines/face_beauty/engine.h"
#include "engines/face_beauty/eyes/eye_feature.h"
#include "engines/face_beauty/lips/lip_feature.h"
#include "engines/face_beauty/pouches/depouch_feature.h"
#include "engines/face_beauty/soften/soften_feature.h"
#include "engines/face_beauty/stereo/stereo_feature.h"

namespace kelo {

// The table is static and so outlives the call. A further feature needs its header above and its
// pointer here.
BeautyFeatures beautyFeatures() {
  static constexpr std::array kFeatures = {
      &kDespotFeature, &kLipFeature,     &kEyeFeature,          &kSoftenFeature,
      &kBlushFeature,  &kDepouchFeature, &kFacialStereoFeature,
  };
  return kFeatures;
}

}  // namespace kelo
