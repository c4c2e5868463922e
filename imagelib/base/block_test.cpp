/*
 * Checks through the exported functions and the owning wrappers what happens to records that are
 * taken, null or empty, and that copies carry every pixel.
 */
#include <gtest/gtest.h>

#include "imagelib/base/owned.h"
#include "imagelib/base/result.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(Block, refusesARecordThatHoldsData) {
  testing::LogCapture log;
  OwnedBlock owner;
  ASSERT_TRUE(owner.create(nullptr, 5, 3).ok());
  // A second record with the same pointer. The refused call clears only this one, so the owner can
  // still free the data.
  VBLK taken = *owner;
  EXPECT_EQ(VBlkCreate(nullptr, &taken, 5, 3), kOutOfMemory);
  EXPECT_EQ(taken.pu8Data, nullptr);
  EXPECT_EQ(VBlkCreate(nullptr, nullptr, 5, 3), kNullArgument);
  EXPECT_EQ(VBlkRelease(nullptr, nullptr), kNullArgument);
}

// With width 0 the bytes need 0 * 5 + 128 = 128, the floats 0 * 5 * 4 = 0, and a request for
// nothing counts as no memory.
TEST(Block, emptyEightBitBlocksHaveABufferAndWideOnesDont) {
  testing::LogCapture log;
  OwnedBlock bytes;
  EXPECT_TRUE(bytes.create(nullptr, 0, 5).ok());
  EXPECT_NE(bytes->pu8Data, nullptr);
  OwnedBlockF32 words;
  EXPECT_EQ(words.create(nullptr, 0, 5), Cause::kNoMemory);
}

TEST(Block, copiesEveryElementType) {
  // The seed is fixed, so that a failure comes again with the same pixels.
  std::mt19937 random(2);
  GuardedBlock<uint8_t> bytes(7, 5), bytesCopy(7, 5, 6);
  testing::fillRandom(bytes.plane(), random);
  EXPECT_EQ(VBlkCopy(bytes.get(), bytesCopy.get()), kOk);
  EXPECT_TRUE(testing::samePixels(bytes.plane(), bytesCopy.plane()) && bytesCopy.intact());

  GuardedBlock<int16_t> shorts(7, 5), shortsCopy(7, 5, 6);
  testing::fillRandom(shorts.plane(), random);
  EXPECT_EQ(VBlkCopy_i16(shorts.get(), shortsCopy.get()), kOk);
  EXPECT_TRUE(testing::samePixels(shorts.plane(), shortsCopy.plane()) && shortsCopy.intact());
}

}  // namespace
}  // namespace kelo
