/*
 * Tests that a created image has the planes its format calls for and can be written down to the
 * last row, and that resizing gives values worked out by hand.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <vector>

#include "phone/ozk_cv.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(OzkImage, planesHoldEveryRow) {
  struct Case {
    uint32_t format;
    int width, height, planes;
  };
  // A plane count of 0 marks images that can't be created: an unsupported format, an empty side
  // and a side beyond the limit.
  for (const Case& c : {Case{kPixelBGR, 64, 64, 1}, Case{kPixelGray, 7, 5, 1}, Case{kPixelNV21, 200, 200, 2},
                        Case{kPixelYV12, 200, 200, 3}, Case{kPixelRGBA, 8, 8, 0}, Case{kPixelGray, 0, 8, 0},
                        Case{kPixelGray, 8, 1 << 30, 0}}) {
    SCOPED_TRACE(::testing::Message() << "format " << c.format << ", " << c.width << " x " << c.height);
    ozkImage image = ozkImageCreate(c.width, c.height, c.format);
    for (int i = 0; i < 4; ++i) {
      ASSERT_EQ(image.ppu8Plane[i] != nullptr, i < c.planes);
      if (i >= c.planes) continue;
      const Plane pixels = plane(image, i);
      EXPECT_EQ(pixels.pitch, pixels.width);
      for (int y = 0; y < pixels.height; ++y) std::fill_n(pixels.row(y), pixels.width, 1);  // the sanitizer looks on
    }
    // An image that was never created can't be freed, nor can one be freed twice.
    EXPECT_EQ(ozkImageFree(&image), c.planes ? 0 : 3);
    EXPECT_EQ(ozkImageFree(&image), 3);
  }
}

TEST(OzkResize, weighsTheNeighbours) {
  GuardedImage source(kPixelBGR, 4, 2), half(kPixelBGR, 2, 1, 0), same(kPixelBGR, 4, 2), gray(kPixelGray, 4, 2);
  for (int y = 0; y < 2; ++y)
    for (int i = 0; i < 12; ++i) plane(*source).row(y)[i] = static_cast<uint8_t>(100 * y + 5 * i);
  ASSERT_EQ(ozkResize(source.get(), same.get(), 2), 0);
  // At equal sizes every share is 0, so the pixels must come out unchanged.
  EXPECT_TRUE(testing::samePixels(plane(*source), plane(*same)));
  ASSERT_EQ(ozkResize(source.get(), half.get(), 2), 0);
  // Each value is the mean of four. The first comes from 0 and 15 in the upper row and 100 and 115
  // in the lower: 57.5, rounded to 58.
  EXPECT_THAT(std::vector(half->ppu8Plane[0], half->ppu8Plane[0] + 6), ::testing::ElementsAre(58, 63, 68, 88, 93, 98));
  EXPECT_TRUE(half.intact());
  EXPECT_EQ(ozkResize(source.get(), gray.get(), 2), 4);
}

}  // namespace
}  // namespace kelo
