/*
 * Reduces random NV21 images by five factors and compares each sample of the three planes with the
 * source samples it comes from. The call returns 0 even where it does nothing, so the comparisons
 * and the guard check carry the test.
 */
#include "kelo/resize.h"

#include <gtest/gtest.h>

#include <random>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// Reducing by 8, whole groups of 8 columns take the means of two samples in the middle of their block.
TEST(PlanesFromNV21, pickOneSampleOfEachBlock) {
  std::mt19937 random(4);
  for (const int step : {1, 2, 3, 4, 8}) {
    SCOPED_TRACE(step);
    GuardedImage source(kPixelNV21, 12 * step, 4 * step), target(kPixelYUV444, 12, 4, 3);
    EXPECT_EQ(VImgResize_nv212yuv_opt(nullptr, source.fillRandom(random).get(), target.get()), 0);
    for (int y = 0; y < 4; ++y)
      for (int x = 0; x < 12; ++x) {
        // Of 12 columns only the first 8 make a whole group; the other 4 take single samples even
        // at step 8.
        const bool isMean = step == 8 && x < 8;
        const uint8_t* luma = plane(*source).row(y * step + (step == 8 ? 3 : 0)) + x * step + 3 * isMean;
        // x * step / 2 * 2 rounds down to the start of a pair: x = 1 at step 3 gives 2.
        const uint8_t* pair = plane(*source, 1).row(y * step / 2 + (step == 8)) + x * step / 2 * 2 + 2 * isMean;
        const auto mean = [&](int a, int b) { return isMean ? (a + b + 1) / 2 : a; };
        EXPECT_EQ(plane(*target, 0).row(y)[x], mean(luma[0], luma[1])) << x << ", " << y;
        EXPECT_EQ(plane(*target, 1).row(y)[x], mean(pair[1], pair[3])) << x << ", " << y;
        EXPECT_EQ(plane(*target, 2).row(y)[x], mean(pair[0], pair[2])) << x << ", " << y;
      }
    EXPECT_TRUE(target.intact());
  }
}

}  // namespace
}  // namespace kelo
