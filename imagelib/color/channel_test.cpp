/*
 * Copies channels out of an image into a block and back into another image, and checks which
 * channel numbers each format accepts.
 */
#include <gtest/gtest.h>

#include <random>

#include "imagelib/base/result.h"
#include "kelo/color.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

TEST(Channel, MovesBetweenImageAndBlock) {
  std::mt19937 random(3);
  GuardedImage source(kPixelBGR, 5, 3), target(kPixelBGR, 5, 3), nv21(kPixelNV21, 4, 2);
  source.fillRandom(random);
  GuardedBlock<uint8_t> block(5, 3);
  // One block carries the channels in turn, so the images match only if each channel lands in its
  // own place.
  for (int channel = 0; channel < 3; ++channel) {
    ASSERT_EQ(VImgGetChannel(source.get(), block.get(), channel), kOk);
    ASSERT_EQ(VImgSetChannel(target.get(), block.get(), channel), kOk);
  }
  EXPECT_TRUE(testing::samePixels(plane(*source), plane(*target)));
  EXPECT_TRUE(block.intact() && target.intact());

  EXPECT_EQ(VImgGetChannel(source.get(), block.get(), 3), kInvalidValue);
  // NV21 offers its luma alone, as channel 0.
  EXPECT_EQ(VImgGetChannel(nv21.get(), block.get(), 1), kInvalidValue);
  EXPECT_EQ(VImgGetChannel(nv21.get(), block.get(), 0), kOk);
}

}  // namespace
}  // namespace kelo
