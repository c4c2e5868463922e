/*
 * Tests the public calls for non-local means and for sharpening on small blocks with made-up
 * content. The smoothing tests cover the gain over the noise, the exact rounding and the refusal
 * of unsuitable arguments; the sharpening test compares places under and beside the mask. Both
 * kinds also check that samples outside the given region stay as they were.
 */
#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

constexpr VRECT kNoMargins = {};

TEST(NonLocalMeans, smoothsNoiseAndKeepsEdges) {
  std::mt19937 random(1);
  // The region is 25 x 21, which leaves one column over for blocks of 4 and of 8, and one or five
  // rows. The mask has the same size.
  const VRECT region = {8, 8, 33, 29};  // not a whole number of blocks
  for (const auto& [filter, name] : {std::pair{&VFilter_NL_U8_Ext, "NL"}, std::pair{&VFilter_SNL_U8_Ext, "SNL"}})
    for (const int size : {4, 8}) {
      SCOPED_TRACE(::testing::Message() << name << "_" << size);
      GuardedBlock<uint8_t> image(48, 44);
      // The noise runs from 0 to 8 around a mean of 4, hence the clean values 64 and 184 further
      // down. The filter works in place, so a new picture is made for each combination.
      for (int y = 0; y < 44; ++y)
        for (int x = 0; x < 48; ++x) image.at(x, y) = static_cast<uint8_t>((x < 20 ? 60 : 180) + random() % 9);
      GuardedBlock<uint8_t> before(48, 44);
      VBlkCopy(image.get(), before.get());
      GuardedBlock<uint8_t> mask(25, 21);
      // The first 8 mask rows are zero. With the region starting at row 8, picture rows 8 to 15
      // must stay untouched, and smoothing is expected from row 16 on.
      for (int i = 0; i < 25 * 21; ++i) mask.at(i % 25, i / 25) = i / 25 < 8 ? 0 : 255;
      ASSERT_EQ(filter(nullptr, image.get(), &region, &kNoMargins, &kNoMargins, mask.get(), size, 3, 100, 0), kOk);

      int noiseBefore = 0, noiseAfter = 0;
      for (int y = 0; y < 44; ++y)
        for (int x = 0; x < 48; ++x) {
          const bool inside = x >= 8 && x < 33 && y >= 16 && y < 29;
          const int clean = x < 20 ? 64 : 184;
          // The two sides are 120 apart, so a filter that blended across the edge would soon leave
          // this tolerance, while the noise itself stays within 4.
          ASSERT_NEAR(image.at(x, y), clean, 8) << x << ", " << y;
          if (!inside) {
            ASSERT_EQ(image.at(x, y), before.at(x, y)) << x << ", " << y;
            continue;
          }
          noiseBefore += std::abs(before.at(x, y) - clean);
          noiseAfter += std::abs(image.at(x, y) - clean);
        }
      EXPECT_LT(noiseAfter, noiseBefore * 2 / 3);
      EXPECT_TRUE(image.intact());
    }
}

TEST(NonLocalMeans, flatBlocksRoundAsOnThePhone) {
  const VRECT region = {8, 8, 24, 24};
  // A flat 100 has to come back as 99 when the last argument is 0 and as 100 when it is 60. The
  // loss of one is expected: rounding that returned 100 in both cases would fail here.
  for (const auto& [keep, value] : {std::pair{0, 99}, std::pair{60, 100}}) {
    GuardedBlock<uint8_t> image(40, 40), mask(16, 16);
    for (int i = 0; i < 1600; ++i) image.at(i % 40, i / 40) = 100;
    for (int i = 0; i < 256; ++i) mask.at(i % 16, i / 16) = 255;
    ASSERT_EQ(VFilter_NL_U8_Ext(nullptr, image.get(), &region, &kNoMargins, &kNoMargins, mask.get(), 8, 3, 1, keep), 0);
    EXPECT_EQ(image.at(12, 12), value);
  }
}

TEST(NonLocalMeans, refusesBlocksWithoutRoomForTheSearch) {
  GuardedBlock<uint8_t> image(40, 40);
  const VRECT region = {8, 8, 24, 24}, high = {8, 4, 24, 24}, margins = {0, 6, 0, 0};
  const auto filter = [&](const VRECT& where, const VRECT& more, int size, int radius) {
    return VFilter_SNL_U8_Ext(nullptr, image.get(), &where, &more, &kNoMargins, nullptr, size, radius, 1, 0);
  };
  // Refused because the region starts at row 4; blocks of 4 with radius 3 pass in the first test,
  // where it starts at row 8.
  EXPECT_EQ(filter(high, kNoMargins, 4, 3), kInvalidValue);
  EXPECT_EQ(filter(region, margins, 8, 3), kInvalidValue);
  EXPECT_EQ(filter(region, kNoMargins, 5, 3), kInvalidValue);
  EXPECT_EQ(filter(region, kNoMargins, 8, 2), kInvalidValue);
  // The same region passes here, so the three refusals before it come from the margin of 6, the
  // size 5 and the radius 2.
  EXPECT_EQ(filter(region, kNoMargins, 8, 3), kOk);
}

TEST(Sharpen, strengthensDetailWhereTheMaskLetsIt) {
  const VRECT block = {2, 1, 22, 6}, region = {0, 0, 20, 5}, alone = {};
  GuardedBlock<uint8_t> detail(24, 8), plain(24, 8), extended(24, 8), mask(10, 3);
  // Signed detail is stored in unsigned bytes. The width is even, so odd columns hold 6 and even
  // ones -6 in every row.
  for (int i = 0; i < 24 * 8; ++i) detail.at(i % 24, i / 24) = static_cast<uint8_t>(i % 2 ? 6 : -6);
  // The mask has half the block's size, and the block starts at column 2: x = 5 falls on mask
  // column 1 with 255 and keeps its value, x = 15 on column 6 with 0 and is strengthened.
  for (int i = 0; i < 30; ++i) mask.at(i % 10, i / 10) = i % 10 < 5 ? 255 : 0;
  ASSERT_EQ(VGlobalSharpenBlock(nullptr, detail.plane().data, plain.plane().data, 27, &block, mask.get(), &region,
                                &alone, 200),
            kOk);
  ASSERT_EQ(VGlobalSharpenBlock_EXT(nullptr, detail.plane().data, extended.plane().data, 27, &block, mask.get(),
                                    &region, &alone, 2, 200),
            kOk);
  for (const auto* result : {&plain, &extended}) {
    const auto at = [&](int x, int y) { return static_cast<int8_t>(result->at(x, y)); };
    EXPECT_EQ(at(5, 3), 6) << "under the mask";
    EXPECT_GT(at(15, 3), 20);
    EXPECT_LT(at(16, 3), -20);
    // 0xCD is what the block held before the call. The right and lower sides of the rectangle are
    // exclusive, so column 22 is already outside.
    EXPECT_EQ(result->at(15, 0), 0xCD) << "above the block";
    EXPECT_EQ(result->at(22, 3), 0xCD) << "right of the block";
  }
  EXPECT_EQ(
      VGlobalSharpenBlock(nullptr, detail.plane().data, plain.plane().data, 27, &block, nullptr, nullptr, nullptr, 0),
      kDisabled);
}

}  // namespace
}  // namespace kelo
