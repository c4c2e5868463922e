/*
 * Uses one sample at each value from 50 to 149, so that the expected figures can be counted by
 * hand.
 */
#include "imagelib/base/histogram.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(Histogram, countsFromBothEnds) {
  Histogram histogram;
  EXPECT_EQ(histogram.fromBelow(0.5, 200), 200);
  for (int value = 50; value < 150; ++value) histogram.add(static_cast<uint8_t>(value));
  // The lowest 15 of the 100 samples are 50 to 64.
  EXPECT_EQ(histogram.fromBelow(0.15), 64);
  EXPECT_EQ(histogram.fromAbove(0.05), 145);
  EXPECT_EQ(histogram.fromBelow(0.001), 50) << "at least one sample";
  EXPECT_EQ(histogram.median(), 99);
  // The sum 9950 over 100 samples is 99.5, cut to 99.
  EXPECT_EQ(histogram.mean(), 99);
  EXPECT_NEAR(histogram.entropy(), 2, 0.001);
}

}  // namespace
}  // namespace kelo
