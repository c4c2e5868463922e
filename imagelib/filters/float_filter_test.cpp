/*
 * Runs the float filters and the two median calls on small inputs whose results can be worked out
 * by hand or by a direct sum. A test fills its blocks, requires the filter to report success and
 * then compares samples. The float tests finally ask intact() of the block written to. Refused
 * input is checked by its return code.
 */
#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

GuardedBlock<float> ramp(int width, int height) {
  GuardedBlock<float> block(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) block.at(x, y) = static_cast<float>(10 * x + y);
  return block;
}

// A target centre x lies at (x + 0.5) * 4 / 8 - 0.5 in the source, so 2 falls on 0.75 and gives
// 7.5. The last corner falls on (3.25, 2.2), beyond the last centres, and takes the corner sample
// 30 + 2. Rows 3 and 4 fall on 1.6 and 2, so the last must be larger.
TEST(FloatResize, keepsRampsAndComputesTheLastRow) {
  const GuardedBlock<float> source = ramp(4, 3);
  GuardedBlock<float> target(8, 5);
  VVAR from = {source.plane().data, 7, 4, 3};
  ASSERT_EQ(_Resize_Bilinear_F32_neon(nullptr, &from, target.get()), kOk);
  EXPECT_FLOAT_EQ(target.at(0, 0), 0);
  EXPECT_FLOAT_EQ(target.at(2, 0), 7.5f);
  EXPECT_FLOAT_EQ(target.at(7, 4), 32);
  EXPECT_GT(target.at(2, 4), target.at(2, 3));
  EXPECT_TRUE(target.intact());
}

TEST(FloatBlur, mirrorsBeyondEveryEdge) {
  GuardedBlock<float> source = ramp(7, 6), target(7, 6);
  for (const int radius : {0, 1, 2, 5}) {  // the last is wider than half the block
    SCOPED_TRACE(radius);
    // Two adjoining row ranges must give what one pass would: the second starts in the middle and
    // still has to count rows above 3.
    ASSERT_EQ(_BoxBlurGrayRowsf32(nullptr, source.get(), target.get(), radius, 0, 3), kOk);
    ASSERT_EQ(_BoxBlurGrayRowsf32(nullptr, source.get(), target.get(), radius, 3, 6), kOk);
    // The edge sample is repeated: -1 reads 0, and size reads size - 1. With size 6, position 10
    // reads 11 - 10 = 1.
    const auto mirrored = [](int at, int size) {
      while (at < 0 || at >= size) at = at < 0 ? -1 - at : 2 * size - 1 - at;
      return at;
    };
    for (int y = 0; y < 6; ++y)
      for (int x = 0; x < 7; ++x) {
        float sum = 0;
        for (int j = -radius; j <= radius; ++j)
          for (int i = -radius; i <= radius; ++i) sum += source.at(mirrored(x + i, 7), mirrored(y + j, 6));
        EXPECT_NEAR(target.at(x, y), sum / ((2 * radius + 1) * (2 * radius + 1)), 1e-4) << x << ", " << y;
      }
  }
  EXPECT_TRUE(target.intact());
}

TEST(FloatGuidedFilter, smoothsUnderItsMask) {
  const auto checked = [](GuardedBlock<float>& block) {
    // The squares are as large as the reduction by 4, so a reduced sample is a plain 97 or 103.
    for (int y = 0; y < 32; ++y)
      for (int x = 0; x < 40; ++x) block.at(x, y) = (x / 4 + y / 4) % 2 ? 97 : 103;
  };
  // The second mask has half the block's size: column 30 must read its column 15.
  for (const int maskWidth : {40, 20}) {
    GuardedBlock<float> block(40, 32);
    checked(block);
    GuardedBlock<uint8_t> mask(maskWidth, 32 * maskWidth / 40);
    for (int y = 0; y < mask.plane().height; ++y)
      for (int x = 0; x < maskWidth; ++x) mask.at(x, y) = x < maskWidth / 2 ? 0 : 255;
    const VRECT region = {0, 0, 40, 32};
    // The block is guide, input and output at once, so weight 0 leaves 103 as it was. Under 255, a
    // variance near 9 against 1000 makes the slope less than 0.01, which leaves little but the
    // window means near 100.
    ASSERT_EQ(VGuidedfilter_F32Blk(nullptr, block.get(), block.get(), mask.get(), &region, block.get(), 12, 4, 1000),
              0);
    EXPECT_FLOAT_EQ(block.at(10, 10), 103);
    EXPECT_NEAR(block.at(30, 10), 100, 1);
    EXPECT_TRUE(block.intact());
  }

  GuardedBlock<float> flat(40, 32), out(40, 32, 0);
  for (int i = 0; i < 40 * 32; ++i) flat.at(i % 40, i / 40) = 55;
  ASSERT_EQ(VGuidedfilter_F32Blk(nullptr, flat.get(), flat.get(), nullptr, nullptr, out.get(), 20, 4, 0), 0);
  EXPECT_FLOAT_EQ(out.at(7, 7), 55) << "flat, and nothing to add to its variance";
  testing::LogCapture log;
  EXPECT_EQ(VGuidedfilter_F32Blk(nullptr, flat.get(), flat.get(), nullptr, nullptr, out.get(), 20, 0, 1),
            kInvalidValue);
}

TEST(Median, countsHalfOfTheValues) {
  // The lowest value at which the running count reaches size / 2, rounded down. {255, 255, 0}
  // needs one value, hence 0; a single value needs none, so the answer is 0 and not 7.
  const std::pair<std::vector<uint8_t>, int> cases[] = {
      {{3, 1, 2, 2}, 2}, {{255, 255, 0}, 0}, {{0, 255, 255, 255}, 255}, {{7}, 0}, {{}, 0}};
  for (const auto& [values, median] : cases)
    EXPECT_EQ(VFindMidVal_U8(values.data(), static_cast<int64_t>(values.size())), median);
}

TEST(Median, ofTheColoursUnderAMask) {
  GuardedImage image(kPixelNV21, 16, 12);
  image.fill(0, 10);
  for (int y = 0; y < 6; ++y)
    for (int x = 0; x < 16; ++x) image->ppu8Plane[1][y * image->pi32Pitch[1] + x] = x < 8 ? 1 : x % 2 ? 90 : 160;
  GuardedBlock<uint8_t> mask(8, 6);
  // One mask sample stands for a chroma pair. 127 is still outside and 128 inside, so only the
  // right half counts, with V = 160 stored before U = 90.
  for (int i = 0; i < 48; ++i) mask.at(i % 8, i / 8) = i % 8 < 4 ? 127 : 128;
  uint32_t colour = 1;
  EXPECT_EQ(VFindMidColorWithMask(image.get(), mask.get(), &colour), kOk);
  EXPECT_EQ(colour, 10u << 16 | 90 << 8 | 160);
  // With nothing selected the call fails, and it must also clear the colour left by the call
  // before.
  for (int i = 0; i < 48; ++i) mask.at(i % 8, i / 8) = 127;
  EXPECT_EQ(VFindMidColorWithMask(image.get(), mask.get(), &colour), -100);
  EXPECT_EQ(colour, 0u);
}

}  // namespace
}  // namespace kelo
