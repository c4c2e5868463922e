/*
 * Checks saturate() at and beyond the limits of its targets.
 */
#include "imagelib/base/saturate.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(Saturate, keepsEveryFloatInRange) {
  EXPECT_EQ(saturate<uint8_t>(-3.0f), 0);
  EXPECT_EQ(saturate<uint8_t>(255.9f), 255);
  // 3e9 exceeds 2147483647, so the cast alone would be undefined; the limit is returned instead.
  EXPECT_EQ(saturate<int32_t>(3e9f), INT32_MAX);
  EXPECT_EQ(saturate<int32_t>(-3e9f), INT32_MIN);
  EXPECT_EQ(saturate<int16_t>(-1.9), -1);
  EXPECT_EQ(saturate<int32_t>(std::numeric_limits<float>::quiet_NaN()), 0);
}

}  // namespace
}  // namespace kelo
