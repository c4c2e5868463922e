// Takes each frame through the vision stage and the algorithm objects of a handle.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "fenx/algo_table.h"
#include "fenx/base/fenx_context.h"
#include "fenx/base/frame_steps.h"
#include "fenx/vision/vision_stage.h"
#include "kelo/fenx.h"

namespace kelo {

// FenxApp calls the operations in the right order.
class FenxAlgo {
 public:
  explicit FenxAlgo(void* allocator);
  ~FenxAlgo();

  // Leaves out the algorithm objects that can't be created.
  Status create(const KeloFenxCreateParam& param);
  Status setParam(uint32_t key, const char* value);
  Status init();
  // The background blur's stages before a frame.
  Status doSparseDepth(const KeloFenxSparseDepthParam& param);
  Status doPreProcess(const KeloFenxPreProcParam& param);
  // Fails when the frame can't be copied, or when memory ran out on the way. An algorithm object that fails leaves the
  // frame to the next.
  Status process(const KeloFenxProcParam& param);
  Status abort();  // from any thread
  Status deinit();
  Status destroy();

 private:
  struct Algo {
    AlgoKind kind;
    std::unique_ptr<AlgoInterface> object;
  };

  AlgoInterface* findAlgo(uint32_t abilities) const;  // null where there is none
  AlgoInterface* findBokeh() const;                   // the same, logged
  void runVisionStage(const KeloFenxProcParam& param, FrameSteps& steps);
  Status copySource(const KeloFenxProcParam& param);

  FenxContext context_;
  VisionStage vision_;
  std::string replayPath_;  // of vision results that take the place of the vision stage
  std::vector<Algo> algos_;
  ImageBuffer original_;  // the frame's pixels as they came, where the destination is the caller's source
};

}  // namespace kelo
