// Rows that are resized on any threads are the same.
#include <gtest/gtest.h>

#include "imagelib/resize/resize.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(ResizeOnThreads, makesTheSamePicture) {
  std::mt19937 random(1);
  vthreadpool_handle* const pool = vthreadpool_create(3, 0, "test", 0);
  // Widths count bytes, so they are multiples of 3: 135 bytes are 45 pixels.
  GuardedBlock<uint8_t> source(135, 97);
  testing::fillRandom(source.plane(), random);
  for (const auto& [width, height] : {std::pair(45, 31), {60, 77}, {300, 211}}) {
    SCOPED_TRACE(width);
    GuardedBlock<uint8_t> alone(width, height), together(width, height);
    // The run without a pool is the reference for the threaded one.
    ASSERT_TRUE(resizePixels(source.plane(), alone.plane(), 3, {}).ok());
    ASSERT_TRUE(resizePixels(source.plane(), together.plane(), 3, Threads(pool)).ok());
    EXPECT_TRUE(testing::samePixels(alone.plane(), together.plane()));
    // Shows that no thread wrote outside its target.
    EXPECT_TRUE(together.intact());
  }
  vthreadpool_destroy(pool);
}

}  // namespace
}  // namespace kelo
