// Takes each frame through the vision stage and the algorithm objects of a handle.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "fenx/algo_table.h"
#include "fenx/base/fenx_context.h"
#include "fenx/vision/vision_stage.h"
#include "kelo/fenx.h"

namespace kelo {

// FenxApp calls the operations in the right order.
class FenxAlgo {
 public:
  explicit FenxAlgo(void* allocator);
  ~FenxAlgo();

  // Leaves out the algorithm objects that can't be created.
  int32_t create(const KeloFenxCreateParam& param);
  int32_t setParam(uint32_t key, const char* value);
  int32_t init(const KeloFenxInitParam& param);
  // The background blur's stages before a frame.
  int32_t doSparseDepth(const KeloFenxSparseDepthParam& param);
  int32_t doPreProcess(const KeloFenxPreProcParam& param);
  // Fails when the frame can't be copied. An algorithm object that fails leaves the frame to the next.
  int32_t process(const KeloFenxProcParam& param);
  int32_t abort();  // from any thread
  int32_t deinit();
  int32_t destroy();

 private:
  struct Algo {
    uint32_t abilities;
    std::unique_ptr<AlgoInterface> object;
  };

  AlgoInterface* findAlgo(uint32_t abilities) const;  // null where there is none
  AlgoInterface* findBokeh() const;                   // the same, logged
  void runVisionStage(const KeloFenxProcParam& param);
  int32_t copySource(const KeloFenxProcParam& param);

  FenxContext mContext;
  VisionStage mVision;
  std::string mReplayPath;  // of vision results that take the place of the vision stage
  std::vector<Algo> mAlgos;
  bool mAwaitsFrame = false;  // the depth stage has run, its frame hasn't
};

}  // namespace kelo
