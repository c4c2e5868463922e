/*
 * Tests that blocks taken through the image library's owners and the utility library's allocator
 * are counted under their pool and come back to it, and that a wrong release ends the program.
 */
#include "standins/mempool/counting_pool.h"

#include <gmock/gmock.h>

#include "imagelib/base/cv_memory.h"
#include "imagelib/base/owned.h"
#include "phone/oqe.h"

namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Only their addresses matter, as handles of two different pools.
int pool, otherPool;

TEST(MemoryPool, everyRecordReturnsWhatItTook) {
  {
    kelo::OwnedImage image;
    kelo::OwnedBlock mask;
    kelo::OwnedBlockF32 weights;
    ASSERT_TRUE(image.create(&pool, 64, 48, kPixelNV21).ok());
    ASSERT_TRUE(mask.create(&pool, 64, 48).ok());
    ASSERT_TRUE(weights.create(&pool, 64, 48).ok());
    const kelo::CvBuffer<int> rows = kelo::cvBuffer<int>(&pool, 10, "rows");
    // The image takes two blocks under one tag, hence the repeated name.
    EXPECT_THAT(liveBlocks(&pool), ElementsAre("VBlkCreate", "VBlkCreate_f32", "VImgCreate", "VImgCreate", "rows"));
    EXPECT_EQ(keloMemPoolCpuCacheSyncStart(&pool, mask->pu8Data), 0);
    EXPECT_EQ(keloMemPoolCpuCacheSyncEnd(&pool, mask->pu8Data), 0);
  }
  // The owners went out of scope above and must have released everything.
  EXPECT_THAT(liveBlocks(&pool), IsEmpty());
}

TEST(MemoryPool, servesTheUtilityLibrary) {
  oqe::MemAlloctor allocator(&pool, "fenx", "faces");
  void* memory = allocator.malloc(100);
  EXPECT_THAT(liveBlocks(&pool), ElementsAre("faces"));
  allocator.free(memory);
  EXPECT_THAT(liveBlocks(&pool), IsEmpty());
}

TEST(MemoryPoolDeathTest, aBlockOfAnotherPoolEndsTheProgram) {
  kelo::OwnedBlock block;
  ASSERT_TRUE(block.create(&pool, 8, 8).ok());
  // The statement runs in a child process, so the block is still alive here and is released
  // normally at the end.
  EXPECT_DEATH(keloMemPoolFree(&otherPool, block->pu8Data), "VBlkCreate's block of pool");
  EXPECT_DEATH(keloMemPoolFree(&pool, &otherPool), "is no block of a pool");
}

}  // namespace
