// How modules share a frame, with a table of modules that note their calls in place of the library's own.
#include <gmock/gmock.h>

#include <map>

#include "fenx/base/image_descriptor.h"
#include "fenx/beauty/beauty_algo.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

// Global, since BeautyAlgo makes the modules through plain functions that a test can't hand
// anything to.
std::vector<std::string> calls;
std::map<std::string, Status> results;  // of calls that don't succeed

// Notes the call before looking up its result, so calls that fail are in the list, too.
Status call(const std::string& name) {
  calls.push_back(name);
  const auto found = results.find(name);
  return found == results.end() ? Status() : found->second;
}

class FakeModule : public BeautyModule {
 public:
  explicit FakeModule(const char* name) : name_(name) {}

  const char* name() const override { return name_; }
  const char* dumpName() const override { return name_; }
  bool begin(PortraitFrame&) override { return call(name_ + std::string(" begins")).ok(); }
  Status measure(PortraitFrame& portrait) override {
    // Counts up a number that all modules of a frame share, so each learns how many measured
    // before it. The count rises even where the measuring then fails.
    findings_ = portrait.heads.count++;
    return call(name_ + std::string(" measures"));
  }
  Status paint(PortraitFrame&) override {
    return call(name_ + std::string(" paints over ") + std::to_string(findings_));
  }

 private:
  const char* name_;
  int findings_ = 0;  // of those before it
};

template <char kName>
std::unique_ptr<BeautyModule> make(void*) {
  // Static, one for each letter, because FakeModule keeps the pointer and not the text.
  static constexpr char kText[] = {kName, 0};
  return std::make_unique<FakeModule>(kText);
}

TEST(BeautyModules, allOfARoundMeasureBeforeTheFirstPaints) {
  testing::LogCapture log;
  testing::GuardedImage image(kPixelNV21, 16, 8);
  FenxContext context(nullptr);
  ASSERT_TRUE(context.acquireFaceBuffers().ok());
  BeautyAlgo algo(nullptr, context);
  const KeloFenxCreateParam create = {.ability = kKFABasicBeauty | kKFAShape};
  ASSERT_TRUE(algo.create(&create).ok());
  const KeloFenxBeautyParams settings = {};
  KeloFenxProcParam frame = {.srcImg = VImage2VImageF(*image), .beautyParams = &settings};
  frame.dstImg = frame.srcImg;
  const auto run = [&] {
    calls.clear();
    EXPECT_TRUE(algo.init(&frame).ok());
    const Status status = algo.process(&frame);
    EXPECT_TRUE(algo.deinit().ok());
    return status;
  };
  EXPECT_TRUE(run().ok());
  // a has a round to itself and paints before b measures. b and c share a round, so both measure
  // before either paints. d stays out, as its ability wasn't asked for.
  EXPECT_THAT(calls, ElementsAre("a begins", "b begins", "c begins", "a measures", "a paints over 0", "b measures",
                                 "c measures", "b paints over 1", "c paints over 2"));

  // A module that declines at the beginning or fails to measure isn't painted, and the frame still
  // succeeds. c paints over 1, as only b measured before it.
  results = {{"a begins", Cause::kInvalid}, {"b measures", Cause::kFailed}};
  EXPECT_TRUE(run().ok());
  EXPECT_THAT(calls, ElementsAre("a begins", "b begins", "c begins", "b measures", "c measures", "c paints over 1"));
  EXPECT_EQ(log.count("b init failed, ret=2"), 1);

  // A failed paint decides the status of the frame, but later modules still get their turn.
  results = {{"a paints over 0", Cause::kNoMemory}};
  EXPECT_EQ(run(), Status(Cause::kNoMemory));
  EXPECT_EQ(calls.back(), "c paints over 2");
}

}  // namespace

// Rounds and abilities are chosen for the test above: one module alone, two that share a round,
// and one that must not be called.
std::span<const BeautyModuleKind> beautyModules() {
  static constexpr BeautyModuleKind kModules[] = {{kRetouchRound, kKFABasicBeauty, make<'a'>},
                                                  {kMakeoverRound, kKFAShape, make<'b'>},
                                                  {kMakeoverRound, kKFAShape, make<'c'>},
                                                  {kMakeoverRound, kKFAMakeup, make<'d'>}};
  return kModules;
}

}  // namespace kelo
