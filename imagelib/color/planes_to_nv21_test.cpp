/*
 * Compares the merging of three colour planes into NV21 with the exact formulas of slow_colors.h,
 * on random pixels.
 */
#include <gtest/gtest.h>

#include "imagelib/color/testing/slow_colors.h"
#include "kelo/color.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(PlanesToNv21, StaysWithinAStepOfTheColorModel) {
  std::mt19937 random(2);
  // Width 2 runs only the float path, 8 and 64 only the fixed-point one, and 30 and 70 both, with
  // 6 columns left over.
  for (const int width : {2, 8, 30, 64, 70}) {
    SCOPED_TRACE(width);
    GuardedImage bgr(kPixelBGR, width, 6), merged(kPixelNV21, width, 6);
    GuardedImage planes[] = {{kPixelGray, width, 6, 1}, {kPixelGray, width, 6, 2}, {kPixelGray, width, 6, 3}};
    bgr.fillRandom(random);
    for (int y = 0; y < 6; ++y)
      for (int i = 0; i < 3 * width; ++i) plane(*planes[i % 3]).row(y)[i / 3] = plane(*bgr).row(y)[i];
    VImgBGR8882NV21u8_neon(merged.get(), planes[0].get(), planes[1].get(), planes[2].get());
    ASSERT_TRUE(merged.intact());
    for (int y = 0; y < 6; ++y)
      for (int x = 0; x < width; ++x) {
        const std::vector<uint8_t*> actual = testing::samplesAt(*merged, x, y);
        const testing::Color block = testing::blockAt(*bgr, x, y);
        // Luma in fixed point is cut off, so it can lie almost a whole step below the exact value.
        ASSERT_NEAR(*actual[0], testing::colorAt(*bgr, x, y).y, 1.01);
        ASSERT_NEAR(*actual[1], block.u, 1.01);
        ASSERT_NEAR(*actual[2], block.v, 1.01);
      }
  }
}

}  // namespace
}  // namespace kelo
