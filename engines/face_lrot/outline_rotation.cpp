/*
 * Offers the eye search to callers without an engine by going through the engine's exported
 * functions. Each call checks its arguments, loads an engine, looks at the first faces, copies the
 * findings into the caller's records and unloads the engine again. The copying has to come before
 * the unloading, because the results only point into the engine. The task variant stores its
 * arguments in a record and makes the same call later.
 */
#include <algorithm>
#include <memory>

#include "engines/face_lrot/copy_list.h"
#include "imagelib/base/call_timer.h"
#include "kelo/face_lrot.h"
#include "kelo/outline.h"
#include "phone/ozk_cv.h"

using namespace kelo;

namespace {

// LROT_ENGINE is only declared here, not defined, so the pointer can't delete it by itself and has
// to go through the exported function.
struct Unload {
  void operator()(LROT_ENGINE* engine) const { ozkflrotUnloadEngine(engine); }
};

// Looks at the outline before the image, so a record without faces gives kDisabled even if the
// image is missing as well.
int64_t check(const VImage* image, const VOUTLINES* outlines, const VLROT_SILKWORM* silkworm,
              const VLROT_GLASS* glass) {
  if (!outlines) return kNullArgument;
  if (outlines->iOutlineNumOneFace != 95 && outlines->iOutlineNumOneFace != 103) return kInvalidValue;
  if (!outlines->pptOutlines) return kNullArgument;
  if (outlines->iFacesNum < 1) return kDisabled;
  return image && image->ppu8Plane[0] && silkworm && glass ? kOk : kNullArgument;
}

// What wasn't found reads as no fold and no glasses.
void take(const LROT_FACE_RESULT& found, VLROT_SILKWORM& silkworm, VLROT_GLASS& glass) {
  // The count matters here: when nothing was found, the label list still points at values of -1,
  // which are not meant for the record.
  copyList<int32_t>(found.pSilkwormLabels, found.iSilkwormLabelNum, silkworm.iClass);
  // Counts are in points and the copy in numbers, hence the 2. The nested array is filled as one
  // run: 2 eyes x 5 points x 2 coordinates = 20, and 2 x 12 x 2 = 48 for the glasses.
  copyList<int32_t>(found.pSilkwormPoints, 2 * found.iSilkwormPointNum, {silkworm.ptPoints[0][0], 20});
  copyList<float>(found.pSilkwormConfidences, found.iSilkwormConfidenceNum, silkworm.fProb);
  copyList<int32_t>(found.pGlassLabels, found.iGlassLabelNum, glass.iClass);
  copyList<int32_t>(found.pGlassPoints, 2 * found.iGlassPointNum, {glass.ptPoints[0][0], 48});
  copyList<float>(found.pGlassConfidences, found.iGlassConfidenceNum, glass.fValue);
}

int64_t detect(const VImage* image, const VOUTLINES* outlines, VLROT_SILKWORM* silkworm, VLROT_GLASS* glass) {
  if (const int64_t result = check(image, outlines, silkworm, glass); result != kOk) return result;
  const std::unique_ptr<LROT_ENGINE, Unload> engine(ozkflrotLoadEngine());
  if (!engine) {
    imageLog.error(" null pointer!!!");
    return kNullArgument;
  }
  const int faces = std::min<int>(outlines->iFacesNum, LROT_MAX_FACES);
  // Fields not named here become null or zero, so whatever else the caller's record holds never
  // reaches the engine.
  const VOUTLINES first = {
      .pptOutlines = outlines->pptOutlines, .iOutlineNumOneFace = outlines->iOutlineNumOneFace, .iFacesNum = faces};
  // Starts as null so that the loop below can skip every face if the engine refuses the call. If
  // it merely finds no eyes, the pointers are set and the records get written all the same.
  LROT_FACE_RESULT* found[LROT_MAX_FACES] = {};
  const int64_t result = ozkflrotDetectLocalRegion(engine.get(), image, &first, nullptr, found);
  for (int i = 0; i < faces; ++i)
    if (found[i]) take(*found[i], silkworm[i], glass[i]);
  return result;
}

// The result goes into the record too, since the caller of the task function has long had its own
// answer.
int64_t runTask(void* argument, void*) {
  auto& task = *static_cast<VFaceOutline_LRot_TaskRec*>(argument);
  return task.i64Result = VFaceOutline_LRot(task.pPool, &task.image, &task.outlines, task.pSilkworm, task.pGlass);
}

}  // namespace

int64_t VFaceOutline_LRot(void*, const VImage* image, const VOUTLINES* outlines, VLROT_SILKWORM* silkworm,
                          VLROT_GLASS* glass) {
  constexpr char kFunction[] = "VFaceOutline_LRot";
  const CallTimer timer(imageLog, kFunction);
  const int64_t result = detect(image, outlines, silkworm, glass);
  if (result != kOk) imageLog.failure(kFunction, result);
  return timer.end(result);
}

int64_t VFaceOutline_LRot_AddTask(void* pool, void* taskHandle, const VImage* image, const VOUTLINES* outlines,
                                  VLROT_SILKWORM* silkworm, VLROT_GLASS* glass, VFaceOutline_LRot_TaskRec* rec,
                                  int64_t* taskId) {
  // From here on kOk only says that the task was handed over; how the search went is in
  // `i64Result` after the task has ended. Until then `rec`, the pixels, the points and the result
  // arrays must stay in place.
  if (!taskHandle) return kNullArgument;
  *rec = {pool, *image, *outlines, silkworm, glass, 0};
  *taskId = ozkJoinTask(taskHandle, runTask, rec);
  return kOk;
}
