/*
 * Compares the box means with a slow reference that computes each window by itself. It covers both
 * border rules, several radii and a block computed in two stripes.
 */
#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "imagelib/filters/testing/slow_float_filters.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::randomBlock;
using testing::windowMean;

TEST(FloatBlur, mirrorsBeyondEveryEdge) {
  std::mt19937 random(2);
  GuardedBlock<float> source = randomBlock(7, 6, random), target(7, 6);
  const auto expectMeans = [&](int radius, Border border) {
    for (int y = 0; y < 6; ++y)
      for (int x = 0; x < 7; ++x)
        EXPECT_NEAR(target.at(x, y), windowMean(source.plane(), x, y, radius, border), 1e-3) << x << ", " << y;
    EXPECT_TRUE(target.intact());
  };
  // Radius 5 makes a window of 11 x 11 on a block of 7 x 6, so it reaches past both ends at once.
  // Radius 0 must return the source.
  for (const int radius : {0, 1, 2, 5}) {  // the last is wider than half the block
    SCOPED_TRACE(radius);
    ASSERT_EQ(_BoxBlurGrayRowsf32(nullptr, source.get(), target.get(), radius, 0, 3), kOk);
    // Starts at row 3 in a call of its own, so a seam between the stripes would show up in the
    // comparison.
    ASSERT_EQ(_BoxBlurGrayRowsf32(nullptr, source.get(), target.get(), radius, 3, 6), kOk);
    expectMeans(radius, Border::kMirroredTwice);
  }
  ASSERT_EQ(_vSmoothf32Radius1(nullptr, source.get(), target.get()), kOk);
  expectMeans(1, Border::kMirrored);
}

}  // namespace
}  // namespace kelo
