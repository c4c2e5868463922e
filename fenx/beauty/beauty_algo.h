// The beauty ability: runs its modules on a frame, then the skin tone.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "fenx/base/algo_interface.h"
#include "fenx/base/fenx_context.h"
#include "fenx/beauty/beauty_module.h"

namespace kelo {

class BeautyAlgo : public AlgoInterface {
 public:
  BeautyAlgo(void* allocator, FenxContext& context) : AlgoInterface(allocator, "fenx_beauty"), mContext(context) {}

  int32_t create(const KeloFenxCreateParam* param) override;
  int32_t init(const KeloFenxProcParam* param) override;
  int32_t process(KeloFenxProcParam* param) override;
  int32_t deinit() override;
  int32_t destroy() override;

 private:
  void runModules(const VImageF& frame, const KeloFenxBeautyParams& params);
  int32_t processLUT(const VImageF& frame, const KeloFenxBeautyParams& params);

  FenxContext& mContext;
  std::vector<std::unique_ptr<BeautyModuleBase>> mModules;
  std::unique_ptr<BeautyInitParam> mInitParam;  // kept between frames for its arrays

  // The skin tone's tables, read again only when a frame names another file.
  std::string mLutPath;
  std::unique_ptr<oqe::FileReader> mLut;
};

}  // namespace kelo
