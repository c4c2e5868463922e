// The retouch ability: hands each frame with its faces to the outside retouch library.
#pragma once

#include "fenx/base/algo_interface.h"
#include "fenx/base/fenx_context.h"
#include "fenx/base/runtime_library.h"
#include "phone/power.h"

namespace kelo {

// The library's functions as callable members. GTRAlgo keeps an instance only after isComplete has
// accepted it, so its later calls need no check of each function.
struct PowerLibrary : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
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
  GTRAlgo(void* allocator, FenxContext& context) : AlgoInterface(allocator, "fenx_gtr", "GTRAlgo"), context_(context) {}
  // Must be called here, while the overrides and members of this class still exist: from the
  // base's destructor a virtual call would no longer reach them.
  ~GTRAlgo() override { shutDown(); }

 private:
  Status onCreate(const KeloFenxCreateParam* param) override;
  Status onInit(const KeloFenxProcParam* param) override;
  Status onProcess(KeloFenxProcParam* param) override;
  void onDeinit() override;
  void onDestroy() override;
  void onAbort() override;

  void setPowerParam(uint32_t key, const void* value);
  int32_t runEffect(const KeloFenxGtrParams& params, const VImage* images);
  int32_t runTool(const KeloFenxGtrParams& params, const VImage* images);

  // Borrowed, so the context must outlive this object.
  FenxContext& context_;
  PowerLibrary library_;
  // Null until onCreate has succeeded, and again after onDestroy.
  void* power_ = nullptr;
};

}  // namespace kelo
