// The beauty ability: runs its modules on a frame, then the skin tone.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "fenx/base/algo_interface.h"
#include "fenx/base/fenx_context.h"
#include "fenx/base/frame_steps.h"
#include "fenx/beauty/beauty_module.h"
#include "fenx/beauty/settings_file.h"

namespace kelo {

// onCreate() fills rounds_ for the abilities asked for, onProcess() runs them on each frame, and
// onDestroy() drops them. The context is only referred to and has to outlive this object.
class BeautyAlgo : public AlgoInterface {
 public:
  BeautyAlgo(void* allocator, FenxContext& context)
      : AlgoInterface(allocator, "fenx_beauty", "BeautyAlgo"), context_(context) {}

 private:
  Status onCreate(const KeloFenxCreateParam* param) override;
  Status onProcess(KeloFenxProcParam* param) override;
  // Only the modules go; the tables, the reconstruction and the look stay as members.
  void onDestroy() override { rounds_ = {}; }

  Status retouch(const VImage& frame, const KeloFenxBeautyParams& params);
  void runModules(Picture& picture, const KeloFenxBeautyParams& params, FrameSteps& steps);
  void runRound(std::span<BeautyModule* const> modules, PortraitFrame& portrait, FrameSteps& steps) const;
  Status processLUT(Picture& picture, const KeloFenxBeautyParams& params);
  void dump(const char* name, Picture& picture) const;

  FenxContext& context_;
  // In the order of work: round after round, and in each as beautyModules() lists them.
  std::array<std::vector<std::unique_ptr<BeautyModule>>, kBeautyRounds> rounds_;
  SettingsFile lut_;  // the skin tone's tables
  FaceReconstruct reconstruct_;
  MakeupLook look_;
};

}  // namespace kelo
