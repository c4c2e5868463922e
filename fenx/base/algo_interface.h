// What every algorithm object is: the dispatcher creates it once and runs init, process and deinit on each frame.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "imagelib/base/status.h"
#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

enum ObjectState : uint32_t { kASCreated, kASInited, kASDeinited, kASDestroyed };

// The operations of frames run on the caller's thread; only abort comes from another.
class AlgoInterface {
 public:
  // `allocator` is the caller's handle, null for the heap.
  AlgoInterface(void* allocator, const char* name);
  virtual ~AlgoInterface();
  AlgoInterface(const AlgoInterface&) = delete;
  AlgoInterface& operator=(const AlgoInterface&) = delete;

  virtual Status create(const KeloFenxCreateParam* param) = 0;
  // Runs before each frame, so it is allowed in kASCreated and in kASDeinited.
  virtual Status init(const KeloFenxProcParam* param) = 0;
  // Works in place: srcImg and dstImg are one image.
  virtual Status process(KeloFenxProcParam* param) = 0;
  virtual Status deinit() = 0;
  // Stages before a frame, which only the background blur takes.
  virtual Status doSparseDepth(const KeloFenxSparseDepthParam& param);
  virtual Status doPreProcess(const KeloFenxPreProcParam& param);
  virtual Status destroy() = 0;
  virtual Status abort() = 0;

  const std::string& name() const { return mName; }

 protected:
  std::string mName;
  std::atomic<ObjectState> mState = kASDestroyed;  // abort reads it while a frame changes it
  oqe::MemAlloctor mAllocator;
  bool mDumpEnable;  // of intermediate images
};

}  // namespace kelo
