/*
 * Checks the life cycle of algorithm objects with a derived class that does no work but notes
 * which hooks ran. The tests cover each operation in each state, failures that must not change the
 * state, and a frame begun by an earlier stage. The fixture holds zeroed parameters, as only their
 * addresses matter here.
 */
#include "fenx/base/algo_interface.h"

#include <gmock/gmock.h>

#include <functional>

#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

class Recorder : public AlgoInterface {
 public:
  Recorder() : AlgoInterface(nullptr, "test", "Recorder") {}
  // Runs the remaining hooks while calls and result still exist.
  ~Recorder() override { shutDown(); }

  std::vector<std::string> calls;
  Status result;  // of the next call

 private:
  Status call(const char* name) {
    calls.push_back(name);
    // Hands out the prepared result once and goes back to success, so a test sets up one failure
    // at a time. Hooks without a return value use it up too.
    return std::exchange(result, Status());
  }
  Status onCreate(const KeloFenxCreateParam*) override { return call("create"); }
  Status onInit(const KeloFenxProcParam*) override { return call("init"); }
  Status onProcess(KeloFenxProcParam*) override { return call("process"); }
  void onDeinit() override { (void)call("deinit"); }
  Status onSparseDepth(const KeloFenxSparseDepthParam&) override { return call("depth"); }
  Status onPreProcess(const KeloFenxPreProcParam&) override { return call("preProcess"); }
  void onDestroy() override { (void)call("destroy"); }
  void onAbort() override { (void)call("abort"); }
};

class AlgoInterfaceTest : public ::testing::Test {
 protected:
  // Takes a new object to the state by the real operations, so it relies on create, init and
  // deinit working. The object has to start out destroyed.
  void reach(Recorder& algo, ObjectState state) {
    if (state == kASDestroyed) return;
    EXPECT_TRUE(algo.create(&create_).ok());
    if (state == kASCreated) return;
    EXPECT_TRUE(algo.init(&frame_).ok());
    const Status last = state == kASDeinited ? algo.deinit() : Status();
    EXPECT_TRUE(last.ok());
  }

  testing::LogCapture log_;
  KeloFenxCreateParam create_ = {};
  KeloFenxProcParam frame_ = {};
  KeloFenxSparseDepthParam depth_ = {};
  KeloFenxPreProcParam preProc_ = {};
};

TEST_F(AlgoInterfaceTest, eachStateAllowsItsOperations) {
  struct Operation {
    const char* name;
    std::function<Status(Recorder&)> run;
    // In the states of works the hook runs. In those of doesNothing the call succeeds without it,
    // as when deinit is repeated. Any state in neither list has to give kWrongState.
    std::vector<ObjectState> works, doesNothing;
  };
  const Operation operations[] = {
      {"create", [&](Recorder& algo) { return algo.create(&create_); }, {kASDestroyed}, {}},
      {"init", [&](Recorder& algo) { return algo.init(&frame_); }, {kASCreated, kASDeinited}, {}},
      {"depth", [&](Recorder& algo) { return algo.doSparseDepth(depth_); }, {kASInited}, {}},
      {"preProcess",
       [&](Recorder& algo) { return algo.doPreProcess(preProc_); },
       {kASCreated, kASInited, kASDeinited},
       {}},
      {"process", [&](Recorder& algo) { return algo.process(&frame_); }, {kASInited}, {}},
      {"abort", [&](Recorder& algo) { return algo.abort(); }, {kASInited}, {}},
      {"deinit", [&](Recorder& algo) { return algo.deinit(); }, {kASInited}, {kASDeinited}},
      {"destroy", [&](Recorder& algo) { return algo.destroy(); }, {kASCreated, kASDeinited}, {kASDestroyed}}};
  for (const Operation& operation : operations)
    for (const ObjectState state : {kASCreated, kASInited, kASDeinited, kASDestroyed}) {
      SCOPED_TRACE(std::string(operation.name) + " in state " + std::to_string(state));
      // A new object for each of the 32 pairs of operation and state, so that none inherits a
      // state from the one before.
      Recorder algo;
      reach(algo, state);
      // Drops what reach itself has caused, leaving only the hook under test.
      algo.calls.clear();
      const bool works = std::ranges::count(operation.works, state);
      const bool allowed = works || std::ranges::count(operation.doesNothing, state);
      EXPECT_EQ(operation.run(algo), Status(allowed ? Cause::kNone : Cause::kWrongState));
      EXPECT_EQ(algo.calls, works ? std::vector<std::string>{operation.name} : std::vector<std::string>());
    }
}

TEST_F(AlgoInterfaceTest, aFailedOperationLeavesTheStateAsItWas) {
  Recorder algo;
  algo.result = Cause::kNoMemory;
  EXPECT_EQ(algo.create(&create_), Status(Cause::kNoMemory));
  // Create works here only if the failed one has left the object destroyed. In the same way, the
  // second init below needs the object to be still created.
  reach(algo, kASCreated);
  algo.result = Cause::kInvalid;
  EXPECT_EQ(algo.init(&frame_), Status(Cause::kInvalid));
  EXPECT_TRUE(algo.init(&frame_).ok());
}

TEST_F(AlgoInterfaceTest, aFrameThatAStageHasBegunGoesOn) {
  Recorder algo;
  reach(algo, kASInited);
  EXPECT_FALSE(algo.awaitsFrame());
  EXPECT_TRUE(algo.doSparseDepth(depth_).ok());
  EXPECT_TRUE(algo.awaitsFrame());
  algo.calls.clear();
  // The object is inited already, so this init succeeds without its hook, and "init" is missing
  // from the calls expected below.
  EXPECT_TRUE(algo.init(&frame_).ok());
  EXPECT_TRUE(algo.process(&frame_).ok());
  EXPECT_TRUE(algo.deinit().ok());
  EXPECT_THAT(algo.calls, ElementsAre("process", "deinit"));
  // Deinit has ended the frame, so the next init would run its hook again.
  EXPECT_FALSE(algo.awaitsFrame());
}

}  // namespace
}  // namespace kelo
