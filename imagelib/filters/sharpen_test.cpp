/*
 * Sharpens random details through both entry points and compares each pixel with a formula worked
 * out afresh, without the gain table. The runs vary the strength, the form and the presence of a
 * mask, and also check which rows and columns are written at all.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "imagelib/base/result.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

// What a detail becomes under a mask's value. The extended form divides by 256.
int sharpened(int detail, int mask, int strength, bool isExtended) {
  const int size = std::abs(detail);
  // Has to cut off fractions at the same places as the gain table, or the exact comparison below
  // fails. Size 3 gives 2295 / 16 = 143.
  const int growth =
      size == 128 ? 0 : static_cast<int>(size < 4 ? 255 * size * size / 16 : 255 * std::exp(-0.05 * size));
  const int strong = ((growth * (isExtended ? strength & 255 : strength) / 256 + 32) * detail) >> 5;
  const int sum = mask * detail + (255 - mask) * strong;
  return std::clamp(isExtended ? (sum + 128) >> 8 : sum / 255, -128, 127);
}

TEST(Sharpen, strengthensDetailWhereTheMaskLetsIt) {
  // The block spans columns 2 to 21 and rows 3 to 7, and only the neighbour above exists. The
  // region is 20 wide, so the mask of 10 columns has half its scale.
  constexpr VRECT kBlock = {2, 3, 22, 8}, kRegion = {0, 4, 20, 9}, kNeighbours = {0, 1, 0, 0};
  std::mt19937 random(2);
  // 300 tells the forms apart, because the extended one uses it as 44.
  for (const int strength : {1, 200, 300})
    for (const bool isExtended : {false, true})
      for (const bool isMasked : {false, true}) {
        SCOPED_TRACE(::testing::Message()
                     << "strength " << strength << (isExtended ? ", extended" : "") << (isMasked ? ", masked" : ""));
        GuardedBlock<uint8_t> detail(24, 10), out(24, 10), mask(10, 6);
        testing::fillRandom(detail.plane(), random);
        testing::fillRandom(mask.plane(), random);
        const uint8_t* from = detail.plane().data;
        const int64_t pitch = detail.plane().pitch;
        const VBLK* protection = isMasked ? mask.get() : nullptr;
        ASSERT_EQ(isExtended ? VGlobalSharpenBlock_EXT(nullptr, from, out.plane().data, pitch, &kBlock, protection,
                                                       &kRegion, &kNeighbours, 2, strength)
                             : VGlobalSharpenBlock(nullptr, from, out.plane().data, pitch, &kBlock, protection,
                                                   &kRegion, &kNeighbours, strength),
                  kOk);
        // The end stays at row 8 in each case, as there is no neighbour below.
        const int top = isMasked ? isExtended ? 1 : 2 : 3;  // the neighbour's rows are sharpened along
        for (int y = 0; y < 10; ++y)
          for (int x = 0; x < 24; ++x) {
            if (x < 2 || x >= 22 || y < top || y >= 8) {
              // Pixels outside the written area must still hold the output's initial 0xCD.
              ASSERT_EQ(out.at(x, y), 0xCD) << x << ", " << y;
              continue;
            }
            // Row y of the block is row 4 + y - 3 of the region, halved for the mask: row 7 reads
            // mask row 4.
            const int covered = isMasked ? mask.at((x - 2) / 2, (4 + y - 3) / 2) : 0;
            ASSERT_EQ(static_cast<int8_t>(out.at(x, y)),
                      sharpened(static_cast<int8_t>(detail.at(x, y)), covered, strength, isExtended))
                << x << ", " << y;
          }
        EXPECT_TRUE(out.intact());
      }
  uint8_t pixel = 0;
  // Zero strength is answered before the block is used, so a single pixel suffices here.
  EXPECT_EQ(VGlobalSharpenBlock(nullptr, &pixel, &pixel, 1, &kBlock, nullptr, nullptr, nullptr, 0), kDisabled);
}

}  // namespace
}  // namespace kelo
