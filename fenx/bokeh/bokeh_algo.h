// The blur ability: finds out how far everything in a photo is and takes its background out of focus.
#pragma once

#include <memory>

#include "fenx/base/algo_interface.h"
#include "fenx/base/fenx_context.h"
#include "fenx/bokeh/bokeh_context.h"
#include "fenx/bokeh/bokeh_library.h"
#include "fenx/bokeh/depth_source.h"

namespace kelo {

class BokehAlgo : public AlgoInterface {
 public:
  BokehAlgo(void* allocator, FenxContext& context)
      : AlgoInterface(allocator, "fenx_bokeh", "BokehAlgo"), mContext(context) {}

 private:
  Status onCreate(const KeloFenxCreateParam* param) override;
  Status onInit(const KeloFenxProcParam* param) override;
  Status onSparseDepth(const KeloFenxSparseDepthParam& param) override;
  Status onPreProcess(const KeloFenxPreProcParam&) override { return {}; }
  Status onProcess(KeloFenxProcParam* param) override;
  void onDeinit() override;
  void onDestroy() override { mLibrary = {}; }

  Status startSparseDepth();
  Status capture(const KeloFenxProcParam& param);
  Status findDepth();
  Status findDenseDepth();

  FenxContext& mContext;
  BokehLibrary mLibrary;
  BokehSettings mSettings;
  bool mRefocuses = false;  // stored photos only

  // Of the photo at hand.
  std::unique_ptr<BokehContext> mPhoto;
  std::unique_ptr<DepthSource> mSparseDepth;
};

}  // namespace kelo
