/*
 * Checks the functions on masks, blocks and image differences against written results or plain
 * loops that compute the same thing the slow way. Masks are written and compared as text through
 * blockOf and textOf, and expectBorder serves the border functions of several element types.
 * Random input comes from fixed seeds, so a failure can be repeated. Many tests end by asking
 * intact() whether anything was written outside the block.
 */
#include "kelo/masks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>
#include <string>
#include <tuple>
#include <vector>

#include "imagelib/masks/mask_bounds.h"
#include "testing/guarded_image.h"

using namespace kelo;
using namespace kelo::testing;

namespace {

// A block written as text, one character an element: '.' is 0, any other its digit.
GuardedBlock<uint8_t> blockOf(const std::vector<std::string>& rows) {
  // The first row sets the width, so there must be one, and no later row may be longer.
  GuardedBlock<uint8_t> block(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()));
  for (size_t y = 0; y < rows.size(); ++y)
    for (size_t x = 0; x < rows[y].size(); ++x)
      block.at(static_cast<int>(x), static_cast<int>(y)) =
          static_cast<uint8_t>(rows[y][x] == '.' ? 0 : rows[y][x] - '0');
  return block;
}

// Values from 0 to 9 come back as blockOf reads them; 10 would already show as a colon.
template <class T>
std::vector<std::string> textOf(const GuardedBlock<T>& block) {
  std::vector<std::string> rows;
  for (int y = 0; y < block.plane().height; ++y) {
    rows.emplace_back();
    for (int x = 0; x < block.plane().width; ++x)
      rows.back() += block.at(x, y) == 0 ? '.' : static_cast<char>('0' + static_cast<int>(block.at(x, y)));
  }
  return rows;
}

using Text = std::vector<std::string>;

// The steep line from (0, 0) to (1, 3) steps along the rows: its column stays at 0 until the last
// point, which is set by itself. The wide line in column 3 would reach column 4 and is cut at the
// block's edge, which leaves columns 2 and 3.
TEST(MaskDrawing, LinesTakeTheElementsOnTheirWay) {
  struct {
    std::array<int32_t, 2> from, to;
    uint64_t halfWidth;
    Text expected;
  } const cases[] = {
      {{0, 0}, {3, 1}, 0, {"1111", "...1", "....", "...."}},
      {{3, 1}, {0, 0}, 0, {"1111", "...1", "....", "...."}},
      {{0, 0}, {1, 3}, 0, {"1...", "1...", "1...", "11.."}},
      {{2, 1}, {2, 1}, 0, {"....", "..1.", "....", "...."}},
      {{2, 1}, {2, 1}, 1, {"....", "....", "....", "...."}},
      {{0, 0}, {3, 0}, 1, {"1111", "1111", "....", "...."}},
      {{3, 3}, {3, 0}, 1, {"..11", "..11", "..11", "..11"}},
      {{0, 3}, {3, 0}, 1, {"..11", ".111", "111.", "11.."}},
      {{0, 0}, {3, 3}, UINT64_MAX, {"1111", "1111", "1111", "1111"}},
  };
  for (const auto& line : cases) {
    SCOPED_TRACE(line.expected[0] + " first, half width " + std::to_string(line.halfWidth));
    GuardedBlock<uint8_t> mask = blockOf({"....", "....", "....", "...."});
    EXPECT_EQ(VMskDrawLine(mask.get(), line.from.data(), line.to.data(), 1, line.halfWidth), 0);
    EXPECT_EQ(textOf(mask), line.expected);
    EXPECT_TRUE(mask.intact());
  }
}

// A point outside and a missing one have codes of their own, and neither call may leave a half
// drawn line.
TEST(MaskDrawing, LinesOutsideAreRefused) {
  GuardedBlock<uint8_t> mask = blockOf({"..", ".."});
  const int32_t inside[] = {0, 0}, outside[] = {2, 0};
  EXPECT_EQ(VMskDrawLine(mask.get(), inside, outside, 1, 0), -4);
  EXPECT_EQ(VMskDrawLine(mask.get(), inside, nullptr, 1, 0), -1);
  EXPECT_EQ(textOf(mask), (Text{"..", ".."}));
}

// Source and destination are the same block, so the fill must tell its own 2s from the 0s it still
// looks for. Of the 30 elements 12 are walls and 3 lie in the hole, which leaves 15 for the seed
// at (0, 0).
TEST(MaskDrawing, FillsStopAtRingsAndCorners) {
  const Text ring = {".....1", ".111..", ".1..1.", ".1.11.", ".111.."};
  struct {
    int64_t x, y, count;
    Text expected;
  } const cases[] = {
      {2, 2, 3, {".....1", ".111..", ".1221.", ".1211.", ".111.."}},
      {0, 0, 15, {"222221", "211122", "21..12", "21.112", "211122"}},
      {5, 0, 0, ring},
      {-1, 2, 0, ring},
      {2, 5, 0, ring},
  };
  for (const auto& fill : cases) {
    SCOPED_TRACE(std::to_string(fill.x) + "," + std::to_string(fill.y));
    GuardedBlock<uint8_t> mask = blockOf(ring);
    EXPECT_EQ(VMskFillBySeed(nullptr, mask.get(), mask.get(), fill.x, fill.y, 0, 2), fill.count);
    EXPECT_EQ(textOf(mask), fill.expected);
    EXPECT_TRUE(mask.intact());
  }
}

TEST(MaskDrawing, FillsReachEveryElementOfAMaze) {
  std::mt19937 random(4);
  for (int round = 0; round < 20; ++round) {
    GuardedBlock<uint8_t> maze(23, 17), filled(23, 17);
    for (int y = 0; y < 17; ++y)
      for (int x = 0; x < 23; ++x) {
        maze.at(x, y) = random() % 3 == 0;
        // Has to be cleared, as a 9 left in the destination would count as filled already.
        filled.at(x, y) = 0;
      }
    maze.at(11, 8) = 0;
    const int64_t count = VMskFillBySeed(nullptr, maze.get(), filled.get(), 11, 8, 0, 9);

    GuardedBlock<uint8_t> expected = blockOf(Text(17, std::string(23, '.')));
    expected.at(11, 8) = 9;
    int64_t expectedCount = 1;
    // Grows the region from the seed by looking at the four neighbours of each element, without
    // the runs of the tested fill, so the two are unlikely to share a mistake.
    for (bool grown = true; grown;) {
      grown = false;
      for (int y = 0; y < 17; ++y)
        for (int x = 0; x < 23; ++x) {
          const bool touches = (x > 0 && expected.at(x - 1, y)) || (x < 22 && expected.at(x + 1, y)) ||
                               (y > 0 && expected.at(x, y - 1)) || (y < 16 && expected.at(x, y + 1));
          if (!touches || maze.at(x, y) || expected.at(x, y)) continue;
          expected.at(x, y) = 9;
          ++expectedCount;
          grown = true;
        }
    }
    EXPECT_EQ(count, expectedCount);
    EXPECT_EQ(textOf(filled), textOf(expected));
  }
}

// expand(destination, source, left, top) puts a block into the middle of a larger one.
template <class T, class Expand>
void expectBorder(Expand expand, bool isMirrored, int left, int top, int right, int bottom) {
  // Right and bottom aren't passed to expand; they are what the size of the larger block leaves
  // over.
  SCOPED_TRACE("border " + std::to_string(left) + ", " + std::to_string(top));
  std::mt19937 random(1);
  GuardedBlock<T> block(7, 5), around(7 + left + right, 5 + top + bottom);
  // Values from 1 to 100 fit all element types used here and are never 0, so an empty border can't
  // be mistaken for a part of the block.
  for (int i = 0; i < 35; ++i) block.at(i % 7, i / 7) = static_cast<T>(random() % 100 + 1);
  ASSERT_EQ(expand(around.get(), block.get(), left, top), 0);
  // The edge element itself is repeated: for a size of 7, -1 gives 0, -2 gives 1, 7 gives 6 and 8
  // gives 5.
  const auto mirrored = [](int at, int size) { return at < 0 ? -at - 1 : at < size ? at : 2 * size - 1 - at; };
  // Counts in coordinates of the inner block, so the border has negative places and those from 7
  // and 5 on.
  for (int y = -top; y < 5 + bottom; ++y)
    for (int x = -left; x < 7 + right; ++x) {
      const bool isInside = x >= 0 && x < 7 && y >= 0 && y < 5;
      ASSERT_EQ(around.at(x + left, y + top), isInside || isMirrored ? block.at(mirrored(x, 7), mirrored(y, 5)) : 0)
          << x << ", " << y;
    }
  EXPECT_TRUE(around.intact());
}

// Mirrored borders go up to the full 7 columns and 5 rows of the block, the most there is to
// mirror. The empty border of int32_t is also tried wider than the block, with 9 on the left.
TEST(BlockBorder, IsMirroredOrEmpty) {
  expectBorder<uint8_t>(VBlkExpand_Mirror, true, 3, 5, 7, 1);
  expectBorder<uint8_t>(VBlkExpand_Mirror_neon, true, 7, 0, 2, 5);
  expectBorder<float>(VBlkExpand_Mirror_f32, true, 1, 2, 3, 4);
  const auto byMargins = [](VBLK* destination, const VBLK* source, int left, int top) {
    // The 4 and 3 are the right and bottom margins given to expectBorder below and must change
    // together with them.
    const int32_t margins[] = {left, top, 4, 3};
    return VBlkExpand_Mirror_Ext(destination, source, margins);
  };
  expectBorder<uint8_t>(byMargins, true, 2, 5, 4, 3);
  expectBorder<int16_t>(VBlkExpand_set0_i16, false, 7, 5, 7, 5);
  expectBorder<int32_t>(VBlkExpand_set0_i32, false, 9, 6, 2, 8);
  expectBorder<float>(VBlkExpand_set0_f32, false, 0, 2, 3, 1);
}

// A row of 3 can't fill 4 columns on the left. With nothing on the left the same 4 columns remain
// on the right, 7 - 0 - 3, and are refused too. The empty border of int16_t has the limit as well:
// 2 columns beside a single element.
TEST(BlockBorder, IsNoWiderThanWhatItMirrors) {
  GuardedBlock<uint8_t> row = blockOf({"123"}), wide(7, 1);
  EXPECT_EQ(VBlkExpand_Mirror(wide.get(), row.get(), 4, 0), 2);
  EXPECT_EQ(VBlkExpand_Mirror(wide.get(), row.get(), 0, 0), 2) << "on the right";
  GuardedBlock<int16_t> small(1, 1), around(4, 3);
  EXPECT_EQ(VBlkExpand_set0_i16(around.get(), small.get(), 2, 1), 2);
}

// The table has a row and a column of zeros more than the block, so 2 by 2 elements need 3 by 3
// sums. Its last entry is 1 + 2 + 3 + 4 = 10.
TEST(BlockValues, TablesSumWhatLiesAboveAndLeft) {
  GuardedBlock<uint8_t> block = blockOf({"12", "34"});
  std::array<uint32_t, 9> sums;
  VBlkIntegral(block.get(), sums.data(), 3);
  EXPECT_EQ(sums, (std::array<uint32_t, 9>{0, 0, 0, 0, 1, 3, 0, 4, 10}));

  GuardedBlock<uint8_t> pairs = blockOf({"1526", "3748"});
  // The width counts pairs here, while blockOf made it 4 from the characters. The first values of
  // the pairs are 1, 2, 3, 4 and give the sums from above; the second ones are 5, 6, 7, 8 and add
  // up to 26.
  pairs.get()->i32Width = 2;
  std::array<uint32_t, 9> second;
  VBlkIntegralUV(pairs.get(), sums.data(), second.data(), 3);
  EXPECT_EQ(sums, (std::array<uint32_t, 9>{0, 0, 0, 0, 1, 3, 0, 4, 10}));
  EXPECT_EQ(second, (std::array<uint32_t, 9>{0, 0, 0, 0, 5, 11, 0, 12, 26}));
}

TEST(BlockValues, DilationTakesTheLargestNeighbour) {
  std::mt19937 random(5);
  // Among the sizes are a single element and a block that is smaller than the radius in both
  // directions.
  for (const auto& [width, height, radius] : {std::array{1, 1, 1}, {37, 5, 3}, {5, 41, 7}, {70, 33, 2}, {9, 8, 100}}) {
    SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height) + ", radius " + std::to_string(radius));
    GuardedBlock<uint8_t> block(width, height), dilated(width, height);
    fillRandom(block.plane(), random);
    ASSERT_EQ(VBlkDilate(nullptr, block.get(), dilated.get(), radius), 0);
    uint32_t largestOfAll = 0;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        uint8_t largest = 0;
        // The window is cut at the edges of the block, so nothing outside counts as a neighbour.
        for (int j = std::max(y - radius, 0); j <= std::min(y + radius, height - 1); ++j)
          for (int i = std::max(x - radius, 0); i <= std::min(x + radius, width - 1); ++i)
            largest = std::max(largest, block.at(i, j));
        ASSERT_EQ(dilated.at(x, y), largest) << x << "," << y;
        largestOfAll = std::max<uint32_t>(largestOfAll, largest);
      }
    // An element lies in its own window, so the largest dilated value is also the largest of the
    // block.
    EXPECT_EQ(VBlkMaxValue(block.get()), largestOfAll);
    // Dilating in place must give the same, although the input is overwritten on the way.
    VBlkDilate(nullptr, block.get(), block.get(), radius);
    EXPECT_TRUE(samePixels(block.plane(), dilated.plane()));
    EXPECT_TRUE(block.intact());
  }
}

// The table holds its own indices, so the result shows which entry was read: the signed value plus
// 128. 0x80 is -128 and finds entry 0, 0 finds 128 and 0x7F finds 255.
TEST(BlockValues, SignedElementsFindTheirEntry) {
  std::array<uint8_t, 256> table;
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
    // Three channels lie side by side, so channel 2 of column 4 is byte 4 * 3 + 2 = 14 of its row.
    for (int i = 0; i < 15; ++i) EXPECT_EQ(channel.at(i % 5, i / 5), plane(*image).row(i / 5)[i % 5 * 3 + c]);
  }
  EXPECT_TRUE(channel.intact());
  // Channels count from 0, so 3 is the first that doesn't exist.
  EXPECT_EQ(VBlkExtractOneChanel(image.get(), channel.get(), 3), 2);
  // Changes just the label; the format must be refused before the channel is looked at.
  image->u32PixelArrayFormat = kPixelGray;
  EXPECT_EQ(VBlkExtractOneChanel(image.get(), channel.get(), 1), -4);

  const VRECT rect = {1, 1, 4, 3};
  const VBLK part = VMskCrop(channel.get(), &rect);
  // The crop points into the block and keeps its pitch, so it shares the elements instead of
  // copying them.
  EXPECT_EQ(part.pu8Data, &channel.at(1, 1));
  EXPECT_TRUE(part.i32Width == 3 && part.i32Height == 2 && part.i32Pitch == channel.get()->i32Pitch);
}

// A difference of two bytes runs from -255 to 255, which 16 bits hold without loss, so b + (a - b)
// is exactly a in both planes. The second addition writes over its own input.
TEST(ImageDifference, SixteenBitsBringTheImageBack) {
  std::mt19937 random(7);
  GuardedImage a(kPixelNV21, 38, 22), b(kPixelNV21, 38, 22, 2), sum(kPixelNV21, 38, 22, 5);
  GuardedImage difference(kPixelNV21_16, 38, 22);
  a.fillRandom(random);
  b.fillRandom(random);
  ASSERT_EQ(VImgSub_I16(a.get(), b.get(), difference.get()), 0);
  ASSERT_EQ(VImgAdd_I16(b.get(), difference.get(), sum.get()), 0);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(samePixels(plane(*sum, i), plane(*a, i)));
  ASSERT_EQ(VImgAdd_I16(b.get(), difference.get(), b.get()), 0);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(samePixels(plane(*b, i), plane(*a, i)));
  EXPECT_TRUE(difference.intact() && sum.intact() && b.intact());

  // The difference needs the format with 16 bits: a destination with 8 gives -1, a source with 16
  // gives -4.
  EXPECT_EQ(VImgSub_I16(a.get(), b.get(), sum.get()), -1);
  EXPECT_EQ(VImgSub_I16(difference.get(), b.get(), difference.get()), -4);
}

// In 8 bits the difference stops at -128 and 127, so the sum may fall short: from 0 to 200 the
// step is 127 and the sum 127. It can't leave the byte range, as a shortened step still ends
// between the two values.
TEST(ImageDifference, SignedBytesSaturate) {
  std::mt19937 random(8);
  GuardedImage a(kPixelNV21, 38, 22), b(kPixelNV21, 38, 22, 2), difference(kPixelNV21, 38, 22), sum(kPixelNV21, 38, 22);
  ASSERT_EQ(VImgSub(a.fillRandom(random).get(), b.fillRandom(random).get(), difference.get()), 0);
  ASSERT_EQ(VImgAdd(b.get(), difference.get(), sum.get()), 0);
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < 22 >> i; ++y)
      for (int x = 0; x < 38; ++x) {
        const int from = plane(*b, i).row(y)[x], step = std::clamp(plane(*a, i).row(y)[x] - from, -128, 127);
        ASSERT_EQ(static_cast<int8_t>(plane(*difference, i).row(y)[x]), step) << x << "," << y;
        ASSERT_EQ(plane(*sum, i).row(y)[x], from + step) << x << "," << y;
      }
  // Adds in place, where the values aren't compared, just the result code and the guard.
  ASSERT_EQ(VImgAdd(a.get(), difference.get(), a.get()), 0);
  EXPECT_TRUE(difference.intact() && sum.intact() && a.intact());
}

// In the third case the left edge comes from the last row and the right edge from the first, with
// an empty row between them, so no single row shows the whole box.
TEST(MaskBounds, HoldAllThatIsSetAndNoMore) {
  const struct {
    Text mask;
    VRECT box;
  } cases[] = {{{"...", "..."}, {0, 0, 0, 0}},
               {{"....", ".1..", "...."}, {1, 1, 2, 2}},
               {{"...2", "....", "1..."}, {0, 0, 4, 3}},
               {{"....", "..11", ".2.."}, {1, 1, 4, 3}}};
  for (const auto& [mask, expected] : cases) {
    const VRECT box = boundsOf(blockOf(mask).plane());
    EXPECT_EQ(std::tie(box.left, box.top, box.right, box.bottom),
              std::tie(expected.left, expected.top, expected.right, expected.bottom));
  }
}

TEST(ImageDifference, RegionsAreTakenInPairs) {
  GuardedImage a(kPixelNV21, 8, 8), b(kPixelNV21, 8, 8), difference(kPixelNV21_16, 8, 8);
  for (int i = 0; i < 2; ++i) {
    a.fill(i, 3);
    b.fill(i, 5);
  }
  // The region is 5 by 5, but whole pairs make it 4 by 4 from (1, 1). The empty one is a single
  // row high, which leaves no pair, so the call succeeds and writes nothing in row 5.
  const VRECT region = {1, 1, 6, 6}, empty = {0, 5, 8, 6};
  ASSERT_EQ(VImgSub_I16_ROI(a.get(), b.get(), &empty, difference.get()), 0);
  ASSERT_EQ(VImgSub_I16_ROI(a.get(), b.get(), &region, difference.get()), 0);
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < 8 >> i; ++y)
      for (int x = 0; x < 8; ++x) {
        const auto* row = reinterpret_cast<const int16_t*>(plane(*difference, i).row(y));
        // In the second plane, with half the rows, the region takes rows 0 and 1 and the same
        // columns 1 to 4. Inside, 3 - 5 gives -2.
        const bool isInside = x >= 1 && x < 5 && (i ? y < 2 : y >= 1 && y < 5);
        EXPECT_EQ(row[x] == -2, isInside) << "plane " << i << ": " << x << "," << y;
      }

  // The region ends at the last column of an odd width; the guard shows whether a pair was written
  // across that edge.
  GuardedImage odd(kPixelNV21, 7, 4), oddDifference(kPixelNV21_16, 7, 4);
  const VRECT toTheEdge = {1, 0, 7, 4};
  ASSERT_EQ(VImgSub_I16_ROI(odd.get(), odd.get(), &toTheEdge, oddDifference.get()), 0);
  EXPECT_TRUE(oddDifference.intact());
}

}  // namespace
