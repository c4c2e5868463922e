// Retouches faces with the face-beauty engine.
#pragma once

#include "engines/face_beauty/engine.h"
#include "fenx/beauty/beauty_module.h"

namespace kelo {

class BasicBeauty : public BeautyModule {
 public:
  static std::unique_ptr<BeautyModule> make(void* pool);
  explicit BasicBeauty(void* pool) : mEngine(pool) {}

  const char* name() const override { return "BasicBeauty"; }
  const char* dumpName() const override { return "beauty_basic"; }
  bool begin(Portrait& portrait) override;
  Status measure(Portrait& portrait) override;
  Status paint(Portrait& portrait) override;

 private:
  FaceBeautyEngine mEngine;
};

// What the caller's settings mean to the engine.
BeautySettings engineSettings(const KeloFenxBeautyParams& params);

}  // namespace kelo
