/*
 * Checks which priorities pass at each level, what a line looks like and how the checking macro
 * leaves a function. The level belongs to the one default debugger, so a test that changes it has
 * to put it back for the others.
 */
#include "fenx/base/log.h"

#include <gtest/gtest.h>

#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::LogCapture;

TEST(Log, levelDecidesWhichPrioritiesPrint) {
  const int32_t first = oqe::Default::getDebugger()->logLevel;
  EXPECT_EQ(first, 3);
  for (int32_t level : {0, 1, 2, 3, 4, 5}) {
    oqe::Default::getDebugger()->logLevel = level;
    // A new capture for each level, so that the counts don't add up. The five priorities run from
    // 2 to 6, which makes the number printed equal to the level: level 2 lets 5 and 6 through.
    LogCapture log;
    for (int32_t priority = kLogVerbose; priority <= kLogError; ++priority)
      oqe::Default::logger(priority, "OQE_FENX", "%d", priority);
    EXPECT_EQ(log.lines().size(), static_cast<size_t>(level)) << "level " << level;
  }
  oqe::Default::getDebugger()->logLevel = first;
}

TEST(Log, linesNameTheirPlaceAndEndInTime) {
  LogCapture log;
  FENX_LOG(Error, "unsupported key 0x%x", 0x1f);
  // The subtraction ties this line to the log call directly above; a line put between them breaks
  // the test.
  const std::string place = "[log_test.cpp:" + std::to_string(__LINE__ - 1) + "] ";
  FENX_LOG(Info, "%s", std::string(1500, 'x').c_str());
  ASSERT_EQ(log.lines().size(), 2u);
  EXPECT_EQ(log.lines()[0].tag, "OQE_FENX");
  EXPECT_EQ(log.lines()[0].priority, kLogError);
  EXPECT_EQ(log.lines()[0].text, place + "unsupported key 0x1f");
  // The buffer of 1024 bytes keeps one for the terminator, and the place in front counts towards
  // the 1023 as well.
  EXPECT_EQ(log.lines()[1].text.size(), 1023u);
}

int32_t half(int32_t number) {
  FENX_CHECK_OR_RETURN(number % 2 == 0 && number != 0, -1);
  return number / 2;
}

TEST(Log, failedChecksLeaveTheFunction) {
  LogCapture log;
  EXPECT_EQ(half(6), 3);
  EXPECT_TRUE(log.lines().empty());
  EXPECT_EQ(half(5), -1);
  // The condition's own % signs arrive unchanged, because the macro passes its text as an argument
  // and not as part of the format.
  EXPECT_EQ(log.count("check cond 'number % 2 == 0 && number != 0' failed!"), 1);
}

}  // namespace
}  // namespace kelo
