// Folds under the eyes and glasses, found by the local rotation in the faces of a frame, and the lists of them that the
// makeup engine takes.
#pragma once

#include <cstdint>

#include "fenx/base/face_info.h"
#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

class FenxFOT {
 public:
  // Fills the eye regions of the first five faces. kFenxBadArgument when a face has no outline that the engine knows,
  // kFenxFailed without an engine, else the engine's own result.
  static int32_t process(const VImageF& image, FenxFaceInfo& faces);
};

// One kind of eye regions of all faces, face after face. Each face has as many entries as the one with the most; what
// it lacks is 0.
struct FOTBuffer {
  int32_t faceNum;
  int32_t labelNum;  // a face
  int32_t* labels;
  int32_t pointNum;
  KeyPoint* points;
  int32_t confidenceNum;
  float* confidences;
};

// kFenxOutOfMemory leaves both empty, as does a frame without such faces.
int32_t allocFOTBuffer(oqe::MemAlloctor* allocator, const FenxFaceInfo& faces, FOTBuffer& silkworm, FOTBuffer& glass);
void freeFOTBuffer(oqe::MemAlloctor* allocator, FOTBuffer& silkworm, FOTBuffer& glass);

}  // namespace kelo
