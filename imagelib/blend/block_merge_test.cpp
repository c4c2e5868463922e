/*
 * Checks the block merges against the same mix worked out sample by sample, with masks coarser
 * than, equal to and finer than the block, for a part and for the whole. It also covers a mask
 * without data, which gives the overlay, and blocks of unequal size, which are refused.
 */
#include <gtest/gtest.h>

#include <utility>

#include "imagelib/base/result.h"
#include "kelo/blend.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::fillRandom;
using testing::GuardedBlock;

TEST(BlockMerge, mixesThroughAMaskOfAnyScale) {
  std::mt19937 random(5);
  // The 11 x 5 mask runs out before the block does: from row 17 on, the step leads to mask row 5,
  // and the last row, 4, has to serve.
  for (const auto& [maskWidth, maskHeight] : {std::pair{11, 5}, {37, 21}, {50, 60}}) {
    GuardedBlock<uint8_t> base(37, 21), overlay(37, 21), out(37, 21), mask(maskWidth, maskHeight);
    for (const auto* block : {&base, &overlay, &mask}) fillRandom(block->plane(), random);
    mask.at(0, 0) = 0, mask.at(maskWidth / 2, maskHeight / 2) = 255;
    const VRECT part = {3, 2, 30, 19};  // sees its own part of the mask
    // The part comes first: outside it `out` must still hold its filling of 0xCD, which the merge
    // of the whole block then overwrites.
    for (const VRECT* rect : {&part, static_cast<const VRECT*>(nullptr)}) {
      ASSERT_EQ(rect ? VMergeBlkByMaskEx(base.get(), overlay.get(), out.get(), mask.get(), rect)
                     : VMergeBlkByMask(base.get(), overlay.get(), out.get(), mask.get()),
                kOk);
      for (int y = 0; y < 21; ++y)
        for (int x = 0; x < 37; ++x) {
          const int step = (maskWidth << 16) / 37;  // also from row to row, as strips are merged under a whole mask
          const int share = mask.at(x * step >> 16, std::min(y * step >> 16, maskHeight - 1));
          const int mixed = ((255 - share) * base.at(x, y) + share * overlay.at(x, y) + 128) / 255;
          const bool isInside = !rect || (x >= 3 && x < 30 && y >= 2 && y < 19);
          ASSERT_EQ(out.at(x, y), isInside ? mixed : 0xCD) << x << ", " << y;
        }
      EXPECT_TRUE(out.intact());
    }
    const VBLK none = {};
    ASSERT_EQ(VMergeBlkByMask(base.get(), overlay.get(), out.get(), &none), kOk);
    EXPECT_TRUE(testing::samePixels(overlay.plane(), out.plane()));
  }
  GuardedBlock<uint8_t> block(8, 6), other(7, 6);
  EXPECT_EQ(VMergeBlkByMask(block.get(), other.get(), block.get(), block.get()), kInvalidValue);
}

}  // namespace
}  // namespace kelo
