// The makeup engine as its callers use it, on the drawn portrait.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "engines/face_makeup/samples/drawn_makeup.h"
#include "kelo/face_makeup.h"
#include "testing/portrait.h"

namespace kelo::testing {

using Level = int32_t MakeupParam::*;

class TestEngine {
 public:
  explicit TestEngine(bool isVideo = false) { EXPECT_EQ(KELOFM_CreateMakeupEngine(&engine_, isVideo), kOk); }
  explicit TestEngine(MakeupEngine* made) : engine_(made) {}
  ~TestEngine() { KELOFM_ReleaseMakeupEngine(engine_); }
  operator MakeupEngine*() const { return engine_; }

  // An iris with its clip.
  int64_t take(MakeupTemplateType type) {
    if (type == kMakeupIris) (void)take(kMakeupIrisClip);
    DrawnMakeup makeup(type);
    return KELOFM_UpdateMakeupTemplate(engine_, makeup.templates().data(), size(makeup));
  }
  void wish(Level level, int value, int face = -1) {
    MakeupParam param = {};
    param.*level = value;
    EXPECT_EQ(KELOFM_SetParam(engine_, &param, face), kOk);
  }
  // One kind of makeup, as strong as it may be.
  void wear(MakeupTemplateType type, Level level) {
    EXPECT_EQ(take(type), kOk);
    wish(level, 100);
  }
  // The changes of luma, one byte a pixel.
  std::vector<int> paint(Portrait& portrait) {
    const VOUTLINES outlines = portrait.outlines();
    GuardedImage before = portrait.nv21(), after = portrait.nv21();
    VImage target = *after;
    EXPECT_EQ(KELOFM_PreMakeup(engine_, &*before, &outlines), kOk);
    EXPECT_EQ(KELOFM_RunMakeup(engine_, &*before, &target), kOk);
    std::vector<int> changes;
    for (int y = 0; y < target.i32Height; ++y)
      for (int x = 0; x < target.i32Width; ++x)
        changes.push_back(std::abs(plane(target).row(y)[x] - plane(*before).row(y)[x]));
    return changes;
  }

  // What renderers get, in the engine's memory.
  MakeupDeformOutput output() const {
    MakeupDeformOutput output;
    EXPECT_EQ(KELOFM_GetDeformOutputArray(engine_, &output), kOk);
    return output;
  }

  static uint32_t size(DrawnMakeup& makeup) { return static_cast<uint32_t>(makeup.templates().size()); }

 private:
  MakeupEngine* engine_ = nullptr;
};

inline int64_t sum(const std::vector<int>& changes, const std::function<bool(size_t)>& counts) {
  int64_t total = 0;
  for (size_t i = 0; i < changes.size(); ++i) total += counts(i) ? changes[i] : 0;
  return total;
}
inline int64_t sum(const std::vector<int>& changes) {
  return sum(changes, [](size_t) { return true; });
}
// What `sum` counts: the pixels that a mask covers.
inline auto in(const OwnedBlock& mask, int from = 255) {
  return [&mask, from](size_t i) {
    const auto width = static_cast<size_t>(mask->i32Width);
    return plane(*mask).row(static_cast<int>(i / width))[i % width] >= from;
  };
}

}  // namespace kelo::testing
