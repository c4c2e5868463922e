// Retouches faces with the face-beauty engine.
#pragma once

#include "engines/face_beauty/engine.h"
#include "fenx/beauty/beauty_module.h"

namespace kelo {

class BasicBeauty : public BeautyModule {
 public:
  static std::unique_ptr<BeautyModule> make(void* pool);
  explicit BasicBeauty(void* pool) : engine_(pool) {}

  const char* name() const override { return "BasicBeauty"; }
  const char* dumpName() const override { return "beauty_basic"; }
  bool begin(PortraitFrame& portrait) override;
  Status measure(PortraitFrame& portrait) override;
  Status paint(PortraitFrame& portrait) override;

 private:
  FaceBeautyEngine engine_;
};

// What the caller's settings mean to the engine.
BeautySettings engineSettings(const KeloFenxBeautyParams& params);

}  // namespace kelo
