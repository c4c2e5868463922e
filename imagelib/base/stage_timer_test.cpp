/*
 * Checks the logged text, the mean and the moment of logging.
 */
#include "imagelib/base/stage_timer.h"

#include <gtest/gtest.h>

#include "testing/log_capture.h"

namespace kelo {
namespace {

TEST(StageTimer, logsEachRunWithTheMeanOfAll) {
  StageTotal total("blur");
  testing::LogCapture log;
  total.add(imageLog, 10);
  total.add(imageLog, 20);
  // The label is padded to 40 characters; the mean is (10 + 20) / 2.
  EXPECT_EQ(log.count("blur                                     time:   20.000 ms avg 15.000 ms"), 1);

  log.clear();
  for (int run = 0; run < 3; ++run) {
    KELO_TIME_STAGE(imageLog, "sharpen");
    // The timer logs when the loop body ends, so only earlier runs count here.
    EXPECT_EQ(log.count("sharpen"), run) << "not before its end";
  }
  EXPECT_EQ(log.count("sharpen"), 3);
}

}  // namespace
}  // namespace kelo
