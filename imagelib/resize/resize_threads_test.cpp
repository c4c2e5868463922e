// Rows that are resized on any threads are the same.
#include <gtest/gtest.h>

#include "imagelib/resize/area_resize.h"
#include "imagelib/resize/resize.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(ResizeOnThreads, makesTheSamePicture) {
  std::mt19937 random(1);
  vthreadpool_handle* const pool = vthreadpool_create(3, 0, "test", 0);
  GuardedBlock<uint8_t> source(135, 97);
  testing::fillRandom(source.plane(), random);
  for (const auto& [width, height] : {std::pair(45, 31), {60, 77}, {300, 211}}) {
    SCOPED_TRACE(width);
    GuardedBlock<uint8_t> alone(width, height), together(width, height);
    const auto expectSame = [&](const char* how, auto resize) {
      ASSERT_TRUE(resize(Threads(), alone.plane()).ok()) << how;
      ASSERT_TRUE(resize(Threads(pool), together.plane()).ok()) << how;
      EXPECT_TRUE(testing::samePixels(alone.plane(), together.plane())) << how;
      EXPECT_TRUE(together.intact()) << how;
    };
    expectSame("area", [&](Threads threads, Plane out) { return resizeArea(threads, source.plane(), out); });
    expectSame("pixels", [&](Threads threads, Plane out) { return resizePixels(source.plane(), out, 3, threads); });
  }
  vthreadpool_destroy(pool);
}

}  // namespace
}  // namespace kelo
