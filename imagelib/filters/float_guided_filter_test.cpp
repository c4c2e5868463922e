/*
 * Compares the guided filter with a slow reference on random blocks. The reference reduces the
 * block, takes means and variances window by window, enlarges the coefficients for each sample and
 * blends by the mask. The filter then works in place, which is why the untouched guide supplies
 * the old values. A flat block and a refused factor follow.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "imagelib/base/result.h"
#include "imagelib/filters/testing/slow_float_filters.h"
#include "kelo/filters.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::enlarged;
using testing::GuardedBlock;
using testing::randomBlock;
using testing::windowMean;

TEST(FloatGuidedFilter, smoothsUnderItsMask) {
  constexpr int kWidth = 43, kHeight = 34, kTop = 6;
  constexpr float kEps = 900;
  std::mt19937 random(3);
  // The third number is the window radius expected from the first two: 12 / 4 = 3 and 16 / 4 = 4,
  // lowered to 3, both give 1; 20 / 4 = 5 gives 2; 4 / 4 = 1 gives 0; 7 / 1 gives 3.
  for (const auto& [radius, factor, window] : {std::array{12, 4, 1}, {16, 4, 1}, {20, 4, 2}, {4, 4, 0}, {7, 1, 3}})
    for (const int reduction : {0, 1, 2}) {  // 0 for no mask
      SCOPED_TRACE(::testing::Message() << "radius " << radius << " / " << factor << ", mask " << reduction);
      const GuardedBlock<float> guide = randomBlock(kWidth, kHeight, random);
      GuardedBlock<float> block(kWidth, kHeight), small(kWidth / factor, kHeight / factor);
      copyPlane<float>(guide.plane(), block.plane());
      ASSERT_EQ(_Resize_Bilinear_F32_neon(nullptr, block.get(), small.get()), kOk);
      const Border border = window == 1 ? Border::kMirrored : Border::kMirroredTwice;
      GuardedBlock<float> slope(kWidth / factor, kHeight / factor), offset(kWidth / factor, kHeight / factor);
      for (int y = 0; y < kHeight / factor; ++y)
        for (int x = 0; x < kWidth / factor; ++x) {
          const double mean = windowMean(small.plane(), x, y, window, border);
          const double variance = windowMean(small.plane(), x, y, window, border, 2) - mean * mean;
          slope.at(x, y) = static_cast<float>(variance / (variance + kEps));
          // The same as mean * (1 - slope), since 1 - slope is eps / (variance + eps).
          offset.at(x, y) = static_cast<float>(mean * kEps / (variance + kEps));
        }

      const int maskWidth = kWidth / std::max(reduction, 1);
      // Reduction 2 makes a mask of 21 x 19. Its height isn't half of 34, so rows show whether the
      // scale is taken from the widths.
      GuardedBlock<uint8_t> mask(maskWidth, reduction == 2 ? 19 : kHeight);
      testing::fillRandom(mask.plane(), random);
      // The left edge of 9 must have no effect; the top of 6 shifts the rows of the smaller mask
      // only.
      const VRECT region = {9, kTop, 9 + kWidth, kTop + kHeight};
      ASSERT_EQ(VGuidedfilter_F32Blk(nullptr, block.get(), block.get(), reduction ? mask.get() : nullptr, &region,
                                     block.get(), radius, factor, kEps),
                0);
      for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x) {
          const double old = guide.at(x, y);
          const double filtered =
              enlarged(slope.plane(), x, y, kWidth, kHeight) * old + enlarged(offset.plane(), x, y, kWidth, kHeight);
          // A mask of the block's own size lies on it, any other on the whole frame.
          const int scale = maskWidth * 256 / kWidth, row = reduction == 2 ? std::min((kTop + y) * scale / 256, 18) : y;
          const double share = reduction ? mask.at(x * scale / 256, row) / 255.0 : 1;
          ASSERT_NEAR(block.at(x, y), old + share * (filtered - old), 0.01) << x << ", " << y;
        }
      EXPECT_TRUE(block.intact());
    }

  // Without variance the slope is 0 and the offset is the mean, so 55 must come back although out
  // began with 0.
  GuardedBlock<float> flat(40, 32), out(40, 32, 0);
  for (int i = 0; i < 40 * 32; ++i) flat.at(i % 40, i / 40) = 55;
  ASSERT_EQ(VGuidedfilter_F32Blk(nullptr, flat.get(), flat.get(), nullptr, nullptr, out.get(), 20, 4, 0), 0);
  EXPECT_FLOAT_EQ(out.at(7, 7), 55) << "flat, and nothing to add to its variance";
  testing::LogCapture log;
  // A factor of 0 must be refused before anything is divided by it.
  EXPECT_EQ(VGuidedfilter_F32Blk(nullptr, flat.get(), flat.get(), nullptr, nullptr, out.get(), 20, 0, 1),
            kInvalidValue);
}

}  // namespace
}  // namespace kelo
