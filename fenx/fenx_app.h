// What stands behind a handle: its state, which decides what may be called, and the dispatcher that does the work.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "fenx/base/algo_interface.h"
#include "fenx/fenx_algo.h"
#include "fenx/param_recorder.h"
#include "kelo/fenx.h"

namespace kelo {

// Every operation returns a KeloFenxResult; kFenxWrongState where the state forbids it, and then nothing has happened.
class FenxApp {
 public:
  FenxApp() = default;
  ~FenxApp();  // from any state

  int32_t create(const KeloFenxCreateParam& param, const VVersion2& version);
  int32_t setParam(uint32_t key, const char* value);
  int32_t init(const KeloFenxInitParam& param);
  int32_t runStage(uint32_t stage, const void* param);
  int32_t process(const KeloFenxProcParam& param);
  int32_t abort();  // from any thread
  int32_t deinit();
  int32_t destroy();

 private:
  int32_t doSparseDepth(const void* param);
  int32_t doPreProcess(const void* param);

  std::unique_ptr<FenxAlgo> mAlgo;
  std::atomic<ObjectState> mState = kASDestroyed;
  ParamRecorder mRecorder;
};

}  // namespace kelo
