// The eye search as part of the outline functions, for callers that keep no engine.
#include <algorithm>
#include <vector>

#include "engines/face_lrot/eye_regions.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/threads/join_task.h"
#include "kelo/face_lrot.h"
#include "kelo/outline.h"

using namespace kelo;

namespace {

// The order decides the answer when several things are wrong: a record with a bad outline and no
// points is kInvalid, not kMissing. Having no faces is told apart from both.
Status check(const VImage* image, const VOUTLINES* outlines, const VLROT_SILKWORM* silkworm, const VLROT_GLASS* glass) {
  if (!outlines) return Cause::kMissing;
  if (!isOutline(outlines->iOutlineNumOneFace)) return Cause::kInvalid;
  if (!outlines->pptOutlines) return Cause::kMissing;
  if (outlines->iFacesNum < 1) return Cause::kNoPixels;
  return image && image->ppu8Plane[0] && silkworm && glass ? Status() : Cause::kMissing;
}

// What wasn't found reads as no fold and no glasses.
template <int kPoints>
void write(const EyeRegions& regions, int32_t (&classes)[2], int32_t (&points)[2][kPoints][2], float (&values)[2]) {
  // Copies both places whatever the count says, so a face without findings overwrites what the
  // caller's record held before.
  std::ranges::copy(regions.labels.items, classes);
  std::ranges::copy(regions.confidences.items, values);
  // The list holds all points of one eye and then those of the other. With 12 points an eye, i =
  // 17 goes to point 5 of the second.
  for (int i = 0; i < 2 * kPoints; ++i) {
    points[i / kPoints][i % kPoints][0] = regions.points[i].x;
    points[i / kPoints][i % kPoints][1] = regions.points[i].y;
  }
}

Status detect(const VImage* image, const VOUTLINES* outlines, VLROT_SILKWORM* silkworm, VLROT_GLASS* glass) {
  KELO_RETURN_IF_ERROR(check(image, outlines, silkworm, glass));
  // Reads no more than LROT_MAX_FACES faces, so the records of later ones stay as the caller left
  // them.
  std::vector<Face> faces = readOutlines(withPointsOnly(*outlines), LROT_MAX_FACES);
  const Status status = findEyeRegions(*image, faces);
  // Here nothing is written. After other failures, such as finding no eyes, the records are still
  // filled, so callers don't read old values.
  if (status == Cause::kUnsupported) {
    imageLog.error(" null pointer!!!");
    return Cause::kMissing;
  }
  for (size_t i = 0; i < faces.size(); ++i) {
    write(faces[i].folds, silkworm[i].iClass, silkworm[i].ptPoints, silkworm[i].fProb);
    write(faces[i].glasses, glass[i].iClass, glass[i].ptPoints, glass[i].fValue);
  }
  return status;
}

// Leaves the result in the record as well, where the caller finds it once the task is done.
int64_t runTask(void* argument, void*) {
  auto& task = *static_cast<VFaceOutline_LRot_TaskRec*>(argument);
  return task.i64Result = VFaceOutline_LRot(task.pPool, &task.image, &task.outlines, task.pSilkworm, task.pGlass);
}

}  // namespace

int64_t VFaceOutline_LRot(void*, const VImage* image, const VOUTLINES* outlines, VLROT_SILKWORM* silkworm,
                          VLROT_GLASS* glass) {
  constexpr char kFunction[] = "VFaceOutline_LRot";
  const CallTimer timer(imageLog, kFunction);
  // Running out of memory, for instance in the list of faces, becomes a status here instead of an
  // exception that leaves the exported function.
  const Status status = guarded([&] { return detect(image, outlines, silkworm, glass); });
  return timer.end(imageLog.answer(kFunction, status));
}

int64_t VFaceOutline_LRot_AddTask(void* pool, void* taskHandle, const VImage* image, const VOUTLINES* outlines,
                                  VLROT_SILKWORM* silkworm, VLROT_GLASS* glass, VFaceOutline_LRot_TaskRec* rec,
                                  int64_t* taskId) {
  // The image and outline records are copied into `rec`, but not the pixels and points they refer
  // to. Those, `rec` itself and both result arrays must stay until the task has ended.
  if (!taskHandle) return kNullArgument;
  *rec = {pool, *image, *outlines, silkworm, glass, 0};
  return resultOf(joinTask(taskHandle, runTask, rec, *taskId));
}
