// The engine's exported functions.
#include <algorithm>
#include <new>

#include "engines/ai_skin/engine.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/shared_word.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/threads/probe_section.h"

using namespace kelo;

namespace {

// What creation answers when the engine object exists but its open() failed. The caller still gets
// the object, and has to release it.
constexpr int64_t kNoRuntime = 6;

// Faces as they come, with everything inside the frame.
std::vector<Face> facesInside(const VFACES& faces, const VOUTLINES* outlines, const VImage& frame) {
  std::vector<Face> known(FB_MAX_FACES);
  int count = 0;
  if (outlines) {
    count = readOutlines(*outlines, known);
  } else {
    // A negative count gives no faces, and one above FB_MAX_FACES stops at the end of `known`;
    // without the clamp the loop would write past it.
    for (; count < std::clamp<int>(faces.iFaceNum, 0, FB_MAX_FACES); ++count) {
      known[count].box = faces.pRects[count];
      known[count].pose[0] = angleOf(static_cast<float>(faces.pFaceData0[count]));
    }
  }
  known.resize(static_cast<size_t>(count));
  for (Face& face : known) face = inside(face, frame.i32Width, frame.i32Height);
  return known;
}

}  // namespace

const FBVersionInfo* keloGetAISkinVersion() {
  static constexpr FBVersionInfo kVersion = {1, 0, 1, 0, "OZK_AISkin_1.0.1", "20/5/2021"};
  return &kVersion;
}

int64_t keloAISkinCreateEngine(AISkinEngine** engine) {
  const ProbeSection section(__func__);
  aiSkinLog.progress("AISkin %s", __func__);
  if (!engine) return kNullArgument;
  AISkinEngine* const created = new (std::nothrow) AISkinEngine;
  const bool isOpen = created && created->open().ok();
  // Stored before the results are looked at: after a failed allocation the caller's pointer
  // becomes null rather than staying as it was.
  storeShared(*engine, created);  // where somebody may still release the last photo's
  if (!created) return resultOf(aiSkinLog.allocationFailure(1));
  return isOpen ? kOk : kNoRuntime;
}

int64_t keloAISkinSetParam(const VFACES* faces, const VOUTLINES* outlines, void*, const VImage* frame,
                           const AISkinParam* param, AISkinEngine* engine) {
  aiSkinLog.progress("call %s", __func__);
  if (!param || !engine || !frame || frame->i32Width < 1 || frame->i32Height < 1) return kNullArgument;
  // Leaves before the faces are checked, so a caller who switches the effect off may pass none.
  // The engine isn't told.
  if (!param->bAISkinEnabled) return resultOf(Cause::kNoPixels);
  // Outlines win over boxes. With outlines `faces` may be null, since facesInside() doesn't read
  // the boxes then and an empty VFACES takes their place.
  const bool isComplete =
      outlines ? outlines->pptOutlines && outlines->pOutConfidence : faces && faces->pRects && faces->pFaceData0;
  if (!isComplete) return aiSkinLog.failure(__func__, kNullArgument);
  // The faces are gathered within the guard because their vector allocates, and an exception must
  // not reach the caller.
  return aiSkinLog.answer(__func__, guarded([&] {
                            return AISkinUse(engine)->setParam(
                                *param, facesInside(faces ? *faces : VFACES{}, outlines, *frame));
                          }));
}

int64_t keloAISkinNetInit(const VImage* frame, AISkinEngine* engine) {
  aiSkinLog.progress("AISkin call %s ", __func__);
  if (!engine || !frame || !frame->ppu8Plane[0]) return kNullArgument;
  return resultOf(runCall(__func__, [&] { return AISkinUse(engine)->prepare(*frame); }));
}

int64_t keloAISkinProcess(const VImage* frame, AISkinEngine* engine) {
  aiSkinLog.progress("AISkin call %s description:%s", __func__, keloGetAISkinVersion()->name);
  if (!engine || !frame || !frame->ppu8Plane[0]) return kNullArgument;
  // The AISkinUse object lives until process() has returned, as a temporary does until the end of
  // its full expression.
  return resultOf(runCall(__func__, [&] { return AISkinUse(engine)->process(*frame); }));
}

int64_t keloAISkinSyncState(AISkinEngine* engine) {
  return engine ? resultOf(AISkinUse(engine)->finish()) : kNullArgument;
}

int64_t keloAISkinReleaseEngine(AISkinEngine** engine) {
  const ProbeSection section(__func__);
  aiSkinLog.progress("AISkin %s", __func__);
  // Releasing nothing counts as success too: a null argument is answered with kOk.
  if (engine) releaseAISkin(engine);
  return kOk;
}
