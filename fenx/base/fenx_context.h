// What the dispatcher, the vision stage and the algorithm objects of one handle share.
#pragma once

#include <array>
#include <cstdint>

#include "fenx/base/face_info.h"
#include "fenx/base/image_buffer.h"
#include "fenx/base/image_operations.h"
#include "imagelib/base/owned.h"
#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

// What the vision stage has found for the frame at hand.
enum VisionStep : uint64_t {
  kVisionDetection = 0x1,
  kVisionOutline = 0x4,
  kVisionLips = 0x10,
  kVisionAttributes = 0x40,
  kVisionTracking = 0x100,
  kVisionSegmentation = 0x400,
  kVisionMatting = 0x1000,
};

// Masks of the whole frame, gray. Instances have no image yet.
enum SegmentationType { kSegBody, kSegSkin, kSegHair, kSegBodyGray, kSegInstances, kSegMatting, kSegTypes };

struct FenxContext {
  explicit FenxContext(void* allocatorHandle);

  // Room for the outlines of all faces; kFenxOutOfMemory when there is none.
  int32_t acquireFaceBuffers();
  // Lets go of the outlines and lip masks and forgets all faces.
  void releaseFaceBuffers();
  void releaseSegImages();

  // The next frame finds its own faces.
  void endFrame();

  bool isDone(VisionStep step) const { return visionState & step; }

  oqe::MemAlloctor allocator;
  uint32_t ability = 0;
  KeloFenxCallback* callback = nullptr;
  void* userData = nullptr;
  ImageOperations imageOperations;

  // VisionStep bits. The depth stage and the frame after it share one detection, so they last until a frame is over.
  uint64_t visionState = 0;
  int32_t visionReady = 1;  // the engines ask whether their masks come from the vision stage

  FenxFaceInfo detected = {};
  FenxFaceInfo selected = {};  // the faces that the caller meant
  std::array<FenxImage, kMaxFaces> lipImages;

  std::array<FenxImage, kSegTypes> segImages;
  bool mattingValid = false;
  VRECT mattingBox = {};
  int32_t mattingObjNum = 0;
  std::array<VRECT, kMaxFaces> mattingObj = {};

  VImageF sourceImage = {};  // the frame as it came, while the algorithm objects change the destination
  FenxImage sourceCopy;      // its pixels, where the destination is the caller's source

 private:
  struct FaceBuffer {
    std::array<KeyPoint, kMaxKeyPoints> keyPoints;
    std::array<float, kMaxKeyPoints> keyPointsScore;
    std::array<float, kMaxKeyPointConfs> keyPointConfs;
  };
  OwnedBuffer<FaceBuffer> faceBuffers_;
};

}  // namespace kelo
