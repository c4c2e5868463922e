// What the dispatcher, the vision stage and the algorithm objects of one handle share.
#pragma once

#include "fenx/base/image_operations.h"
#include "fenx/base/vision.h"
#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"
#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

struct FenxContext {
  explicit FenxContext(void* allocatorHandle);
  ~FenxContext() { releaseFaceBuffers(); }

  // Room for all faces in the caller's memory. Until then, and after its release, there is no `vision`.
  Status acquireFaceBuffers();
  void releaseFaceBuffers();

  oqe::MemAlloctor allocator;
  uint32_t ability = 0;
  KeloFenxCallback* callback = nullptr;
  void* userData = nullptr;

  Threads threads = {};  // for every loop over the frame at hand
  ImageOperations operations;

  // Of the frame at hand. The depth stage and the frame after it share one detection, so it lasts until that is over.
  Vision* vision = nullptr;

  // The frame as it came, while the algorithm objects change the destination; for those whose row in the table of
  // algorithm objects says that they read it.
  VImage sourceImage = {};

 private:
  OwnedBuffer<Vision> vision_;
};

}  // namespace kelo
