// The engine's exported functions, but for its levels and outside grids.
#include <algorithm>
#include <memory>
#include <new>
#include <source_location>

#include "engines/face_shape/call_log.h"
#include "engines/face_shape/engine.h"
#include "engines/face_shape/face_shape_log.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/plane.h"
#include "phone/ozk_cv.h"

using namespace kelo;

namespace {

constexpr int64_t kTooSmall = 3, kNoImage = 5;
constexpr int kWorkers = 8;

// Sizes arrive with 64 bits and are cast to int once they have passed, so this has to come before
// the cast. The largest side, 1048576, fits into an int.
bool fitsFrame(int64_t width, int64_t height) {
  constexpr int64_t kLargestSide = 1 << 20;
  return std::min(width, height) > 0 && std::max(width, height) <= kLargestSide;
}

// Turns an exception in the work into a result code, so that none reaches the caller. As a default
// argument, `at` is evaluated where run is called and names that place for the log.
template <class Work>
int64_t run(const char* function, Work&& work, std::source_location at = std::source_location::current()) {
  return shapeLog.answer(function, guarded(work), at);
}

// Without a head's top, points and confidences beyond those of the face itself are cut off, so
// that a longer record gives the same face as a short one.
std::vector<Face> facesOf(const VOUTLINES& outlines, bool withHeadTop) {
  std::vector<Face> faces = readOutlines(outlines, OFS_MAX_FACES);
  for (Face& face : faces) {
    if (withHeadTop) {
      face.confidences.count = kFaceConfidences + 2;  // 0 where they are missing
    } else {
      face.points.count = std::min(face.points.count, kFacePoints);
      face.confidences.count = std::min(face.confidences.count, kFaceConfidences);
    }
  }
  return faces;
}

}  // namespace

const FBVersionInfo* OFS_GetVersion() {
  static constexpr FBVersionInfo kVersion = {4, 0, 4, 0, "OZK_FaceShape4.0.4", "Apr  9 2026"};
  return &kVersion;
}

int64_t OFS_CreateEngine(FaceShapeEngine** engine, int64_t bisVideo) {
  if (!engine) return kNullArgument;
  *engine = nullptr;
  FaceShapeEngine* const made = new (std::nothrow) FaceShapeEngine(bisVideo);
  if (!made) return resultOf(shapeLog.allocationFailure(1));
  *engine = made;
  if (made->isVideo) return kOk;
  // The engine is handed out even when its workers can't be started. It works without them, and
  // the caller has to release it in either case.
  made->tasks = {ozkMultithreadInit(nullptr, kWorkers), ozkMultithreadUninit};
  return made->tasks ? kOk : shapeLog.failure(__func__, kInvalidValue);
}

int64_t OFS_ReleaseEngine(FaceShapeEngine* engine) {
  if (!engine) return kNullArgument;
  shapeLog.progress("%s,bisVideo=%d\n", __func__, engine->isVideo);
  delete engine;
  return kOk;
}

int64_t OFS_SetFaceOutlines(FaceShapeEngine* engine, const VOUTLINES* outlines, int32_t lOutlineMode) {
  if (!engine || !outlines) return kNullArgument;
  // Mode 1 counts together with exactly kHeadTop.end points; a record of another length is read as
  // a plain face.
  const bool withHeadTop = lOutlineMode == 1 && outlines->iOutlineNumOneFace == kHeadTop.end;
  if (!withHeadTop) {
    logOddCounts(__func__, *outlines);
    if (engine->logsFrame()) logGivenOutlines(__func__, *outlines, lOutlineMode);
  }
  return run(__func__, [&]() -> Status {
    // The new faces are complete before they replace the old ones, so a lack of memory while
    // reading leaves the old ones in place.
    engine->faces = facesOf(*outlines, withHeadTop);
    engine->hasPoses = outlines->pOutPose && outlines->iPoseNum > 0;
    return {};
  });
}

int64_t OFS_SetFace(FaceShapeEngine* engine, const VFACES* faces) {
  if (!engine || !faces || !faces->pRects || !faces->pFaceData0) return kNullArgument;
  // A negative count has to be refused before the cast to size_t, which would turn -1 into a huge
  // length.
  if (faces->iFaceNum < 0 || faces->iFaceNum > OFS_MAX_RECTS) {
    shapeLog.error("%s ERROR! OFS_faceNum=%d\n", __func__, faces->iFaceNum);
    return kNullArgument;
  }
  return run(__func__, [&]() -> Status {
    const auto count = static_cast<size_t>(faces->iFaceNum);
    engine->setRects({faces->pRects, count}, {faces->pFaceData0, count});
    return {};
  });
}

int64_t OFS_GetMesh(FaceShapeEngine* engine, int64_t width, int64_t height) {
  if (!engine) return kNullArgument;
  engine->photo = {};  // also when this one is refused
  const auto isComplete = [](const Face& face) {
    return face.hasIrises() && face.confidences.count >= kFaceConfidences;
  };
  // Each face has to be complete, but one that is seen is enough. Without any faces all_of holds,
  // and it is none_of that leads to the refusal.
  if (engine->isVideo || !fitsFrame(width, height) || !engine->asksForAnything() ||
      !std::ranges::all_of(engine->faces, isComplete) || std::ranges::none_of(engine->faces, isSeen))
    return shapeLog.failure(__func__, kInvalidValue);
  // Doesn't go through run, because kUnsupported has to become kTooSmall here and not the usual
  // code.
  const Status status = guarded([&] { return engine->shape(static_cast<int>(width), static_cast<int>(height), {}); });
  const int64_t result = status == Cause::kUnsupported ? kTooSmall : resultOf(status);
  if (result != kOk) shapeLog.error("GetMesh Failed! res=%ld\n,res", static_cast<long>(result));
  return result;
}

int64_t OFS_Warp(FaceShapeEngine* engine, const VImage* input, VImage* output) {
  if (!engine) return kNullArgument;
  if (!input || !output) return kNoImage;
  if (!hasPixels(*input) || !hasPixels(*output)) return kNullArgument;
  if (engine->photo.heads.empty() || !engine->asksForAnything()) {
    shapeLog.error("outlineCur=%d,deform_pnt=%d\n", static_cast<int>(engine->faces.size()),
                   static_cast<int>(engine->photo.heads.size()));
    return kInvalidValue;
  }
  return run(__func__, [&]() -> Status {
    // Comes before the warp, which writes over the input when both images are the same.
    if (engine->wantsDump()) engine->dump(*input);
    // With a grid the output stays untouched: the caller draws the picture with the mesh from
    // OFS_GetWarpPoint.
    if (engine->photo.grid) return {};  // the renderer's
    return warp(engine->photo, Threads::ofTaskPool(engine->tasks.get()), *input, *output);
  });
}

int64_t OFS_GetFaceOutlines(FaceShapeEngine* engine, VOUTLINES* outlines) {
  if (!engine || !outlines) return kNullArgument;
  *outlines = {};  // the last ones are gone, even if there is no memory for these
  // Inside a lambda __func__ names the lambda's own operator, so the outer name is taken along.
  return run(__func__, [&, function = __func__]() -> Status {
    *outlines = engine->handOutFaces();
    if (engine->logsFrame()) logMovedOutlines(function, *outlines);
    return {};
  });
}

// The pointers lead into the engine's own grid, so they must not be used after its release. The
// mesh is cleared before the engine is checked, so that a refusal leaves no old pointers in it.
int64_t OFS_GetWarpPoint(FaceShapeEngine* engine, TAVRIN_WARP_PNT* mesh) {
  if (!mesh) return kNullArgument;
  *mesh = {};
  if (!engine) return kNullArgument;
  if (engine->photo.heads.empty()) return shapeLog.failure(__func__, kInvalidValue);
  WarpGrid* const grid = engine->grid();
  // No grid is no failure: the caller gets kOk with bReady 0 and null pointers, as for photos that
  // OFS_Warp shapes itself.
  if (!grid) return kOk;
  *mesh = {.pSourcePoints = &grid->from[0].x,
           .pTargetPoints = &grid->to[0].x,
           .iPtNumOneFace = static_cast<int32_t>(grid->from.size()),
           .pTriangles = reinterpret_cast<int32_t*>(grid->triangles.data()),
           .iTriNum = static_cast<int32_t>(grid->triangles.size() / 3),
           .bReady = 1};
  return kOk;
}

int64_t OFS_GetDeformPnt(FaceShapeEngine* engine, int64_t width, int64_t height, FaceShapeDeformPoints* deformation) {
  if (!engine || !deformation) return kNullArgument;
  if (!engine->isVideo || !fitsFrame(width, height)) return shapeLog.failure(__func__, kInvalidValue);
  // From here on a failure leaves no frame and no faces. The two refusals above leave the caller's
  // record as it was.
  engine->frame.clear();
  deformation->iFaceNum = 0;
  if (!engine->asksForAnything()) return shapeLog.failure(__func__, kInvalidValue);
  shapeLog.progress("%s start! imgHeight = %d,imgWidth = %d\n", __func__, static_cast<int>(height),
                    static_cast<int>(width));
  const Stopwatch timer;
  const int64_t result = run(__func__, [&]() -> Status {
    engine->frame =
        engine->video.next(engine->faces, engine->settings, static_cast<int>(width), static_cast<int>(height));
    *deformation = engine->handOutFrame();
    return {};
  });
  shapeLog.progress("%s End! res=%d,bVideo=%d, time=%.2fms\n", __func__, static_cast<int>(result), engine->isVideo,
                    timer.milliseconds());
  return result;
}
