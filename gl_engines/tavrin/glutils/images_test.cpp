/*
 * Checks the image helpers that need no GL context: adding detail with its limits and refusals,
 * and making a YV12 image to convert NV21 into.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "kelo/tavrin_glutils.h"
#include "testing/guarded_image.h"

namespace tavrin {
namespace {

using kelo::plane;
using kelo::testing::GuardedImage;

TEST(GlutilsImages, detailIsAddedInPairs) {
  GuardedImage more(kPixelNV21, 18, 4), less(kPixelNV21, 18, 4), image(kPixelNV21, 18, 4);
  for (const int i : {0, 1}) more.fill(i, 30), less.fill(i, 20), image.fill(i, 250);
  // Odd on purpose; the result covers 16 columns.
  more->i32Width = 17;
  EXPECT_EQ(TavrinGlutils::AddDetail(*more, *less, *image), 0);
  // 260 is cut to 255.
  EXPECT_EQ(plane(*image).row(1)[15], 255);
  EXPECT_EQ(plane(*image).row(1)[16], 250);
  EXPECT_TRUE(image.intact());
  VImage broken = *image;
  broken.ppu8Plane[1] = nullptr;
  broken.pi32Pitch[0] = 4;
  // Each plane is refused for its own reason, and the results are joined.
  EXPECT_EQ(TavrinGlutils::AddDetail(*more, *less, broken), 3 | 4);
}

TEST(GlutilsImages, imagesAreMadeAndConverted) {
  std::mt19937 random(1);
  GuardedImage nv21(kPixelNV21, 10, 6);
  nv21.fillRandom(random);
  const VImage yv12 = TavrinGlutils::CreateYV12(11, 7);
  ASSERT_EQ(yv12.i32Width, 10);
  // 10 bytes, padded to 12.
  EXPECT_EQ(yv12.pi32Pitch[0], 12);
  TavrinGlutils::NV212YV12(*nv21, yv12);
  EXPECT_TRUE(kelo::testing::samePixels(plane(*nv21), plane(yv12)));
  // V comes first in a pair, at the even byte.
  EXPECT_EQ(plane(yv12, 1).row(2)[4], plane(*nv21, 1).row(2)[8]);
  EXPECT_EQ(plane(yv12, 2).row(2)[4], plane(*nv21, 1).row(2)[9]);
  // Frees the other planes as well, which lie in the same block.
  free(yv12.ppu8Plane[0]);
}

}  // namespace
}  // namespace tavrin
