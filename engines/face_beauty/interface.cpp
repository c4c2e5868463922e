// The engine's exported functions, but for its setters.
#include <array>
#include <memory>

#include "engines/face_beauty/engine.h"
#include "engines/skin_color/common/interface.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/memory_pool.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/threads/probe_section.h"

using namespace kelo;

namespace {

constexpr FBVersionInfo kVersion = {3, 2, 81, 0, "OZK_FaceBeauty3.2.81", "Aug 16 2024"};

// One record for each outline, with the rectangle and the roll that the caller gives beside it.
int readFaces(const VFACES& rects, const VOUTLINES& outlines, std::span<Face> faces) {
  const int count = readOutlines(outlines, faces);
  // A rectangle without an outline beside it is ignored.
  for (int i = 0; i < std::min(count, rects.iFaceNum); ++i) {
    if (rects.pRects) faces[i].box = withinReach(rects.pRects[i]);
    // The caller's roll only stands in when the outlines bring no pose of their own.
    if (rects.pFaceData0 && !outlines.pOutPose) faces[i].pose[0] = angleOf(static_cast<float>(rects.pFaceData0[i]));
  }
  return count;
}

// Does the work of a function whose last line in the log tells no result.
template <class Work>
int64_t runTimed(const char* function, Work&& work, std::source_location at = std::source_location::current()) {
  // The default argument `at` is evaluated where runTimed is called, so it names the exported
  // function's place and not this one.
  const CallTimer timer(beautyLog, function);
  const int64_t result = beautyLog.answer(function, guarded(work), at);
  timer.end();
  return result;
}

}  // namespace

// The record is static, so the pointer stays valid and isn't the caller's to release.
const FBVersionInfo* OZKFB_GetVersion() { return &kVersion; }

int64_t OZKFB_CreateEngine(FaceBeautyEngine** engine, int64_t mode) {
  const ProbeSection section("OZKFB_CreateEngine");
  // Without a pool of the caller's, null is passed on as the pool.
  return OZKFB_CreateEngine_EXT(engine, nullptr, mode);
}

int64_t OZKFB_CreateEngine_EXT(FaceBeautyEngine** engine, void* pool, int64_t /*mode*/) {
  beautyLog.progress("%s %s\n", __func__, kVersion.name);
  beautyLog.progress("%s hMerMgr=%p\n", __func__, pool);
  if (!engine) return kNullArgument;
  *engine = nullptr;
  // The engine itself lies in the pool's memory, so it is constructed in place and has to be taken
  // down by OZKFB_ReleaseEngine, not by delete. The caller's pointer was set to null before, and
  // stays so when this allocation fails.
  void* memory = poolAlloc(pool, sizeof(FaceBeautyEngine), __func__);
  if (!memory) return resultOf(beautyLog.allocationFailure(1));
  *engine = new (memory) FaceBeautyEngine(pool);
  return kOk;
}

int64_t OZKFB_ReleaseEngine(FaceBeautyEngine* engine) {
  beautyLog.progress("%s\n", __func__);
  if (!engine) return kOk;
  // Read before the engine is destroyed, as the pool's pointer is one of its members and is still
  // needed to give back the memory.
  void* pool = engine->pool;
  std::destroy_at(engine);
  poolFree(pool, engine);
  return kOk;
}

void OZKFB_SetDebugLevel(int32_t level) { setEngineLogLevel(level); }

int64_t OZKFB_PreProcess(FaceBeautyEngine* engine, const VImage* image, const VFACES* faces, const VOUTLINES* outlines,
                         const FBPreProcessOption* option, const VImage* mask) {
  if (engine) {  // also when this image is refused
    engine->forgetImage();
    // Retouched faces that were set since the last OZKFB_Process belong to the coming photo and
    // are kept; those that a call has used are dropped.
    if (engine->retouchedFacesWereUsed) engine->settings.retouchedFaces = {};
    engine->usedAISkin.release();
  }
  if (!engine || !image || !faces || !outlines) {
    beautyLog.error("ERROR ! VNull == pEngine || prtFaces == VNull || pOutlines == VNull");
    return kNullArgument;
  }
  if (faces->iFaceNum > FB_MAX_FACES) {
    beautyLog.error("%s Don't support the face number more than %d\n", __func__, FB_MAX_FACES);
    return kNullArgument;
  }
  // Checked after the null pointers, with a result of its own: the caller can tell an image
  // without pixels from a missing argument.
  if (!hasPixels(*image)) return beautyLog.failure(__func__, kDisabled);

  beautyLog.progress("%s Start! with face=%d, outline=%d, confidence=%d\n", __func__, faces->iFaceNum,
                     outlines->iOutlineNumOneFace, outlines->iConfidNum);
  const ProbeSection section("FaceBeautyPre");
  // The caller may still ask for anything, so all is made that the options allow.
  const FBPreProcessOption allowed = option ? *option : FBPreProcessOption{};
  // A mask counts only if the options ask for it; without options the default ones decide.
  Mask people = maskOf(allowed.bUsingSkinSegment ? mask : nullptr);
  // The mask isn't rewritten here: only the value that stands for the people changes, to 0.
  if (allowed.bInvertSkinSegment) people.subject = 0;
  const bool searchesEyes = allowed.bEnableLRot1 || allowed.bEnableLRot2;
  // The search for eye regions is taken out of the needs unless one of its two switches is on; the
  // rest is prepared in either case.
  const uint32_t needs = searchesEyes ? kNeedsEverything : kNeedsEverything & ~kNeedsEyeRegions;
  return runTimed(__func__, [&] {
    // The records for the largest number of faces are put on the heap instead of the stack. They
    // live until prepare returns, and only the first `count` are handed to it.
    auto records = std::make_unique<std::array<Face, FB_MAX_FACES>>();
    const auto count = static_cast<size_t>(readFaces(*faces, *outlines, *records));
    return engine->prepare(*image, Faces(*records).first(count), people, needs);
  });
}

int64_t OZKFB_GetLRotParam(FaceBeautyEngine* engine, const VImage* image, const VOUTLINES* outlines,
                           FBLRotParam* silkworm, FBLRotParam* glasses) {
  if (!engine || !image || !outlines || !silkworm || !glasses) return kNullArgument;
  if (outlines->iFacesNum < 1) {
    beautyLog.error("VFaceOutline_LRot don't support the face number <= 0\n");
    return kNullArgument;
  }
  if (outlines->iFacesNum > LROT_MAX_FACES) {
    beautyLog.error("VFaceOutline_LRot don't support the face number more than %d\n", LROT_MAX_FACES);
    return kNullArgument;
  }
  const ProbeSection section(__func__);
  // The result stays in the engine's callersEyes, apart from what OZKFB_PreProcess finds itself.
  const int64_t result = runTimed(__func__, [&] { return engine->callersEyes.find(*image, *outlines); });
  // The two output records are filled only after a successful search.
  if (result == kOk)
    engine->callersEyes.handOut(*silkworm, *glasses);
  else
    beautyLog.error("VFaceOutline_LRot failed with res = %d\n", static_cast<int>(result));
  return result;
}

int64_t OZKFB_GetSkinSegment(FaceBeautyEngine* engine, const void* image, const void*, const void* mask) {
  if (!engine || !image || !mask) return kNullArgument;
  const CallTimer timer(beautyLog, __func__);
  // No mask is made here: beyond the null check the call only logs where the mask is to be passed
  // instead.
  beautyLog.error("don't supported Get skinSegment. User need pass skinsegment mask to OZKFB_PreProcess!\n");
  return timer.end(kOk);
}

int64_t OZKFB_Process(FaceBeautyEngine* engine, const VImage* input, VImage* output) {
  if (engine) {  // what was for this photo isn't for the next, whatever comes of it
    // Noted before the null check, so that a refused call also ends the use of these settings. The
    // next OZKFB_PreProcess acts on it.
    engine->retouchedFacesWereUsed = true;
    engine->usedAISkin.remember(engine->settings.aiSkin);
  }
  if (!engine || !input || !output) return kNullArgument;
  beautyLog.progress("%s Start! w=%d, h=%d, %s, %s.\n", __func__, input->i32Width, input->i32Height, kVersion.name,
                     kVersion.date);
  const ProbeSection section("FaceBeauty");
  return runExported(beautyLog, __func__, [&] { return engine->process(*input, *output); });
}
