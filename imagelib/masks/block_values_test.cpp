/*
 * Tries the block operations on small inputs whose results can be worked out by hand, and the
 * channel copy on random pixels. The last test also crops the copied channel.
 */
#include "kelo/masks.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

#include "imagelib/masks/testing/written_mask.h"

using namespace kelo;
using namespace kelo::testing;

namespace {

TEST(BlockValues, TablesSumWhatLiesAboveAndLeft) {
  GuardedBlock<uint8_t> block = blockOf({"12", "34"});
  std::array<uint32_t, 9> sums;
  VBlkIntegral(block.get(), sums.data(), 3);
  // The first row and column are 0, which makes the table one larger than the block each way; 10
  // is 1 + 2 + 3 + 4.
  EXPECT_EQ(sums, (std::array<uint32_t, 9>{0, 0, 0, 0, 1, 3, 0, 4, 10}));

  GuardedBlock<uint8_t> pairs = blockOf({"1526", "3748"});
  // The width counts pairs, not bytes: 1526 holds the pairs 1 5 and 2 6, and the second table sums
  // 5, 6, 7 and 8 to 26.
  pairs.get()->i32Width = 2;
  std::array<uint32_t, 9> second;
  VBlkIntegralUV(pairs.get(), sums.data(), second.data(), 3);
  EXPECT_EQ(sums, (std::array<uint32_t, 9>{0, 0, 0, 0, 1, 3, 0, 4, 10}));
  EXPECT_EQ(second, (std::array<uint32_t, 9>{0, 0, 0, 0, 5, 11, 0, 12, 26}));
}

TEST(BlockValues, SignedElementsFindTheirEntry) {
  std::array<uint8_t, 256> table;
  // The table returns its own index, so the results show which entry was read.
  for (int i = 0; i < 256; ++i) table[static_cast<size_t>(i)] = static_cast<uint8_t>(i);
  GuardedBlock<uint8_t> block(3, 1);
  block.at(0, 0) = 0x80;
  block.at(1, 0) = 0;
  block.at(2, 0) = 0x7F;
  VBlkLUT_I8(block.get(), table.data());
  EXPECT_EQ(block.at(0, 0), 0);
  EXPECT_EQ(block.at(1, 0), 128);
  EXPECT_EQ(block.at(2, 0), 255);
}

TEST(BlockValues, OneChannelLeavesAnImage) {
  GuardedImage image(kPixelBGR, 5, 3);
  std::mt19937 random(6);
  image.fillRandom(random);
  GuardedBlock<uint8_t> channel(5, 3);
  for (int c = 0; c < 3; ++c) {
    ASSERT_EQ(VBlkExtractOneChanel(image.get(), channel.get(), c), 0);
    for (int i = 0; i < 15; ++i) EXPECT_EQ(channel.at(i % 5, i / 5), plane(*image).row(i / 5)[i % 5 * 3 + c]);
  }
  EXPECT_TRUE(channel.intact());
  EXPECT_EQ(VBlkExtractOneChanel(image.get(), channel.get(), 3), 2);
  image->u32PixelArrayFormat = kPixelGray;
  EXPECT_EQ(VBlkExtractOneChanel(image.get(), channel.get(), 1), -4);

  const VRECT rect = {1, 1, 4, 3};
  // Right and bottom are exclusive, which gives 4 - 1 = 3 columns and 3 - 1 = 2 rows. The crop
  // points into the channel's memory and so keeps its pitch.
  const VBLK part = VMskCrop(channel.get(), &rect);
  EXPECT_EQ(part.pu8Data, &channel.at(1, 1));
  EXPECT_TRUE(part.i32Width == 3 && part.i32Height == 2 && part.i32Pitch == channel.get()->i32Pitch);
}

}  // namespace
