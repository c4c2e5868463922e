// An engine that a test can look into.
#pragma once

#include "engines/face_beauty/process.h"

namespace kelo::testing {

class TestEngine {
 public:
  explicit TestEngine(void* pool = nullptr) { OZKFB_CreateEngine_EXT(&engine_, pool, 0); }
  ~TestEngine() { OZKFB_ReleaseEngine(engine_); }
  TestEngine(const TestEngine&) = delete;
  TestEngine& operator=(const TestEngine&) = delete;

  FaceBeautyEngine* get() const { return engine_; }
  // What the features get to see.
  BeautyFrame frame() const { return frameOf(*engine_); }

 private:
  FaceBeautyEngine* engine_ = nullptr;
};

}  // namespace kelo::testing
