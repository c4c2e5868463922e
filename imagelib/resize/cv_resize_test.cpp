/*
 * Checks that a bilinear resize done in strips of four rows gives the same pixels, plane by plane,
 * as one call for the whole image.
 */
#include "imagelib/resize/cv_resize.h"

#include <gtest/gtest.h>

#include "imagelib/base/cv_log.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(CvResize, rowRangesTogetherEqualTheWholeImage) {
  std::mt19937 random(4);
  for (uint32_t format : {kPixelGray, kPixelNV21, kPixelU16})
    for (int size : {12, 24, 96, 192, 40}) {
      // From 48, sizes 12, 24, 96 and 192 are the four exact ratios and 40 is none of them. All
      // divide by 4, so the strips end at the last row.
      GuardedImage source(format, 48, 48), whole(format, size, size), parts(format, size, size);
      source.fillRandom(random);
      ASSERT_EQ(keloResizeBilinear(source.get(), whole.get(), nullptr), kCvOk);
      for (int row = 0; row < size; row += 4)
        ASSERT_TRUE(cvResizeBilinear(source.get(), parts.get(), row, row + 4, nullptr).ok());
      for (int i = 0; i < pixelFormat(format).planes; ++i)
        EXPECT_TRUE(testing::samePixels(plane(*whole, i), plane(*parts, i))) << format << ", " << size;
    }
}

}  // namespace
}  // namespace kelo
