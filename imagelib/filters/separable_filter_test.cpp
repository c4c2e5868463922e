/*
 * Checks the filter against the plain two-dimensional sum: at each pixel, products of two taps
 * weigh the samples inside the plane, and the result is divided by the weights that took part.
 */
#include <gtest/gtest.h>

#include <vector>

#include "imagelib/base/result.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(SeparableFilter, weighsWhatLiesInside) {
  std::mt19937 random(4);
  // Even lengths and lopsided values show which sample each tap meets. Nine taps over 7 rows leave
  // the window of row 3 cut at both ends.
  for (const std::vector<float>& kernel :
       {std::vector<float>{1, 2, 1}, {1, 1}, {1, 3, 5, 2}, {1, 2, 3, 4, 5, 6, 7, 8, 9}}) {
    SCOPED_TRACE(::testing::Message() << kernel.size() << " taps");
    GuardedBlock<uint8_t> source(13, 7), out(13, 7);
    testing::fillRandom(source.plane(), random);
    const int taps = static_cast<int>(kernel.size()), radius = taps / 2;
    ASSERT_EQ(VBlkFilter(nullptr, source.get(), out.get(), kernel.data(), taps), kOk);
    for (int y = 0; y < 7; ++y)
      for (int x = 0; x < 13; ++x) {
        double sum = 0, weight = 0;
        for (int j = 0; j < taps; ++j)
          for (int i = 0; i < taps; ++i) {
            const int column = x - radius + i, row = y - radius + j;
            if (column < 0 || column >= 13 || row < 0 || row >= 7) continue;
            weight += kernel[i] * kernel[j];
            sum += kernel[i] * kernel[j] * source.at(column, row);
          }
        // Rounding to a byte costs up to 0.5; the rest allows for float error.
        ASSERT_NEAR(out.at(x, y), sum / weight, 0.501) << x << ", " << y;
      }
    EXPECT_TRUE(out.intact());
    EXPECT_EQ(VBlkFilter(nullptr, source.get(), out.get(), kernel.data(), 0), kInvalidValue);
  }
}

}  // namespace
}  // namespace kelo
