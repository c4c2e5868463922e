/*
 * Tests the state rules of FenxApp on top of the fake algorithm objects. The handle is created
 * with the background blur alone, so the recorded calls begin with fenx_bokeh. A test takes its
 * own FenxApp to a state with reach(), clears the recorded calls where it is going to examine
 * them, and then runs the operation in question.
 */
#include "fenx/fenx_app.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "fenx/testing/fake_algos.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::LogCapture;

class FenxAppTest : public ::testing::Test {
 protected:
  FenxAppTest() {
    // The fakes write through this pointer, so it is set before any create(). Tests keep their
    // FenxApp in the body: its destructor may still call the fakes and has to run before algos_
    // goes.
    testing::fakeAlgos = &algos_;
    create_.ability = kKFABokehMask;
    // All four images are one picture, so process() finds source and destination the same and
    // works in place.
    for (VImageF* image : {&frame_.srcImg, &frame_.dstImg, &depth_.mainImage, &depth_.auxImage})
      *image = VImage2VImageF(*picture_);
  }

  // Takes a new object to a state.
  void reach(FenxApp& app, ObjectState state) {
    // Walks through the states in order, from an object in kASDestroyed. A failed ASSERT leaves
    // this function but not the test.
    if (state == kASDestroyed) return;
    ASSERT_TRUE(app.create(create_, {}).ok());
    if (state == kASCreated) return;
    ASSERT_TRUE(app.init({}).ok());
    const Status last = state == kASDeinited ? app.deinit() : Status();
    ASSERT_TRUE(last.ok());
  }

  LogCapture log_;
  testing::FakeAlgos algos_;
  GuardedImage picture_{kPixelNV21, 16, 8};
  KeloFenxCreateParam create_ = {};
  KeloFenxProcParam frame_ = {};
  KeloFenxPreProcParam preProc_ = {sizeof preProc_, kFenxStagePreProc};
  KeloFenxSparseDepthParam depth_ = {sizeof depth_, kFenxStageSparseDepth};
};

// Nine operations in four states make 36 cases, with a new object for each so that none inherits a
// state.
TEST_F(FenxAppTest, eachStateAllowsItsOperations) {
  struct Operation {
    const char* name;
    std::function<Status(FenxApp&)> run;
    std::vector<ObjectState> allowed;
    const char* condition;
  };
  const Operation operations[] = {
      {"create", [&](FenxApp& app) { return app.create(create_, {}); }, {kASDestroyed}, "mState == kASDestroyed"},
      {"setParam",
       [&](FenxApp& app) { return app.setParam(kFenxKeyVisionResults, ""); },
       {kASCreated, kASInited},
       "mState == kASCreated || mState == kASInited"},
      {"init", [&](FenxApp& app) { return app.init({}); }, {kASCreated}, "mState == kASCreated"},
      {"pre-process",
       [&](FenxApp& app) { return app.runStage(kFenxStagePreProc, &preProc_); },
       {kASInited},
       "mState == kASInited"},
      {"sparse depth",
       [&](FenxApp& app) { return app.runStage(kFenxStageSparseDepth, &depth_); },
       {kASInited},
       "mState == kASInited"},
      {"process", [&](FenxApp& app) { return app.process(frame_); }, {kASInited}, "mState == kASInited"},
      {"abort", [&](FenxApp& app) { return app.abort(); }, {kASInited}, "mState == kASInited"},
      {"deinit", [&](FenxApp& app) { return app.deinit(); }, {kASInited}, "mState == kASInited"},
      {"destroy",
       [&](FenxApp& app) { return app.destroy(); },
       {kASCreated, kASDeinited},
       "mState == kASDeinited || mState == kASCreated"},
  };
  for (const Operation& operation : operations)
    for (const ObjectState state : {kASCreated, kASInited, kASDeinited, kASDestroyed}) {
      SCOPED_TRACE(std::string(operation.name) + " in state " + std::to_string(state));
      FenxApp app;
      reach(app, state);
      // Drops what reach() caused, so that the counts below belong to the operation alone.
      log_.clear();
      algos_.calls.clear();
      const bool allowed = std::ranges::count(operation.allowed, state);
      EXPECT_EQ(operation.run(app), Status(allowed ? Cause::kNone : Cause::kWrongState));
      // A refusal writes one line and reaches no fake; an allowed operation adds no line that is
      // counted here. The two checks after this one look only at refusals.
      EXPECT_EQ(log_.count("[fenx_app.cpp:"), !allowed);
      EXPECT_TRUE(allowed || log_.count(std::string("check cond '") + operation.condition + "' failed!") == 1);
      EXPECT_TRUE(allowed || algos_.calls.empty());
    }
}

TEST_F(FenxAppTest, anObjectIsCreatedAgainAfterDestroy) {
  FenxApp app;
  for (int i = 0; i < 2; ++i) {
    // The second round works only if destroy() has led back to kASDestroyed, where create() is
    // allowed.
    reach(app, kASDeinited);
    EXPECT_EQ(app.init({}), Status(Cause::kWrongState));
    EXPECT_TRUE(app.destroy().ok());
  }
}

TEST_F(FenxAppTest, stagesCheckTheirRecord) {
  FenxApp app;
  reach(app, kASInited);
  EXPECT_EQ(app.runStage(0x3000, &preProc_), Status(Cause::kUnsupported));

  // The record has 8 bytes, so 7 is the largest size that must be refused.
  --preProc_.size;
  EXPECT_EQ(app.runStage(kFenxStagePreProc, &preProc_), Status(Cause::kInvalid));
  EXPECT_EQ(log_.count("param size mismatch, expect >= 8, got 7"), 1);

  // Passes once as it is, so that the failures after it come from the one field that is changed
  // each time.
  EXPECT_TRUE(app.runStage(kFenxStageSparseDepth, &depth_).ok());
  --depth_.size;
  EXPECT_EQ(app.runStage(kFenxStageSparseDepth, &depth_), Status(Cause::kInvalid));
  ++depth_.size;
  depth_.stage = kFenxStagePreProc;
  EXPECT_EQ(app.runStage(kFenxStageSparseDepth, &depth_), Status(Cause::kInvalid));
  EXPECT_EQ(log_.count("stage error, expect stage: 0x1000, param->stage: 0x2000"), 1);
  depth_.stage = kFenxStageSparseDepth;
  depth_.auxImage.data[0] = nullptr;
  EXPECT_EQ(app.runStage(kFenxStageSparseDepth, &depth_), Status(Cause::kInvalid));
}

TEST_F(FenxAppTest, eachDepthStageBeginsAFrameAnew) {
  for (const bool frameComes : {true, false}) {
    SCOPED_TRACE(frameComes);
    FenxApp app;
    reach(app, kASInited);
    algos_.calls.clear();
    // The second capture finds the first still waiting for its frame, and closes it before its own
    // init.
    for (int capture = 0; capture < 2; ++capture) EXPECT_TRUE(app.runStage(kFenxStageSparseDepth, &depth_).ok());
    EXPECT_THAT(algos_.calls, ::testing::ElementsAre("fenx_bokeh.init", "fenx_bokeh.doSparseDepth", "fenx_bokeh.deinit",
                                                     "fenx_bokeh.init", "fenx_bokeh.doSparseDepth"));
    const Status frame = frameComes ? app.process(frame_) : Status();
    EXPECT_TRUE(frame.ok());
    algos_.calls.clear();
    EXPECT_TRUE(app.deinit().ok());
    // A frame has closed the object already, so the expected count is 0 with a frame and 1
    // without.
    EXPECT_EQ(std::ranges::count(algos_.calls, "fenx_bokeh.deinit"), !frameComes);
  }
}

}  // namespace
}  // namespace kelo
