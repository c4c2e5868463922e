// The exported functions of the eye search.
#include <array>
#include <memory>

#include "engines/face_lrot/eye_regions.h"
#include "engines/face_lrot/lrot_log.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/result.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/face_lrot.h"

using namespace kelo;

// The results hold pointers into `faces` of the same engine, so it must neither move nor go away
// while a caller reads them. The next look overwrites both.
struct LROT_ENGINE {
  EyeSearch search;
  std::array<Face, LROT_MAX_FACES> faces;
  std::array<LROT_FACE_RESULT, LROT_MAX_FACES> results;  // show the lists of the faces
};

namespace {

constexpr LROT_VERSION kVersion = {1, 0, 136, "ozk_lrot_1.0.136"};

// Copies nothing but addresses and counts. Points are handed out as a flat run of x and y while
// their count is in points, so 10 points mean 20 numbers.
void fill(LROT_FACE_RESULT& result, Face& face, int32_t status) {
  EyeRegions &folds = face.folds, &glasses = face.glasses;
  for (EyeRegions* regions : {&folds, &glasses})
    if (regions->labels.empty()) regions->labels.items.fill(-1);  // callers read them whatever the count says
  result = {.pSilkwormPoints = &folds.points[0].x,
            .iSilkwormPointNum = folds.points.count,
            .pSilkwormConfidences = folds.confidences.begin(),
            .iSilkwormConfidenceNum = folds.confidences.count,
            .pSilkwormLabels = folds.labels.begin(),
            .iSilkwormLabelNum = folds.labels.count,
            .pGlassPoints = &glasses.points[0].x,
            .iGlassPointNum = glasses.points.count,
            .pGlassConfidences = glasses.confidences.begin(),
            .iGlassConfidenceNum = glasses.confidences.count,
            .pGlassLabels = glasses.labels.begin(),
            .iGlassLabelNum = glasses.labels.count,
            .iStatus = status};
}

// Returns whether any face succeeded.
bool detect(LROT_ENGINE& engine, const VImage& image, const VOUTLINES& outlines) {
  // Without this, a face that fails or isn't there would still show the findings of the last
  // image.
  engine.faces = {};
  const int faces = readOutlines(withPointsOnly(outlines), engine.faces);
  bool isFound = false;
  // Runs over all places, not just the faces given, so that every result points at valid lists. A
  // place without a face gets status 0 and empty lists, so only the counts tell it from a face
  // with findings.
  for (int i = 0; i < LROT_MAX_FACES; ++i) {
    const bool isFailed = i < faces && !engine.search.look(image, engine.faces[i]).ok();
    if (isFailed) lrotLog(kLogWarning, "detect face_i=%d erro flag=%d", i, kNoEyes);
    isFound |= i < faces && !isFailed;
    fill(engine.results[i], engine.faces[i], isFailed ? kNoEyes : 0);
  }
  return isFound;
}

}  // namespace

LROT_VERSION ozkflrotlGetVersion() { return kVersion; }

// An unknown level is refused but still has an effect: it sets the level back to 1.
int32_t ozklrotSetDebugLevel(int32_t level) {
  const bool isKnown = level >= 0 && level <= 5;
  setLrotLogLevel(isKnown ? level : 1);
  return isKnown ? kOk : kInvalidValue;
}

LROT_ENGINE* ozkflrotLoadEngine() {
  // Logged as an error so that it shows at level 1, where the log starts.
  lrotLog(kLogError, "[ozkflrotLoadEngine-Log], ozk_lrot version=%s\n", kVersion.text);
  std::unique_ptr<LROT_ENGINE> engine;
  // An engine whose load fails or throws is still owned by the pointer outside the lambda, which
  // frees it on return.
  const Status status = guarded([&] {
    engine = std::make_unique<LROT_ENGINE>();
    return engine->search.load();
  });
  return status.ok() ? engine.release() : nullptr;
}

int32_t ozkflrotUnloadEngine(LROT_ENGINE* engine) {
  delete engine;
  return engine ? kOk : kInvalidValue;
}

// `results` needs room for LROT_MAX_FACES pointers, however few faces come in. Refused arguments
// leave it untouched, whereas kNoEyes comes with all pointers set. They hold until the engine is
// unloaded, and what they show changes with the next look.
int32_t ozkflrotDetectLocalRegion(LROT_ENGINE* engine, const VImage* image, const VOUTLINES* outlines, void*,
                                  LROT_FACE_RESULT** results) {
  if (!engine || !image || !outlines || !results || !outlines->pptOutlines || outlines->iFacesNum < 1 ||
      !image->ppu8Plane[0] || image->i32Width < 1 || image->i32Height < 1)
    return kInvalidValue;
  if (!isOutline(outlines->iOutlineNumOneFace)) {
    lrotLog(kLogError, "iOutlinesNum error\n");
    return kInvalidValue;
  }
  lrotLog(kLogInfo, "LROT_DETECT\n");
  const bool isFound = detect(*engine, *image, *outlines);
  for (int i = 0; i < LROT_MAX_FACES; ++i) results[i] = &engine->results[i];
  return isFound ? 0 : kNoEyes;
}
