// What every algorithm object is: the dispatcher creates it once and runs init, process and deinit on each frame.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

enum ObjectState : uint32_t { kASCreated, kASInited, kASDeinited, kASDestroyed };

// Every operation returns a KeloFenxResult. Those of frames run on the caller's thread; only abort comes from another.
class AlgoInterface {
 public:
  // `allocator` is the caller's handle, null for the heap.
  AlgoInterface(void* allocator, const char* name);
  virtual ~AlgoInterface();
  AlgoInterface(const AlgoInterface&) = delete;
  AlgoInterface& operator=(const AlgoInterface&) = delete;

  virtual int32_t create(const KeloFenxCreateParam* param);
  virtual int32_t setParam(uint32_t key, const void* value);
  // Runs before each frame, so it is allowed in kASCreated and in kASDeinited.
  virtual int32_t init(const KeloFenxProcParam* param);
  // Turn the frame's images into what the object works on, and back.
  virtual int32_t prepareImage(KeloFenxProcParam* param);
  // Works in place: srcImg and dstImg are one image, the context's sourceImage is the untouched frame.
  virtual int32_t process(KeloFenxProcParam* param);
  virtual int32_t restoreImage(KeloFenxProcParam* param);
  virtual int32_t deinit();
  // Stages before a frame, which only the background blur takes.
  virtual int32_t doSparseDepth(const KeloFenxSparseDepthParam& param);
  virtual int32_t doPreProcess(const KeloFenxPreProcParam& param);
  virtual int32_t destroy();
  virtual int32_t abort();

  const std::string& name() const { return mName; }

 protected:
  std::string mName;
  std::atomic<bool> mAbort = false;
  std::atomic<ObjectState> mState = kASDestroyed;  // abort reads it while a frame changes it
  oqe::MemAlloctor mAllocator;
  bool mDumpEnable;  // of intermediate images
};

}  // namespace kelo
