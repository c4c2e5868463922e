#include "imagelib/base/result.h"
#include "kelo/face_lrot.h"

// The library has no eye network yet, so that no engine can be loaded.

LROT_ENGINE* ozkflrotLoadEngine() { return nullptr; }

int32_t ozkflrotUnloadEngine(LROT_ENGINE*) { return kelo::kInvalidValue; }

int32_t ozkflrotDetectLocalRegion(LROT_ENGINE*, const VImage*, const VOUTLINES*, void*, LROT_FACE_RESULT**) {
  return kelo::kInvalidValue;
}
