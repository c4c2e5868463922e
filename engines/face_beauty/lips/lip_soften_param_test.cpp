/*
 * Checks the mixed values against fixed numbers, the way through JSON and back, and what a partial
 * or bad document leaves of a record.
 */
#include "engines/face_beauty/lips/lip_soften_param.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(LipSoftenParam, isMixedForALevel) {
  // At level 1 the mild strength 60 becomes 60 / 50 = 1, while 20 and the guide's 4 are rounded
  // down to 0. The noise moves only in the last two cases.
  const struct {
    int level;
    std::array<int, 3> strength, noise;
    int guide;
  } cases[] = {{1, {0, 0, 1}, {0, 70, 40}, 0},
               {25, {0, 10, 30}, {0, 70, 40}, 2},
               {50, {0, 20, 60}, {0, 70, 40}, 4},
               {75, {0, 55, 70}, {0, 80, 35}, 27},
               {100, {0, 90, 80}, {0, 90, 30}, 50}};
  for (const auto& [level, strength, noise, guide] : cases) {
    SCOPED_TRACE(level);
    const LipSoftenParam param = lipSoftenParamFor(level);
    EXPECT_EQ(param.currentPyNum, 3);
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(param.NLLevel[i], strength[i]);
      EXPECT_EQ(param.NLNoiseLevel[i], noise[i]);
    }
    EXPECT_EQ(param.guideLevel[0], guide);
  }
}

TEST(LipSoftenParam, isReadAsItWasWritten) {
  const LipSoftenParam built = lipSoftenParamFor(75);
  EXPECT_TRUE(built.bDeLipWrinkles);
  // It starts with no levels, so it can equal the other only if the text holds the count and the
  // lists.
  LipSoftenParam read;
  EXPECT_TRUE(readLipSoftenParam(lipSoftenParamToJson(built).c_str(), read).ok());
  EXPECT_TRUE(read == built);
}

TEST(LipSoftenParam, leavesOutListsOfAnotherLength) {
  LipSoftenParam param = lipSoftenParamFor(50), expected = param;
  // The text spells this key "guidelevel" and it is read all the same: keys match without regard
  // to case. Names of filters don't, as "nl_8" shows in the next test.
  expected.guideLevel = {7, 8, 9};
  const char* text =
      R"({"lipSoften": {"NLFilterType": ["none"], "NLLevel": [1, 2], "guideRadius": [1, 2, 3, 4], "guidelevel": [7, 8, 9]}})";
  EXPECT_TRUE(readLipSoftenParam(text, param).ok());
  EXPECT_TRUE(param == expected);
}

TEST(LipSoftenParam, staysAfterABadDocument) {
  LipSoftenParam param = {.currentPyNum = 2};
  // The last document fails only after its count of 1 has passed the check, so a 2 that stays
  // shows that nothing half read gets into the record.
  for (const char* text : {"", "{}", R"({"lipSoften": {"currentPyNum": 6}})", R"({"lipSoften": {"currentPyNum": 0}})",
                           R"({"lipSoften": {"currentPyNum": 1, "NLFilterType": ["nl_8"]}})"}) {
    EXPECT_EQ(readLipSoftenParam(text, param), Status(Cause::kInvalid)) << text;
    EXPECT_EQ(param.currentPyNum, 2);
  }
}

}  // namespace
}  // namespace kelo
