/*
 * Compares the float resize with a slow reference that works out each target sample by itself,
 * from random sources of 13 x 11.
 */
#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "imagelib/filters/testing/slow_float_filters.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

using testing::enlarged;
using testing::GuardedBlock;
using testing::randomBlock;

TEST(FloatResize, blendsTheFourNeighbours) {
  std::mt19937 random(1);
  // Sizes shrink and grow in each direction; 1 x 1 reads the middle sample (6, 5), and 13 x 11
  // takes the path that only copies.
  for (const auto& [width, height] : {std::pair{8, 5}, {4, 9}, {31, 2}, {1, 1}, {13, 11}}) {
    GuardedBlock<float> source = randomBlock(13, 11, random), target(width, height);
    ASSERT_EQ(_Resize_Bilinear_F32_neon(nullptr, source.get(), target.get()), kOk);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        ASSERT_NEAR(target.at(x, y), enlarged(source.plane(), x, y, width, height), 1e-3) << x << ", " << y;
    EXPECT_TRUE(target.intact());
  }
}

}  // namespace
}  // namespace kelo
