/*
 * Tests the box means against a slow mean that visits each window sample by sample. Both divisions
 * are covered, the rounded one through VBlkSmooth and the stepped one through VBlkSmooth_neon,
 * then smoothing under a mask and the means of color images. Guarded blocks and images show
 * whether a call wrote outside its destination, and some calls are repeated in place, where the
 * result has to stay the same.
 */
#include <gtest/gtest.h>

#include <array>

#include "imagelib/base/result.h"
#include "imagelib/filters/testing/slow_filters.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

// Border::kNothing clips the window, so the divisor shrinks near the edges: a corner at radius 1
// is a mean of 4 samples, not 9.
double meanSlowly(const Plane& source, int x, int y, int radius) {
  return testing::windowMean(source.width, source.height, x, y, radius, Border::kNothing,
                             [&](int i, int j) { return source.row(j)[i]; });
}

// Rounded, where a half may go down and whole quotients may come out of a reciprocal one lower.
constexpr double kRounded = 0.56;

TEST(BoxSmooth, givesTheMeanOfEachWindow) {
  std::mt19937 random(1);
  // 3 x 4 is the smallest size that VBlkSmooth takes at radius 1. Radius 130 is above 128, so
  // column sums need 32 bits, and its area of 261 * 261 = 68121 is too large for the split 32-bit
  // product in divideWhole. Where the radius exceeds the plane, VBlkSmooth_neon still has to give
  // the mean of all that is inside.
  for (const auto& [width, height, radius] : {std::array{3, 4, 1},
                                              {37, 21, 2},
                                              {64, 40, 3},
                                              {101, 50, 11},
                                              {1, 1, 50},
                                              {9, 5, 20},
                                              {5, 9, 20},
                                              {280, 270, 130}}) {
    SCOPED_TRACE(::testing::Message() << width << " x " << height << ", radius " << radius);
    GuardedBlock<uint8_t> source(width, height), fixed(width, height), stepped(width, height);
    testing::fillRandom(source.plane(), random);
    // Looking at the width is enough for these sizes: wherever the window fits across, it's also
    // lower than the plane. VBlkSmooth needs both.
    const bool fits = 2 * radius < width;
    ASSERT_EQ(VBlkSmooth(nullptr, source.get(), fixed.get(), radius, 0), fits ? 0 : 4);
    ASSERT_EQ(VBlkSmooth_neon(nullptr, source.get(), stepped.get(), radius), kOk);
    const int skipped = width > 200 ? 13 : 1;  // large windows take long
    for (int y = 0; y < height; y += skipped)
      for (int x = 0; x < width; x += skipped) {
        const double mean = meanSlowly(source.plane(), x, y, radius);
        // A refused call leaves no means in `fixed`, so the mean is then compared with itself.
        ASSERT_NEAR(fits ? fixed.at(x, y) : mean, mean, kRounded) << x << ", " << y;
        ASSERT_NEAR(stepped.at(x, y), mean, kRounded) << x << ", " << y;
      }
    EXPECT_TRUE(fixed.intact() && stepped.intact());

    // The overlap has to be found from the pixels' addresses, not from the records. Without a copy
    // of the source, later rows would sum means already written above them.
    VBLK sameBuffer = *source.get();  // another record over the same pixels
    ASSERT_EQ(VBlkSmooth_neon(nullptr, source.get(), &sameBuffer, radius), kOk);
    EXPECT_TRUE(testing::samePixels(source.plane(), stepped.plane()));
  }
}

TEST(BoxSmooth, refusesWindowsThatDoNotFit) {
  GuardedBlock<uint8_t> square(3, 3), tall(3, 4), copy(3, 4);
  // The height is held to a stricter limit than the width: a window of 3 fits a width of 3 but
  // needs at least 4 rows.
  EXPECT_EQ(VBlkSmooth(nullptr, square.get(), square.get(), 1, 0), 4);
  EXPECT_EQ(VBlkSmooth(nullptr, tall.get(), tall.get(), 1, 1), kOk);
  EXPECT_EQ(VBlkSmooth(nullptr, tall.get(), copy.get(), 0, 0), kNullArgument);
  EXPECT_EQ(VBlkSmooth(nullptr, tall.get(), copy.get(), 1, 2), 4);
  // The same block is refused here before its size matters, though VBlkSmooth took it in place
  // above.
  EXPECT_EQ(VBlkSmoothProcess(nullptr, tall.get(), tall.get(), 1, 0), 4);
}

// Both windows hold a sum of 5 over 9 samples, and 5 + 9 / 2 = 9 makes a whole quotient of 1.
// Column 10 is in a group, where the product with the reciprocal falls just below 1 and is cut to
// 0. The groups run from column 1 to 28, so column 30 is divided as integers and gives 1.
TEST(BoxSmooth, wholeQuotientsRoundAsOnThePhone) {
  GuardedBlock<uint8_t> block(32, 3), out(32, 3);
  for (int i = 0; i < 96; ++i) block.at(i % 32, i / 32) = 0;
  block.at(10, 1) = block.at(31, 1) = 5;
  VBlkSmooth_neon(nullptr, block.get(), out.get(), 1);
  EXPECT_EQ(out.at(10, 1), 0);
  EXPECT_EQ(out.at(30, 1), 1);
}

// In the middle of a row four pixels are smoothed together, at the mask's full size for its next eight.
TEST(BoxSmooth, changesOnlyWhatTheMaskNames) {
  constexpr int kWidth = 64, kHeight = 15, kTop = 9, kRadius = 3;
  std::mt19937 random(2);
  for (const int reduction : {1, 2, 4}) {
    SCOPED_TRACE(reduction);
    GuardedBlock<uint8_t> block(kWidth, kHeight), out(kWidth, kHeight), mask(kWidth / reduction, 24 / reduction);
    testing::fillRandom(block.plane(), random);
    // About one mask sample in twelve is set, to anything from 1 to 255, as any value but zero
    // counts.
    for (int i = 0; i < kWidth * 24 / reduction / reduction; ++i)
      mask.at(i % (kWidth / reduction), i / (kWidth / reduction)) = random() % 12 ? 0 : random() % 255 + 1;
    const VRECT position = {0, kTop, kWidth, kTop + kHeight};
    ASSERT_EQ(VBlkSmooth_neon_ext(nullptr, block.get(), mask.get(), &position, out.get(), kRadius), kOk);
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) {
        // Radius 3 is rounded up to a first group at column 4, and groups start below 64 - 5 - 3 =
        // 56. Columns outside are decided one by one.
        const bool isGrouped = x >= 4 && x < 56;
        // With a reduced mask only the sample under the group's first column decides for all four:
        // at reduction 2, columns 4 to 7 follow mask column 2 and ignore column 3.
        const int first = isGrouped ? x / 4 * 4 : x, end = isGrouped && reduction == 1 ? first + 8 : first + 1;
        bool isNamed = false;
        // The mask covers the whole frame of 24 rows while the block starts at row 9, so kTop is
        // added before the reduction.
        for (int i = first; i < end; ++i) isNamed |= mask.at(i / reduction, (kTop + y) / reduction) > 0;
        ASSERT_NEAR(out.at(x, y), isNamed ? meanSlowly(block.plane(), x, y, kRadius) : 0xCD, kRounded)
            << x << ", " << y;
      }
    EXPECT_TRUE(out.intact());
  }
}

TEST(BoxSmooth, meansOfColoursRoundDown) {
  std::mt19937 random(3);
  GuardedImage image(kPixelBGR, 13, 9), out(kPixelBGR, 13, 9, 5);
  ASSERT_EQ(VImgSmooth(nullptr, image.fillRandom(random).get(), out.get(), 2), kOk);
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 39; ++x) {
      const double mean = testing::windowMean(13, 9, x / 3, y, 2, Border::kNothing,
                                              [&](int i, int j) { return plane(*image).row(j)[3 * i + x % 3]; });
      // The slow mean may come out a hair below a whole number; the small addition keeps the cast
      // from losing one there.
      EXPECT_EQ(plane(*out).row(y)[x], static_cast<int>(mean + 1e-9)) << x << ", " << y;
    }
  EXPECT_TRUE(out.intact());
  // `image` is source and destination now, and `out` still holds the result expected of it.
  ASSERT_EQ(VImgSmooth(nullptr, image.get(), image.get(), 2), kOk);
  EXPECT_TRUE(testing::samePixels(plane(*image), plane(*out)));
}

}  // namespace
}  // namespace kelo
