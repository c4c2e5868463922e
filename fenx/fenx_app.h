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

// Every operation returns kWrongState where the state forbids it, and then nothing has happened.
class FenxApp {
 public:
  FenxApp() = default;
  ~FenxApp();  // from any state

  Status create(const KeloFenxCreateParam& param, const VVersion2& version);
  Status setParam(uint32_t key, const char* value);
  Status init(const KeloFenxInitParam& param);
  Status runStage(uint32_t stage, const void* param);
  Status process(const KeloFenxProcParam& param);
  Status abort();  // from any thread
  Status deinit();
  Status destroy();

 private:
  Status doSparseDepth(const void* param);
  Status doPreProcess(const void* param);

  std::unique_ptr<FenxAlgo> algo_;
  std::atomic<ObjectState> state_ = kASDestroyed;
  ParamRecorder recorder_;
};

}  // namespace kelo
