/*
 * Tests the functions that warp a single row of a triangle. The vector versions for gray and BGRA
 * are held against the plain _WarpSect_line() on random maps, and the NV21 version is checked for
 * the rows that bring their chroma along.
 */
#include <gtest/gtest.h>

#include <array>

#include "kelo/warp.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using Triangle = std::array<float, 6>;

// The fast rows beside the plain one, on maps that also leave the source.
TEST(TriangleRows, AgreeWithThePlainRow) {
  std::mt19937 random(11);
  // Both ends are included.
  const auto number = [&random](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
  for (int round = 0; round < 300; ++round) {
    SCOPED_TRACE(round);
    const bool isGray = round % 2;
    const uint32_t format = isGray ? kPixelGray : kPixelBGRA;
    const int channels = isGray ? 1 : 4;
    // The targets are one row of 61 pixels, which holds any last column drawn below.
    GuardedImage source(format, number(1, 40), number(1, 30)), fast(format, 61, 1), plain(format, 61, 1);
    const Plane pixels = plane(*source);
    // Values rise gently and differ by 50 between channels, so a mixed-up channel stands out while
    // small differences in rounding stay small. The largest is 20 + 150 + 39 + 14 = 223.
    for (int y = 0; y < pixels.height; ++y)
      for (int i = 0; i < pixels.width; ++i)
        pixels.row(y)[i] = static_cast<uint8_t>(20 + 50 * (i % channels) + i / channels + y / 2);
    // Places from -10 to 50 in tenths, while the source is at most 40 x 30.
    const auto place = [&] { return static_cast<float>(number(-100, 500)) / 10; };
    const Triangle triangle = {place(), place(), place(), place(), place(), place()};
    const float coefficients[] = {1 / 60.f, 0, 0, 0, 1 / 50.f, 0};
    // The last column is at least the first, so a row has one pixel or more.
    const int first = number(0, 30), last = number(first, 60);
    const auto warp = [&](decltype(_WarpSect_line)* row, VImage& target) {
      row(0, first, last, coefficients, triangle.data(), source->ppu8Plane[0], source->pi32Pitch[0],
          target.ppu8Plane[0], target.pi32Pitch[0], source->i32Width, source->i32Height, channels);
    };
    warp(isGray ? WarpSect_line_Gray_opt : WarpSect_line_bgra_opt, *fast);
    warp(_WarpSect_line, *plain);
    // Up to 2 steps apart are allowed. A pixel that only one of them skips would normally differ
    // by more.
    EXPECT_LE(testing::largestDifference(plane(*fast), plane(*plain)), 2);
    EXPECT_TRUE(fast.intact());
  }
}

TEST(TriangleRows, LongEvenRowsLeaveChromaToTheOddRowBelow) {
  const Triangle triangle = {0, 0, 40, 0, 0, 40};
  const float coefficients[] = {1 / 40.f, 0, 0, 0, 1 / 40.f, 0};
  // Rows 4 and 5 both belong to chroma row 2. From column 2 to 12 the difference is 10, just short
  // enough to bring chroma on an even row.
  const struct {
    int y, last;
    bool hasChroma;
  } kCases[] = {{4, 30, false}, {5, 30, true}, {4, 12, true}};
  for (const auto& [y, last, hasChroma] : kCases) {
    SCOPED_TRACE(::testing::Message() << y << ", " << last);
    GuardedImage source(kPixelNV21, 64, 64, 4), target(kPixelNV21, 64, 64, 4);
    source.fill(0, 50).fill(1, 90);
    WarpSect_line_nv21_opt(y, 2, last, coefficients, triangle.data(), source.get(), target.get(), 2);
    EXPECT_EQ(plane(*target).row(y)[last], 50);
    // `last` is even, so this is the first byte of the last pair: byte 30 for pair 15. 0xCD is
    // what the target holds where nothing was written.
    EXPECT_EQ(plane(*target, 1).row(2)[last], hasChroma ? 90 : 0xCD);
    EXPECT_TRUE(target.intact());
  }
}

}  // namespace
}  // namespace kelo
