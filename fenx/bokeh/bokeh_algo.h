// The blur ability: finds out how far everything in a photo is and takes its background out of focus.
#pragma once

#include <memory>
#include <optional>

#include "fenx/base/algo_interface.h"
#include "fenx/base/fenx_context.h"
#include "fenx/bokeh/bokeh_context.h"
#include "fenx/bokeh/bokeh_library.h"
#include "fenx/bokeh/depth_source.h"

namespace kelo {

class BokehAlgo : public AlgoInterface {
 public:
  BokehAlgo(void* allocator, FenxContext& context)
      : AlgoInterface(allocator, "fenx_bokeh", "BokehAlgo"), fenx_(context) {}

 private:
  Status onCreate(const KeloFenxCreateParam* param) override;
  Status onInit(const KeloFenxProcParam* param) override;
  Status onSparseDepth(const KeloFenxSparseDepthParam& param) override;
  Status onPreProcess(const KeloFenxPreProcParam&) override { return {}; }
  Status onProcess(KeloFenxProcParam* param) override;
  void onDeinit() override;
  void onDestroy() override {
    library_ = {};
    dualCamLibrary_.reset();
  }

  Status startSparseDepth();
  Status capture(const KeloFenxProcParam& param);
  Status findDepth();
  Status findDenseDepth();

  FenxContext& fenx_;
  BokehLibrary library_;
  std::shared_ptr<const DualCamLibrary> dualCamLibrary_;
  BokehSettings settings_;
  bool refocuses_ = false;  // stored photos only

  // Of the photo at hand.
  std::unique_ptr<BokehContext> context_;
  std::optional<FoundDepth> depth_;
  std::unique_ptr<DepthSource> sparseDepth_;
};

}  // namespace kelo
