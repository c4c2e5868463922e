/*
 * Runs the mirroring and the zero-filling functions on random blocks and compares the results,
 * sample by sample, with positions computed independently. One helper takes the function, the kind
 * of border and its four widths; a second test covers borders that are too wide.
 */
#include "kelo/masks.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "imagelib/masks/testing/written_mask.h"

using namespace kelo;
using namespace kelo::testing;

namespace {

// expand(destination, source, left, top) puts a block into the middle of a larger one.
template <class T, class Expand>
void expectBorder(Expand expand, bool isMirrored, int left, int top, int right, int bottom) {
  SCOPED_TRACE("border " + std::to_string(left) + ", " + std::to_string(top));
  std::mt19937 random(1);
  GuardedBlock<T> block(7, 5), around(7 + left + right, 5 + top + bottom);
  // Samples lie between 1 and 100, so a border of zeros can't be mistaken for copied samples.
  for (int i = 0; i < 35; ++i) block.at(i % 7, i / 7) = static_cast<T>(random() % 100 + 1);
  ASSERT_EQ(expand(around.get(), block.get(), left, top), 0);
  // For size 7, -1 gives 0 and 9 gives 4.
  const auto mirrored = [](int at, int size) { return at < 0 ? -at - 1 : at < size ? at : 2 * size - 1 - at; };
  for (int y = -top; y < 5 + bottom; ++y)
    for (int x = -left; x < 7 + right; ++x) {
      const bool isInside = x >= 0 && x < 7 && y >= 0 && y < 5;
      // The position is mirrored just when needed: for a zero border wider than the block it would
      // fall outside.
      ASSERT_EQ(around.at(x + left, y + top), isInside || isMirrored ? block.at(mirrored(x, 7), mirrored(y, 5)) : 0)
          << x << ", " << y;
    }
  EXPECT_TRUE(around.intact());
}

TEST(BlockBorder, IsMirroredOrEmpty) {
  expectBorder<uint8_t>(VBlkExpand_Mirror, true, 3, 5, 7, 1);
  expectBorder<uint8_t>(VBlkExpand_Mirror_neon, true, 7, 0, 2, 5);
  expectBorder<float>(VBlkExpand_Mirror_f32, true, 1, 2, 3, 4);
  const auto byMargins = [](VBLK* destination, const VBLK* source, int left, int top) {
    const int32_t margins[] = {left, top, 4, 3};
    return VBlkExpand_Mirror_Ext(destination, source, margins);
  };
  expectBorder<uint8_t>(byMargins, true, 2, 5, 4, 3);
  expectBorder<int16_t>(VBlkExpand_set0_i16, false, 7, 5, 7, 5);
  // Left 9 and top 6 exceed the 7 by 5 block, which the 16-bit version would refuse.
  expectBorder<int32_t>(VBlkExpand_set0_i32, false, 9, 6, 2, 8);
  expectBorder<float>(VBlkExpand_set0_f32, false, 0, 2, 3, 1);
}

TEST(BlockBorder, IsNoWiderThanWhatItMirrors) {
  GuardedBlock<uint8_t> row = blockOf({"123"}), wide(7, 1);
  // Left 4 exceeds the 3 columns there are to mirror; left 0 leaves 7 - 3 = 4 on the other side.
  EXPECT_EQ(VBlkExpand_Mirror(wide.get(), row.get(), 4, 0), 2);
  EXPECT_EQ(VBlkExpand_Mirror(wide.get(), row.get(), 0, 0), 2) << "on the right";
  GuardedBlock<int16_t> small(1, 1), around(4, 3);
  EXPECT_EQ(VBlkExpand_set0_i16(around.get(), small.get(), 2, 1), 2);
}

}  // namespace
