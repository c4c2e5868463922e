// The retouch ability: hands each frame with its faces to the outside retouch library.
#pragma once

#include <mutex>

#include "fenx/base/algo_interface.h"
#include "fenx/base/fenx_context.h"
#include "imagelib/base/symbol_library.h"
#include "phone/power.h"

namespace kelo {

struct PowerLibrary : SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
  KELO_SYMBOL(keloPowerCreate);
  KELO_SYMBOL(keloPowerSetParam);
  KELO_SYMBOL(keloPowerGetParam);
  KELO_SYMBOL(keloPowerInit);
  KELO_SYMBOL(keloPowerProcess);
  KELO_SYMBOL(keloGTRToolProcess);
  KELO_SYMBOL(keloPowerAbort);
  KELO_SYMBOL(keloPowerUninit);
  KELO_SYMBOL(keloPowerDestroy);
  KELO_SYMBOL(keloPowerGetVersion);
};

class GTRAlgo : public AlgoInterface {
 public:
  GTRAlgo(void* allocator, FenxContext& context) : AlgoInterface(allocator, "fenx_gtr"), mContext(context) {}
  ~GTRAlgo() override;

  Status create(const KeloFenxCreateParam* param) override;
  Status init(const KeloFenxProcParam* param) override;
  Status process(KeloFenxProcParam* param) override;
  Status deinit() override;
  Status destroy() override;
  Status abort() override;

 private:
  void setPowerParam(uint32_t key, const void* value);
  void sendAttributes(Faces faces);
  void sendEyeRegions(uint32_t key, Faces faces, EyeRegions Face::*regions);
  int32_t runEffect(const KeloFenxGtrParams& params, const VImage* images);
  int32_t runTool(const KeloFenxGtrParams& params, const VImage* images);

  FenxContext& mContext;
  // An abort may reach the library at any moment of a frame, but not after the frame or the library has gone.
  std::mutex mAbortLock;
  PowerLibrary mLibrary;
  void* mPower = nullptr;
};

}  // namespace kelo
