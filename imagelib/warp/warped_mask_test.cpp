/*
 * Calls the exported warps on small images and checks the result code, size, origin and a few
 * telling pixels. Sources are either one flat value, which interpolation can't change, or random
 * pixels, where a shift shows up. The fill value differs from the flat source, so covered and
 * uncovered places can be told apart.
 */
#include <gmock/gmock.h>

#include <array>
#include <random>

#include "imagelib/base/owned.h"
#include "kelo/warp.h"
#include "phone/ozk_cv.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using testing::GuardedImage;

// The points span x from -3 to 7 and y from 3 to 12. Rounded out to even numbers that is -4 to 8
// and 2 to 14, hence the origin (-4, 2) and the 12 by 12 size.
TEST(WarpedImage, FitsTheDestinationPoints) {
  const std::array<int32_t, 6> from = {0, 0, 9, 0, 0, 9}, to = {-3, 3, 7, 3, -3, 12};
  const std::array<uint32_t, 3> triangle = {0, 1, 2};
  for (const uint32_t format : {kPixelGray, kPixelBGRA, kPixelNV21, kPixelYUV444, kPixelYV12}) {
    SCOPED_TRACE(format);
    GuardedImage source(format, 10, 10);
    for (int i = 0; i < pixelFormat(format).planes; ++i) source.fill(i, 200);
    OwnedImage image;
    std::array<int32_t, 2> origin;
    ASSERT_EQ(CreateWarpedImgByTriSeries(nullptr, nullptr, from.data(), to.data(), 3, triangle.data(), 1, source.get(),
                                         7, image.get(), origin.data()),
              0);
    EXPECT_THAT(origin, ElementsAre(-4, 2));
    EXPECT_EQ(image->i32Width, 12);
    EXPECT_EQ(image->i32Height, 12);
    // Pixel (3, 4) lies at (-1, 6) in the picture, inside the triangle. The index is in bytes, so
    // it is scaled by the pixel size.
    EXPECT_EQ(plane(*image).row(4)[3 * pixelFormat(format).pixelBits / 8], 200);
    for (int i = 0; i < pixelFormat(format).planes; ++i) {
      const Plane pixels = plane(*image, i);
      EXPECT_EQ(pixels.row(pixels.height - 1)[pixels.width - 1], 7);
    }
  }
}

// Points and triangle are valid here, which leaves the format as the reason for the 2.
TEST(WarpedImage, RefusesFormatsThatHaveNoWarp) {
  testing::LogCapture log;
  const std::array<int32_t, 6> points = {0, 0, 9, 0, 0, 9};
  const std::array<uint32_t, 3> triangle = {0, 1, 2};
  for (const uint32_t format : {kPixelI420, kPixelP010, kPixelRGBA}) {
    GuardedImage source(format, 10, 10);
    OwnedImage image;
    EXPECT_EQ(CreateWarpedImgByTriSeries(nullptr, nullptr, points.data(), points.data(), 3, triangle.data(), 1,
                                         source.get(), 7, image.get(), nullptr),
              2)
        << format;
  }
}

struct Mask {
  testing::GuardedBlock<uint8_t> source{8, 8};
  OwnedBlock warped;
  std::array<int32_t, 2> origin;

  Mask() {
    // A fixed seed gives the same pixels in each run.
    std::mt19937 random(4);
    testing::fillRandom(source.plane(), random);
  }
};

// Runs without and with a task pool. The triangle isn't flipped, so both forms must agree. Masks
// aren't rounded to even sizes: -3 to 7 gives 11 columns.
TEST(WarpedMask, FitsTheDestinationPoints) {
  const std::array<int32_t, 6> from = {0, 0, 7, 0, 0, 7}, to = {-3, 0, 7, 0, -3, 7};
  const std::array<uint32_t, 3> triangle = {0, 1, 2};
  void* const tasks = ozkMultithreadInit(nullptr, 2);
  for (void* handle : {static_cast<void*>(nullptr), tasks}) {
    Mask mask;
    ASSERT_EQ(CreateWarpedMaskByTriSeries(nullptr, handle, from.data(), to.data(), 3, triangle.data(), 1,
                                          mask.source.get(), 7, mask.warped.get(), mask.origin.data()),
              0);
    EXPECT_THAT(mask.origin, ElementsAre(-3, 0));
    EXPECT_EQ(mask.warped->i32Width, 11);
    EXPECT_EQ(mask.warped->i32Height, 8);
    EXPECT_EQ(plane(*mask.warped).row(0)[0], mask.source.at(0, 0));
    // The last pixel lies at (7, 7), beyond the triangle's slanted side, and keeps the fill.
    EXPECT_EQ(plane(*mask.warped).row(7)[10], 7);
  }
  ozkMultithreadUninit(tasks);
}

TEST(WarpedMask, FollowsThreePoints) {
  const std::array<int32_t, 6> points = {1, 1, 6, 2, 3, 7}, moved = {4, 3, 9, 4, 6, 9}, line = {0, 0, 2, 2, 5, 5};
  Mask mask;
  // `moved` is `points` shifted by (3, 2), so the pixels stay the same and just the origin
  // differs.
  for (const auto& [to, place] : {std::pair(points, std::array{0, 0}), std::pair(moved, std::array{3, 2})}) {
    mask.warped.release();
    ASSERT_EQ(CreateWarpedMaskBy3Pts(nullptr, points.data(), to.data(), mask.source.get(), 0, mask.warped.get(),
                                     mask.origin.data()),
              0);
    EXPECT_EQ(mask.origin, place);
    EXPECT_TRUE(testing::samePixels(plane(*mask.warped), mask.source.plane()));
  }
  // Points on one line are refused before a block is created, so the mask from the loop needs no
  // release first.
  EXPECT_EQ(CreateWarpedMaskBy3Pts(nullptr, line.data(), points.data(), mask.source.get(), 0, mask.warped.get(),
                                   mask.origin.data()),
            2);
}

TEST(WarpedMask, CountsPlacesFromItsFirstPixelWithoutAnOrigin) {
  const std::array<int32_t, 6> points = {1, 1, 6, 2, 3, 7}, moved = {2, 3, 7, 4, 4, 9};
  Mask mask;
  ASSERT_EQ(
      CreateWarpedMaskBy3Pts(nullptr, points.data(), moved.data(), mask.source.get(), 7, mask.warped.get(), nullptr),
      0);
  EXPECT_EQ(plane(*mask.warped).row(0)[0], 7);
  // The move is (1, 2), but the block is still 8 by 8 and now starts at (0, 0). The last column
  // and the last two rows of the source fall off, which leaves 7 by 6.
  EXPECT_TRUE(testing::samePixels(plane(*mask.warped).part(1, 2, 7, 6), mask.source.plane().part(0, 0, 7, 6)));
}

}  // namespace
}  // namespace kelo
