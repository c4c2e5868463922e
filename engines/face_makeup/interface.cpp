// The engine's exported functions.
#include <algorithm>
#include <new>
#include <source_location>

#include "engines/face_makeup/engine.h"
#include "engines/face_makeup/makeup_log.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/given_numbers.h"
#include "imagelib/base/saturate.h"
#include "phone/ozk_cv.h"

using namespace kelo;

namespace {

constexpr FBVersionInfo kVersion = {3, 1, 0, 0, "KELO_RareVuvaro3.1.0", "Jul 13 2026"};
constexpr int kWorkers = 4, kFaceConfidences = 10, kMostEyePoints = 24;

// As a default argument, `at` is evaluated where run() is called, so it names the caller's line.
// take() has the same default and hands its own on, or run() would name a line in take().
template <class Work>
int64_t run(const char* function, const Work& work, std::source_location at = std::source_location::current()) {
  return makeupLog.answer(function, guarded(work), at);
}

// What takes no time worth a note.
template <class Work>
int64_t take(const char* function, const Work& work, std::source_location at = std::source_location::current()) {
  makeupLog.progress("%s Start\n", function);
  const int64_t result = run(function, work, at);
  if (result == kOk) makeupLog.progress("%s End\n", function);
  return result;
}

// Kept apart from isServed(), so that takeLips() can tell wrong counts, which are invalid, from
// right counts without their arrays, which are missing.
bool hasServedCounts(const VOUTLINES& outlines) {
  return outlines.iFacesNum > 0 && outlines.iOutlineNumOneFace == kFacePoints &&
         outlines.iConfidNum == kFaceConfidences;
}
bool isServed(const VOUTLINES& outlines) {
  return hasServedCounts(outlines) && outlines.pptOutlines && outlines.pOutConfidence;
}

bool isMask(const VImage& mask) {
  return mask.ppu8Plane[0] && mask.i32Width > 0 && mask.i32Height > 0 && mask.pi32Pitch[0] >= mask.i32Width;
}

// An area that a frame can have, or that reaches out of it.
bool isPlace(const VRECT& box) {
  // Callers' boxes include their last pixel, yet one whose left equals its right is refused. The
  // right edge stays below kFarthestPlace, so takeLips() can add 1 and still be within it.
  return -kFarthestPlace < box.left && box.left < box.right && box.right < kFarthestPlace &&
         -kFarthestPlace < box.top && box.top < box.bottom && box.bottom < kFarthestPlace;
}

// Rows may be padded: the source is read with the caller's pitch, while the copy has its own. The
// engine then no longer depends on the caller's pixels.
Status copyMask(void* pool, const VImage& mask, OwnedBlock& copy) {
  KELO_RETURN_IF_ERROR(copy.create(pool, mask.i32Width, mask.i32Height));
  copyPlane(ConstPlane{mask.ppu8Plane[0], mask.i32Width, mask.i32Height, mask.pi32Pitch[0]}, plane(*copy));
  return {};
}

// A negative count becomes 0 before the cast, which would otherwise make it huge. Faces beyond
// kMadeUpFaces are left out.
size_t countOf(const VOUTLINES& outlines) {
  return static_cast<size_t>(std::clamp(outlines.iFacesNum, 0, kMadeUpFaces));
}

// Marks the lips as searched and drops older masks before anything is checked, so even a refused
// call counts as a search that found none. The records must hold one element per counted face, in
// the order of the outlines.
Status takeLips(MakeupEngine& engine, const VOUTLINES* outlines, const MakeupLipSegRecord* records) {
  Findings& findings = engine.nextFindings();
  findings.lipsSearched = true;
  findings.lips = {};
  if (!outlines || !records) return Cause::kMissing;
  if (!isServed(*outlines)) return hasServedCounts(*outlines) ? Cause::kMissing : Cause::kInvalid;
  for (size_t i = 0; i < countOf(*outlines); ++i) {
    const auto& [mask, box, status] = records[i];
    // An unusable record leaves only its own face without a mask; the others keep their index.
    if (status != 0 || !isMask(mask) || !isPlace(box)) continue;
    // If one copy fails, the masks already copied are dropped too, so no half-filled set remains.
    if (const Status copied = copyMask(engine.pool, mask, findings.lips[i].mask); !copied.ok()) {
      findings.lips = {};
      return copied;
    }
    // From the last pixel to one past it: 10 to 19 becomes 10 to 20.
    findings.lips[i].area = {box.left, box.top, box.right + 1, box.bottom + 1};
  }
  return {};
}

// An iPointNum of 0 is served too, and leaves a face with labels and confidences but no points.
bool hasServedCounts(const MakeupLRotRecord& record) {
  return record.iFaceNum > 0 && record.iLabelNum == 2 && record.iConfidenceNum == 2 && record.iPointNum >= 0 &&
         record.iPointNum <= kMostEyePoints;
}
bool hasLists(const MakeupLRotRecord& record) { return record.piLabels && record.pfConfidences && record.pPoints; }

// Nobody is there, which also a list without any memory says.
bool areNone(const VOUTLINES& outlines) { return !outlines.pptOutlines && outlines.iFacesNum == 0; }

// None where the engine doesn't know their landmarks.
VOUTLINES served(const VOUTLINES& outlines) { return isServed(outlines) ? outlines : VOUTLINES(); }

}  // namespace

const FBVersionInfo* KELOFM_GetMakeupVersion() { return &kVersion; }

int64_t KELOFM_CreateMakeupEngine(MakeupEngine** engine, int64_t bIsVideo) {
  return KELOFM_CreateMakeupEngine_EXT(engine, bIsVideo, nullptr);
}

int64_t KELOFM_CreateMakeupEngine_EXT(MakeupEngine** engine, int64_t bIsVideo, void* pool) {
  if (!engine) return kNullArgument;
  *engine = nullptr;
  makeupLog.progress("%s Start\n", __func__);
  const int64_t result = run(__func__, [&]() -> Status {
    // The caller gets the engine before the task pool is made, so an engine whose pool fails is
    // still the caller's to release.
    MakeupEngine* const made = *engine = new MakeupEngine(bIsVideo != 0, pool);
    // A video engine gets no task pool. Its tasks stay null, and unique_ptr doesn't call the
    // deleter, which is null as well.
    if (made->isVideo) return {};
    made->tasks = {ozkMultithreadInit(nullptr, kWorkers), ozkMultithreadUninit};
    made->threads = Threads::ofTaskPool(made->tasks.get());
    return made->tasks ? Status() : Cause::kInvalid;
  });
  makeupLog.progress("%s End, %d\n", __func__, static_cast<int>(bIsVideo));
  return result;
}

int64_t KELOFM_ReleaseMakeupEngine(MakeupEngine* engine) {
  if (!engine) return kNullArgument;
  return take(__func__, [&]() -> Status {
    delete engine;
    return {};
  });
}

int64_t KELOFM_UpdateMakeupTemplate(MakeupEngine* engine, const MakeupTemplate* templates, uint32_t count) {
  if (!engine || !templates) return kNullArgument;
  if (count > MAKEUP_MAX_TEMPLATES) {
    // The count is unsigned, but the log takes an int: 4000000000 is written as 2147483647.
    makeupLog.progress("%s, template num = %d error !!!\n", __func__, saturate<int>(int64_t{count}));
    return makeupLog.failure(__func__, kInvalidValue);
  }
  // Succeeds without reaching update(), so a count of 0 leaves the wardrobe as it is.
  if (count == 0) return kOk;
  return run(__func__, [&] { return engine->update({templates, count}); });
}

int64_t KELOFM_IsHeavyMakeup(MakeupEngine* engine, int32_t* isHeavy) {
  if (!engine || !isHeavy) return kNullArgument;
  makeupLog.progress("%s Start\n", __func__);
  const auto templates = engine->wardrobe.templates();
  *isHeavy = std::ranges::any_of(templates, &StoredTemplate::isHeavy);
  makeupLog.progress("%s End, lTemplateNum=%d, IsHeavyMakeup=%d\n", __func__, static_cast<int>(templates.size()),
                     *isHeavy);
  return kOk;
}

int64_t KELOFM_SaveMakeupTemplateToJson() { return kDisabled; }

int64_t KELOFM_SetParam(MakeupEngine* engine, const MakeupParam* param, int32_t face) {
  if (!engine || !param) return kNullArgument;
  // A negative face sets the wishes of all faces. One past the last is clamped to the last slot
  // and overwrites what was set there.
  if (face < 0)
    engine->wishes.fill(*param);
  else
    engine->wishes[std::min(face, kMadeUpFaces - 1)] = *param;
  return kOk;
}

int64_t KELOFM_SetSegmentParam(MakeupEngine* engine, const VImage* skin) {
  if (!engine) return kNullArgument;
  return take(__func__, [&]() -> Status {
    // A video engine accepts the call and ignores the mask.
    if (engine->isVideo) return {};
    Findings& findings = engine->nextFindings();
    // Comes before the checks, so that a missing or invalid mask also takes away the previous one.
    findings.skin.release();
    if (!skin || !skin->ppu8Plane[0]) return Cause::kMissing;
    return isMask(*skin) ? copyMask(engine->pool, *skin, findings.skin) : Cause::kInvalid;
  });
}

int64_t KELOFM_SetLRotParam(MakeupEngine* engine, const MakeupLRotRecord* folds, const MakeupLRotRecord* glasses) {
  if (!engine) return kNullArgument;
  return take(__func__, [&]() -> Status {
    Findings& findings = engine->nextFindings();
    // Earlier glasses are forgotten even where the call is then refused, as it is for a video.
    findings.glasses = {};
    if (engine->isVideo) return Cause::kInvalid;
    if (!folds || !glasses) return Cause::kMissing;
    if (!hasServedCounts(*folds) || !hasServedCounts(*glasses)) return Cause::kInvalid;
    if (!hasLists(*folds) || !hasLists(*glasses)) return Cause::kMissing;
    const auto perFace = static_cast<size_t>(glasses->iPointNum);
    for (int i = 0; i < std::min(glasses->iFaceNum, kMadeUpFaces); ++i) {
      EyeRegions& eyes = findings.glasses[i];
      eyes.labels.assign({glasses->piLabels + 2 * i, 2});
      eyes.confidences.assign({glasses->pfConfidences + 2 * i, 2});
      std::ranges::transform(eyes.confidences, eyes.confidences.begin(), confidenceOf);
      // Takes the points up to and including this face's, then drops those of the faces before:
      // with 24 per face, face 1 has points 24 to 47. The product is made in 64 bits.
      eyes.points.assign(pointsOf(*glasses->pPoints, int64_t{glasses->iPointNum} * (i + 1)).subspan(i * perFace));
      for (Pixel& point : eyes.points) point = {withinReach(point.x), withinReach(point.y)};
    }
    return {};
  });
}

int64_t KELOFM_SetLipStatus(MakeupEngine* engine, const VOUTLINES* outlines, const MakeupLipStatus* status) {
  if (!engine) return kNullArgument;
  return take(__func__, [&]() -> Status {
    Findings& findings = engine->nextFindings();
    findings.openMouths = {};
    if (!outlines || !status) return Cause::kMissing;
    if (outlines->iFacesNum < 1) return Cause::kInvalid;
    // Written as a negation, so that NaN counts as open, as does exactly 0.5, while 0.7 is closed.
    // Faces beyond the count keep no value, which stands for a caller who doesn't know.
    for (size_t i = 0; i < countOf(*outlines); ++i) findings.openMouths[i] = !(status[i].fClosed > 0.5f);
    return {};
  });
}

int64_t KELOFM_SetLipSegParam(MakeupEngine* engine, const VOUTLINES* outlines, const MakeupLipSegRecord* lips) {
  if (!engine) return kNullArgument;
  return take(__func__, [&] { return takeLips(*engine, outlines, lips); });
}

int64_t KELOFM_SetLipSegParam_WH(MakeupEngine* engine, const VOUTLINES* outlines, const MakeupLipSegRecord* lips,
                                 int32_t width, int32_t height) {
  if (!engine) return kNullArgument;
  return take(__func__, [&]() -> Status {
    KELO_RETURN_IF_ERROR(takeLips(*engine, outlines, lips));
    if (width > 0 && height > 0) return {};
    // Takes back the masks just stored. lipsSearched stays set, so the lips count as looked for in
    // vain.
    engine->nextFindings().lips = {};
    return Cause::kInvalid;
  });
}

int64_t KELOFM_PreMakeup(MakeupEngine* engine, const VImage* image, const VOUTLINES* outlines) {
  if (!engine || !image || !outlines) return kNullArgument;
  const auto work = [&]() -> Status {
    // Where the light can't be seen, makeup is fitted without.
    if (KELOFM_PreCalcParams(engine, image, outlines) == kOutOfMemory) return Cause::kNoMemory;
    // Passes 0 for resetsLight, since the light was looked at just before and must still be there
    // for the fitting.
    return Status::ofLibrary(KELOFM_PreCalcPoints(engine, image->i32Width, image->i32Height, outlines, 0, image));
  };
  return resultOf(logged(kPassLines, __func__, work));
}

int64_t KELOFM_PreCalcParams(MakeupEngine* engine, const VImage* image, const VOUTLINES* outlines) {
  // A null landmark list passes only with a face count of 0. The work then still runs, for a frame
  // without faces, though the answer at the end is kNullArgument.
  if (!engine || !image || !outlines || (!outlines->pptOutlines && !areNone(*outlines))) return kNullArgument;
  const int64_t result = run(__func__, [&]() -> Status {
    if (!image->ppu8Plane[0]) return Cause::kMissing;
    if (!hasPixels(*image)) return Cause::kInvalid;
    return engine->lookAtLight(*image, served(*outlines));
  });
  return areNone(*outlines) ? kNullArgument : result;
}

int64_t KELOFM_PreCalcPoints(MakeupEngine* engine, int32_t width, int32_t height, const VOUTLINES* outlines,
                             int32_t resetsLight, const VImage* image) {
  if (!engine || !outlines || (!outlines->pptOutlines && !areNone(*outlines))) return kNullArgument;
  const int64_t result = run(__func__, [&]() -> Status {
    if (width < 1 || height < 1) return Cause::kInvalid;
    // Has to come before fit(), which would otherwise go by the light kept from an earlier look.
    if (resetsLight) engine->forgetLight();
    // An image of another size than the frame isn't used: with 600 by 660 asked for and 300 by 330
    // given, fit() gets the bare size without planes.
    const bool isWhole = image && image->i32Width == width && image->i32Height == height;
    return engine->fit(isWhole ? *image : VImage{.i32Width = width, .i32Height = height}, served(*outlines));
  });
  return areNone(*outlines) ? kNullArgument : result;
}

int64_t KELOFM_RunMakeup(MakeupEngine* engine, const VImage* source, VImage* destination) {
  if (!engine || !source || !destination) return kNullArgument;
  // The name is captured because __func__ inside the lambda would name the lambda's own operator.
  return run(__func__, [&, name = __func__]() -> Status {
    if (!hasPixels(*source) || !hasPixels(*destination)) return Cause::kNoPixels;
    makeupLog.progress("%s Start! w=%d, h=%d, %s.\n", name, source->i32Width, source->i32Height, kVersion.name);
    return logged({nullptr, kPaintLines.end}, name, [&] { return engine->paint(*source, *destination); });
  });
}

int64_t KELOFM_GetDeformOutputArray(MakeupEngine* engine, MakeupDeformOutput* output) {
  if (!engine || !output) return kNullArgument;
  return run(__func__, [&] { return engine->handOut(*output); });
}

int64_t KELOFM_GetLevelParamOutputArray(MakeupEngine* engine, MakeupLevelOutput* output) {
  if (!engine || !output) return kNullArgument;
  // Fills all kMadeUpFaces slots, however many faces the frame had. They live in the engine, so
  // the output is good until its release, and the next call overwrites them.
  for (int i = 0; i < kMadeUpFaces; ++i) {
    MakeupLevelEntry& entry = engine->levelEntries[i];
    MakeupLevelRecord& record = engine->levelRecords[i];
    record = {engine->wishes[i], engine->wishes[i]};  // for the words without a level
    writeLevels(engine->levels[i], record);
    // The reserved pointers of all entries share one array of zeros, so a reader that follows them
    // doesn't meet null.
    entry.pReserved[0] = entry.pReserved[1] = engine->noLevels.data();
    entry.pLevels = &record;
  }
  *output = {engine->levelEntries.data(), kMadeUpFaces};
  return kOk;
}
