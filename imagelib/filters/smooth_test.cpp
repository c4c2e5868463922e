/*
 * Tests the box smoothing functions and, at the end, the separable filter on small pictures.
 * Random planes are compared with a slow mean that counts only samples inside the plane. Other
 * pictures are built so that the expected values can be worked out by hand, for rounding, masks,
 * colour channels and borders. Guarded blocks show whether anything was written outside the
 * output.
 */
#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

// Cuts the window at the edges and divides by the samples left, rounding halves up. A corner with
// radius 1 has 4 samples, so a sum of 10 gives 12 / 4 = 3.
int meanSlowly(const Plane& source, int x, int y, int radius) {
  int sum = 0, count = 0;
  for (int j = std::max(y - radius, 0); j < std::min(y + radius + 1, source.height); ++j)
    for (int i = std::max(x - radius, 0); i < std::min(x + radius + 1, source.width); ++i)
      sum += source.row(j)[i], ++count;
  return (sum + count / 2) / count;
}

TEST(BoxSmooth, givesTheMeanOfEachWindow) {
  std::mt19937 random(1);
  struct Case {
    int width, height, radius;
  };
  // The first case only just fits, as 2 < 3. In the last, radius 20 reaches past the whole plane
  // from any pixel.
  for (const Case& c : {Case{3, 4, 1}, Case{37, 21, 2}, Case{64, 40, 3}, Case{101, 50, 11}, Case{9, 5, 20}}) {
    SCOPED_TRACE(::testing::Message() << c.width << " x " << c.height << ", radius " << c.radius);
    GuardedBlock<uint8_t> source(c.width, c.height), fixed(c.width, c.height), stepped(c.width, c.height);
    testing::fillRandom(source.plane(), random);
    // VBlkSmooth answers 4 when the window is too wide, while VBlkSmooth_neon must serve these
    // cases too.
    const bool fits = 2 * c.radius < c.width;
    ASSERT_EQ(VBlkSmooth(nullptr, source.get(), fixed.get(), c.radius, 0), fits ? 0 : 4);
    ASSERT_EQ(VBlkSmooth_neon(nullptr, source.get(), stepped.get(), c.radius), kOk);
    for (int y = 0; y < c.height; ++y)
      for (int x = 0; x < c.width; ++x) {
        const int mean = meanSlowly(source.plane(), x, y, c.radius);
        if (fits) {
          ASSERT_NEAR(fixed.at(x, y), mean, 1) << x << ", " << y;
        }
        ASSERT_NEAR(stepped.at(x, y), mean, 1) << x << ", " << y;
      }
    EXPECT_TRUE(fixed.intact() && stepped.intact());

    VBLK sameBuffer = *source.get();  // another record over the same pixels
    // Smoothing in place overwrites the source, so this has to follow the comparisons that read
    // it.
    ASSERT_EQ(VBlkSmooth_neon(nullptr, source.get(), &sameBuffer, c.radius), kOk);
    EXPECT_TRUE(testing::samePixels(source.plane(), stepped.plane()));
  }
}

TEST(BoxSmooth, refusesWindowsThatDoNotFit) {
  GuardedBlock<uint8_t> square(3, 3), tall(3, 4), copy(3, 4);
  // Three rows are too few for radius 1, though the window would just cover them; four rows are
  // served.
  EXPECT_EQ(VBlkSmooth(nullptr, square.get(), square.get(), 1, 0), 4);
  EXPECT_EQ(VBlkSmooth(nullptr, tall.get(), tall.get(), 1, 1), kOk);
  // A radius of zero is answered like a missing argument.
  EXPECT_EQ(VBlkSmooth(nullptr, tall.get(), copy.get(), 0, 0), kNullArgument);
  EXPECT_EQ(VBlkSmooth(nullptr, tall.get(), copy.get(), 1, 2), 4);
  EXPECT_EQ(VBlkSmoothProcess(nullptr, tall.get(), tall.get(), 1, 0), 4);
}

TEST(BoxSmooth, wholeQuotientsRoundAsOnThePhone) {
  GuardedBlock<uint8_t> block(32, 3), out(32, 3);
  for (int i = 0; i < 96; ++i) block.at(i % 32, i / 32) = 0;
  // Each 5 ends up in a full window of nine samples with mean 5 / 9 = 0.56. Column 10 must give 0
  // and column 30 must give 1, so the rounding depends on the place in the row.
  block.at(10, 1) = block.at(31, 1) = 5;
  VBlkSmooth_neon(nullptr, block.get(), out.get(), 1);
  EXPECT_EQ(out.at(10, 1), 0);
  EXPECT_EQ(out.at(30, 1), 1);
}

TEST(BoxSmooth, changesOnlyWhatTheMaskNames) {
  for (const int reduction : {1, 2, 4}) {
    SCOPED_TRACE(reduction);
    // The mask covers a picture of 64 x 32, of which the block is the lower half. Block row 2 is
    // thus picture row 18, above the masked part that starts at row 20.
    GuardedBlock<uint8_t> block(64, 16), mask(64 / reduction, 32 / reduction);
    for (int i = 0; i < 64 * 16; ++i) block.at(i % 64, i / 64) = i % 2 ? 200 : 100;
    for (int y = 0; y < 32 / reduction; ++y)
      for (int x = 0; x < 64 / reduction; ++x) mask.at(x, y) = x * reduction >= 32 && y * reduction >= 20 ? 255 : 0;
    const VRECT position = {0, 16, 64, 32};
    ASSERT_EQ(VBlkSmooth_neon_ext(nullptr, block.get(), mask.get(), &position, block.get(), 3), kOk);
    EXPECT_EQ(block.at(41, 2), 200) << "above the mask";
    EXPECT_EQ(block.at(11, 8), 200) << "left of the mask";
    // Seven columns around 41 hold three of 200 and four of 100, a mean of 142.9. At column 63 the
    // window is cut to two of each, which gives 150.
    EXPECT_NEAR(block.at(41, 8), 150, 8);
    EXPECT_NEAR(block.at(63, 8), 150, 8);
    EXPECT_TRUE(block.intact());
  }
}

TEST(BoxSmooth, coloursStayApart) {
  GuardedImage image(kPixelBGR, 12, 9);
  const Plane pixels = plane(*image);
  // Each channel has its own level, and pixel column 6 is 9 brighter. One bright column in three
  // raises the mean by 3; mixing channels would shift the levels.
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 36; ++x) pixels.row(y)[x] = 50 * (x % 3) + (x / 3 == 6 ? 9 : 0);
  ASSERT_EQ(VImgSmooth(nullptr, image.get(), image.get(), 1), kOk);
  for (int c = 0; c < 3; ++c) {
    EXPECT_EQ(pixels.row(4)[3 * 6 + c], 50 * c + 3);
    EXPECT_EQ(pixels.row(4)[3 * 2 + c], 50 * c);
  }
  EXPECT_TRUE(image.intact());
}

TEST(SeparableFilter, weighsBordersByWhatIsInside) {
  const float binomial[] = {1, 2, 1}, pair[] = {1, 1};
  GuardedBlock<uint8_t> flat(7, 5), out(7, 5);
  for (int i = 0; i < 35; ++i) flat.at(i % 7, i / 7) = 77;
  ASSERT_EQ(VBlkFilter(nullptr, flat.get(), out.get(), binomial, 3), kOk);
  // Were outside samples counted as zero, the corners would fall to 77 * 9 / 16 = 43.
  EXPECT_TRUE(testing::samePixels(flat.plane(), out.plane()));
  EXPECT_TRUE(out.intact());

  flat.at(3, 2) = 177;
  ASSERT_EQ(VBlkFilter(nullptr, flat.get(), out.get(), pair, 2), kOk);
  // Two taps meet the sample before and the pixel itself. So (4, 3) sees the bright sample as one
  // of four, (3 * 77 + 177) / 4 = 102, while (2, 2) does not see it.
  EXPECT_EQ(out.at(4, 3), 102);
  EXPECT_EQ(out.at(2, 2), 77);
  EXPECT_EQ(out.at(0, 0), 77);
  EXPECT_EQ(VBlkFilter(nullptr, flat.get(), out.get(), pair, 0), kInvalidValue);
}

}  // namespace
}  // namespace kelo
