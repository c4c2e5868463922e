// What every algorithm object is: the dispatcher creates it once and runs init, process and deinit on each frame.
//
// The public operations check, trace and change the object's state. What an algorithm does in one of them stands in the
// protected function beside it, which runs in the right state only.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>

#include "imagelib/base/status.h"
#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

enum ObjectState : uint32_t { kASCreated, kASInited, kASDeinited, kASDestroyed };

// The operations of frames run on the caller's thread; only abort comes from another.
class AlgoInterface {
 public:
  // `allocator` is the caller's handle, null for the heap. The names are those in logs and in traces.
  AlgoInterface(void* allocator, const char* name, const char* className);
  virtual ~AlgoInterface();
  AlgoInterface(const AlgoInterface&) = delete;
  AlgoInterface& operator=(const AlgoInterface&) = delete;

  Status create(const KeloFenxCreateParam* param);
  // Runs before each frame. Where a stage has begun the frame already, it goes on.
  Status init(const KeloFenxProcParam* param);
  // Works in place: srcImg and dstImg are one image.
  Status process(KeloFenxProcParam* param);
  Status deinit();
  // Stages before a frame, which only the background blur takes. The first begins the frame, after init.
  Status doSparseDepth(const KeloFenxSparseDepthParam& param);
  Status doPreProcess(const KeloFenxPreProcParam& param);
  Status destroy();
  Status abort();

  const std::string& name() const { return name_; }
  const char* className() const { return className_; }
  // Whether a stage has begun a frame that hasn't come yet.
  bool awaitsFrame() const { return awaitsFrame_; }

 protected:
  virtual Status onCreate(const KeloFenxCreateParam* param) = 0;
  // What fails here leaves nothing behind that onDeinit would have to undo.
  virtual Status onInit(const KeloFenxProcParam*) { return {}; }
  virtual Status onProcess(KeloFenxProcParam* param) = 0;
  virtual void onDeinit() {}
  virtual Status onSparseDepth(const KeloFenxSparseDepthParam&);
  virtual Status onPreProcess(const KeloFenxPreProcParam&);
  virtual void onDestroy() {}
  // Runs beside onProcess. onDeinit and onDestroy wait for it, and afterwards it doesn't come any more.
  virtual void onAbort() {}

  // For the destructor of an object that holds more than its members let go of by themselves.
  void shutDown();

  const std::string name_;
  oqe::MemAlloctor allocator_;
  const bool dumpEnable_;  // of intermediate images

 private:
  void enter(ObjectState state);

  const char* const className_;
  ObjectState state_ = kASDestroyed;  // changed by the caller's thread alone, under the lock
  bool awaitsFrame_ = false;
  std::mutex abortLock_;
};

}  // namespace kelo
