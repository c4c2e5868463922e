// The engine's functions for C: they check that there is one, and call those of the class.
#include <algorithm>
#include <tuple>
#include <utility>

#include "gl_engines/tavrin/tavrin_log.h"
#include "gl_engines/tavrin/tavrin_result.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/shared_word.h"
#include "kelo/tavrin.h"

using namespace kelo;

// One level for the whole process, not for each engine. Threads may read it while another sets it,
// so the functions below go through storeShared and loadShared.
int32_t kelo::tavrinLogLevel = 1;

// Callers in C hold only a pointer to this. The engine is a member, so it lives exactly as long as
// the handle.
struct TavrinFilter {
  tavrin::TavrinFilterInterface engine;
};

// Where long has 64 bits, only the low 32 are kept.
void TAVRINFILTER_SetDebugLevel(long level) { storeShared(tavrinLogLevel, static_cast<int32_t>(level)); }

int32_t TAVRINFILTER_GetDebugLevel() { return loadShared(tavrinLogLevel); }

TavrinFilterVersion keloTavrinFilterGetVersion() { return tavrin::TavrinFilterInterface::GetVersion(); }

int32_t keloTavrinFilterSetLogLevel(int32_t level) { return tavrin::TavrinFilterInterface::SetLogLevel(level); }

// Returns null if the engine can't be made: plain `new` throws, the guard keeps the exception from
// reaching C, and `made` is set only once construction is complete. The other functions that take
// an engine answer such a null with kTavrinNoRecord.
TavrinFilter* keloTavrinFilterCreate() {
  TavrinFilter* made = nullptr;
  (void)guarded([&]() -> Status {
    made = new TavrinFilter;
    return {};
  });
  return made;
}

// The check knows null but not a pointer that was already deleted, so the caller must forget the
// handle after this call.
int32_t keloTavrinFilterDestroy(TavrinFilter* engine) {
  if (!engine) return kTavrinNoRecord;
  delete engine;
  return kTavrinOk;
}

int32_t keloTavrinFilterInit(TavrinFilter* engine, TavrinFilterType type) {
  return engine ? engine->engine.init(type) : kTavrinNoRecord;
}

// Releases what the engine holds but keeps the handle, which still needs keloTavrinFilterDestroy.
int32_t keloTavrinFilterUninit(TavrinFilter* engine) {
  if (!engine) return kTavrinNoRecord;
  engine->engine.release();
  return kTavrinOk;
}

int32_t keloTavrinFilterSetParam(TavrinFilter* engine, int32_t key, void* value) {
  return engine ? engine->engine.setParameter(key, value) : kTavrinNoRecord;
}

// A missing list gets the same answer as a missing engine, and the engine then keeps what it had.
// An empty list must therefore come as a count with a pointer that isn't null.
int32_t keloTavrinFilterSetFaceOutline(TavrinFilter* engine, const TAVRIN_OUTLINE_OUTPUT* outlines, int32_t nFaceNum,
                                       int32_t nWidth, int32_t nHeight) {
  return engine && outlines ? engine->engine.setFaceOutlines(outlines, nFaceNum, nWidth, nHeight) : kTavrinNoRecord;
}

int32_t keloTavrinFilterGetFaceOutlineRlt(TavrinFilter* engine, TAVRIN_FB_FACEOUTLINES* outlines) {
  return engine ? engine->engine.getFaceOutlineRlt(outlines) : kTavrinNoRecord;
}

int32_t keloTavrinFilterSetFace3D(TavrinFilter* engine, const TAVRIN_OFRA_MESH* heads, int32_t nFaceNum, int32_t nWidth,
                                  int32_t nHeight) {
  return engine && heads ? engine->engine.setFace3D(heads, nFaceNum, nWidth, nHeight) : kTavrinNoRecord;
}

// Unlike the outlines and heads above, a null record is passed on here, and it is for setDeformPnt
// to decide what it means. The next two setters do likewise.
int32_t keloTavrinFilterSetDeformPnt(TavrinFilter* engine, const TAVRIN_DEFORM_PNT* points) {
  return engine ? engine->engine.setDeformPnt(points) : kTavrinNoRecord;
}

int32_t keloTavrinFilterSetDistortMesh(TavrinFilter* engine, const TAVRIN_DCMesh* mesh) {
  return engine ? engine->engine.setDistortMesh(mesh) : kTavrinNoRecord;
}

int32_t keloTavrinFilterSetCapWarpPnt(TavrinFilter* engine, const TAVRIN_WARP_PNT* mesh) {
  return engine ? engine->engine.setWarpPnt(mesh) : kTavrinNoRecord;
}

// Turns, then mirrors, both point lists in place. The engine must exist but is neither read nor
// changed. Width and height are those before the turn; angles other than the ones compared below
// leave the points as they are.
int32_t keloTavrinFilterRotateWarpPnt(TavrinFilter* engine, TAVRIN_WARP_PNT* mesh, int32_t rotation, int32_t mirror,
                                      int32_t width, int32_t height) {
  if (!engine || !mesh || !mesh->pSourcePoints || !mesh->pTargetPoints) return kTavrinNoRecord;
  if (width < 1 || height < 1) return kTavrinBadValue;
  // Places count from 0, so in a picture 640 wide the last column is 639.
  const auto right = static_cast<float>(width - 1), bottom = static_cast<float>(height - 1);
  const bool liesOnItsSide = rotation == 90 || rotation == 270;  // once it is turned
  // A quarter turn swaps the sides: 640 x 480 becomes 480 x 640, with 479 as its last column and
  // 639 as its last row. Mirroring comes after the turn and needs these.
  const float lastColumn = liesOnItsSide ? bottom : right, lastRow = liesOnItsSide ? right : bottom;
  for (float* points : {mesh->pSourcePoints, mesh->pTargetPoints})
    for (int32_t i = 0; i < mesh->iPtNumOneFace; ++i, points += 2) {
      float &x = points[0], &y = points[1];
      // The pair copies both old coordinates before either is overwritten. In 640 x 480, a quarter
      // turn takes (10, 20) to (479 - 20, 10) = (459, 10).
      if (rotation == 90) std::tie(x, y) = std::pair(bottom - y, x);
      if (rotation == 180) std::tie(x, y) = std::pair(right - x, bottom - y);
      if (rotation == 270) std::tie(x, y) = std::pair(y, right - x);
      // Continuing that example, mirror 0 gives x = 479 - 459 = 20. Points beyond the far edge
      // would turn negative and are held at 0.
      if (mirror == 0 || mirror == 180) x = std::max(lastColumn - x, 0.0f);
      if (mirror == 90 || mirror == 270) y = std::max(lastRow - y, 0.0f);
    }
  return kTavrinOk;
}

int32_t keloTavrinFilterSetExternalTexture(TavrinFilter* engine, int32_t textureID, int32_t nWidth, int32_t nHeight,
                                           TavrinExternalDataType type) {
  if (!engine) return kTavrinNoRecord;
  // Checked before the cast to unsigned, which would make a huge name of -1.
  if (textureID < 0) return kTavrinBadValue;
  return engine->engine.setExternalTexture({nWidth, nHeight, static_cast<uint32_t>(textureID)}, type);
}

int32_t keloTavrinFilterSetExternalData(TavrinFilter* engine, uint8_t* data, int32_t nWidth, int32_t nHeight,
                                        int32_t nStride, TavrinExternalDataType type) {
  return engine && data ? engine->engine.setExternalData(data, nWidth, nHeight, nStride, type) : kTavrinNoRecord;
}

int32_t keloTavrinFilterGetInternalData(TavrinFilter* engine, uint8_t* data, int32_t nWidth, int32_t nHeight,
                                        int32_t nStride, TavrinExternalDataType type) {
  return engine && data ? engine->engine.getExternalData(data, nWidth, nHeight, nStride, type) : kTavrinNoRecord;
}

int32_t keloTavrinFilterSetExternalBuffer(TavrinFilter* engine, uint8_t* data, int32_t iBufferSize,
                                          TavrinExternalBufferType type) {
  // The size is passed on unchecked; only the pointers are tested here.
  return engine && data ? engine->engine.setExternalBuffer(data, iBufferSize, type) : kTavrinNoRecord;
}

int32_t keloTavrinFilterGetInternalBuffer(TavrinFilter* engine, uint8_t* data, int32_t iBufferSize,
                                          TavrinExternalBufferType type) {
  return engine && data ? engine->engine.getExternalBuffer(data, iBufferSize, type) : kTavrinNoRecord;
}

int32_t keloTavrinFilterProcess(TavrinFilter* engine, GLTextureArg input, GLFramebufferArg output) {
  if (!engine) return kTavrinNoRecord;
  // Both structures are filled by position, and the framebuffer's begins with `fbo` where the
  // texture's begins with its width, so the order of these values matters.
  tavrin::SampleTexture texture = {input.width, input.height, input.textureID};
  tavrin::SampleFramebuffer target = {output.fbo, output.width, output.height, output.textureID};
  return engine->engine.run(texture, target, {});
}
