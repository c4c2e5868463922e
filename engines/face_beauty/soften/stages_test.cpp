/*
 * Checks which stages run on which pyramid level, and with what numbers, without touching a pixel.
 * A recorder takes the worker's place and turns each call into a short text, and the tests compare
 * the list of texts for several frame sizes and soften levels. A second test checks which skin
 * mask a level gets.
 */
#include "engines/face_beauty/soften/stages.h"

#include <gmock/gmock.h>

#include "engines/face_beauty/soften/parameters.h"

namespace kelo {
namespace {

// The stages look at their parameters only.
const BeautyFrame& anyFrame() {
  // Static, because the reference that is returned has to outlive the call.
  static const BeautySettings settings;
  static BeautyFindings findings;
  static const BeautyFrame frame = {.request = {{}, settings}, .findings = findings};
  return frame;
}

// Notes what is asked of it, level by level.
struct Recorder final : SoftenWorker {
  std::vector<std::string> calls;

  // The level follows the name directly and the details come after spaces: "alike", 1 and {8, 3,
  // 31, 90} become "alike1 8 3 31 90".
  Status note(const char* stage, int level, std::initializer_list<int> details = {}) {
    std::string call = stage + std::to_string(level);
    for (const int detail : details) call.append(1, ' ').append(std::to_string(detail));
    calls.push_back(call);
    return {};
  }
  Status sharpen(int level, const LevelWindow&, int strength) override { return note("sharpen", level, {strength}); }
  Status fadeBlackHeads(int level, const LevelWindow&, int percent) override {
    return note("black heads", level, {percent});
  }
  Status addTexture(int level, const LevelWindow&) override { return note("add", level); }
  // Left out of the notes, since it comes on every level but the coarsest whatever the parameters
  // say.
  Status update(int) override { return {}; }
  Status evenTexture(int level, const LevelWindow&) override { return note("texture", level); }
  Status evenSpots(int level, const LevelWindow&, int strength) override { return note("spots", level, {strength}); }
  Status correctColors(int level, const LevelWindow&) override { return note("colors", level); }
  Status filterNonLocal(int level, const LevelWindow&, const NonLocalMeans& how) override {
    return note("alike", level, {how.blockSize, how.radius, how.distanceScale, how.keep});
  }
  Status filterGuided(int level, const LevelWindow&, const GuidedFilter& how) override {
    // Turns eps back into the strength it was made from. The half rounds, as a float product just
    // under 80 would otherwise be cut to 79.
    return note("flat", level, {how.radius, how.factor, static_cast<int>(how.eps * 1e5f + 0.5f)});
  }
};

TEST(SoftenStages, eachPyramidLevelGetsItsOwn) {
  const auto stagesOf = [](int width, int height, int level) {
    SoftenFrame frame = {.beauty = anyFrame(), .param = softenParamOf(level, {}, width, height), .masks = {}};
    fitToFrame(frame.param, width, height);
    frame.param.bUsingDeBlackHead = true;
    Recorder recorder;
    // The whole frame is one band here.
    EXPECT_TRUE(runStages(frame, {}, {{0, 0, width, height}, width, height, frame.param.customPyramid}, recorder).ok());
    return recorder.calls;
  };
  using ::testing::ElementsAre;
  // Black heads come first and upwards, in the pass over details; the rest follows from coarse to
  // fine.
  EXPECT_THAT(stagesOf(4000, 3000, 100), ElementsAre("black heads1 50", "black heads2 90", "black heads3 50",
                                                     "spots3 100", "flat3 6 2 80", "flat0 12 4 90"));
  EXPECT_THAT(stagesOf(4000, 3000, 25),
              ElementsAre("black heads1 50", "black heads2 90", "black heads3 50", "flat4 6 2 15", "spots3 100",
                          "flat2 12 4 25", "alike1 8 3 31 90", "flat0 12 4 2"));
  // Level 2 is the coarsest here and has no details of its own to work on, so black heads are left
  // with level 1.
  EXPECT_THAT(stagesOf(1920, 1080, 100),
              ElementsAre("black heads1 50", "flat2 6 2 15", "flat1 6 2 40", "flat0 12 4 25"));
}

TEST(SoftenStages, theTwoFinestLevelsWorkOnTheFineMask) {
  // With two levels even the coarsest one uses the fine mask. Addresses are compared, so the masks
  // can stay empty.
  for (const int levels : {2, 3, 5}) {
    const SoftenFrame frame = {.beauty = anyFrame(), .param = {.customPyramid = levels}, .masks = {}};
    for (int i = 0; i < levels; ++i)
      EXPECT_EQ(&frame.skinMask(i), i < 2 ? frame.masks.skin.get() : frame.masks.coarseSkin.get()) << i;
  }
}

}  // namespace
}  // namespace kelo
