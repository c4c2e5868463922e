#include "fenx/base/fenx_context.h"

#include "fenx/base/log.h"

namespace kelo {

FenxContext::FenxContext(void* allocatorHandle) : allocator(allocatorHandle, "fenx", "fenx") {
  ImgOpsCpu_fillTable(&imageOperations);
}

int32_t FenxContext::acquireFaceBuffers() {
  if (faceBuffers_) return kFenxOk;
  faceBuffers_ = OwnedBuffer<FaceBuffer>(allocator.handle, kMaxFaces, "FenxContext::acquireFaceBuffers");
  if (!faceBuffers_) {
    FENX_LOG(Error, "FenxContext::acquireFaceBuffers out of memory");
    return kFenxOutOfMemory;
  }
  for (int i = 0; i < kMaxFaces; ++i) {
    FaceBuffer& buffer = faceBuffers_[i];
    detected.faces[i].keyPoints = buffer.keyPoints.data();
    detected.faces[i].keyPointsScore = buffer.keyPointsScore.data();
    detected.faces[i].keyPointConfs = buffer.keyPointConfs.data();
  }
  return kFenxOk;
}

void FenxContext::releaseFaceBuffers() {
  detected = {};
  selected = {};
  faceBuffers_ = {};
  for (FenxImage& image : lipImages) image.release();
}

void FenxContext::releaseSegImages() {
  for (FenxImage& image : segImages) image.release();
  mattingValid = false;
  mattingBox = {};
  mattingObjNum = 0;
  mattingObj = {};
}

void FenxContext::endFrame() {
  visionState = 0;
  sourceImage = {};
  sourceCopy.release();
}

}  // namespace kelo
