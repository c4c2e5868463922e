// Runs the face-beauty engine on a frame.
#pragma once

#include "fenx/beauty/beauty_module.h"

namespace kelo {

class BasicBeauty : public BeautyModuleBase {
 public:
  static std::unique_ptr<BeautyModuleBase> make(void* pool);
  explicit BasicBeauty(FaceBeautyEngine* engine) : mEngine(engine) {}
  ~BasicBeauty() override;

  const char* name() const override { return "BasicBeauty"; }
  bool isWanted(const KeloFenxBeautyParams& params, int faceNum) const override;
  int32_t init(const BeautyInitParam& param) override;
  int32_t process(const BeautyProcParam& param) override;

 private:
  FaceBeautyEngine* mEngine;
};

}  // namespace kelo
