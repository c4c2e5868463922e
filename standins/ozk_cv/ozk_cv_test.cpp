/*
 * Tests the pyramid synthesis together with creating and resizing images. For the synthesis,
 * analyse splits a random picture into a half-size coarse image and a detail image, and
 * ozkSynthesisBlockExp has to put the same picture together again, bit for bit. Fixed small images
 * then cover saturation and refused sizes.
 */
#include "phone/ozk_cv.h"

#include <gmock/gmock.h>

#include <random>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// One level of a Laplacian pyramid, written out as the four cases of its expansion.
void analyse(ConstPlane source, Plane coarse, Plane detail) {
  // Positions outside the plane are held to its edge, so the filter and the expansion can ask for
  // neighbours beyond the border.
  const auto at = [](ConstPlane plane, int x, int y) -> int {
    return plane.row(std::clamp(y, 0, plane.height - 1))[std::clamp(x, 0, plane.width - 1)];
  };
  for (int y = 0; y < coarse.height; ++y)
    for (int x = 0; x < coarse.width; ++x) {
      // The weights are 1, 2, 1 in both directions. They add up to 16, which the shift by 4
      // divides out, dropping the remainder.
      int sum = 0;
      for (int i = -1; i <= 1; ++i)
        for (int j = -1; j <= 1; ++j) sum += (2 - std::abs(i)) * (2 - std::abs(j)) * at(source, 2 * x + j, 2 * y + i);
      coarse.row(y)[x] = static_cast<uint8_t>(sum >> 4);
    }
  for (int y = 0; y < source.height; ++y)
    for (int x = 0; x < source.width; ++x) {
      const int c = x / 2, r = y / 2;
      const int here = at(coarse, c, r), right = at(coarse, c + 1, r), below = at(coarse, c, r + 1),
                diagonal = at(coarse, c + 1, r + 1);
      int expanded = here;
      // The order of rounding matters and has to match the synthesis: first down each column, then
      // across. With below at 1 and the other three at 0 this gives 1, where a single rounded mean
      // of all four would give 0.
      if (x % 2 && y % 2)
        expanded = (((here + below + 1) >> 1) + ((right + diagonal + 1) >> 1) + 1) >> 1;
      else if (x % 2)
        expanded = (here + right + 1) >> 1;
      else if (y % 2)
        expanded = (here + below + 1) >> 1;
      // The byte keeps the difference modulo 256. Read back as signed, it is right for differences
      // from -128 to 127.
      detail.row(y)[x] = static_cast<uint8_t>(source.row(y)[x] - expanded);
    }
}

// Width in the lower 32 bits, height in the upper. The height is widened before the shift, which
// an int couldn't hold.
int64_t packed(const ozkImage& image) { return image.i32Width | int64_t{image.i32Height} << 32; }

TEST(OzkSynthesis, undoesTheAnalysis) {
  // The fixed seed gives the same pictures in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 50; ++round) {
    // Sides run from 2 to 41, so half of one is at least 1. Odd sides matter most: at width 5 the
    // coarse image has two columns, and the last pixel has to make do with the second.
    const int width = 2 + static_cast<int>(random() % 40), height = 2 + static_cast<int>(random() % 40);
    SCOPED_TRACE(::testing::Message() << width << " x " << height);
    GuardedImage source(kPixelGray, width, height), level(kPixelGray, width, height, 5),
        coarse(kPixelGray, width / 2, height / 2, 3);
    const Plane pixels = plane(*source);
    // Values from 64 to 191 lie at most 127 apart.
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) pixels.row(y)[x] = 64 + random() % 128;  // no detail beyond eight bits
    analyse(pixels, plane(*coarse), plane(*level));
    // level is both detail and output, so this also shows that the synthesis can work in place.
    ASSERT_EQ(ozkSynthesisBlockExp(level.get(), 0, packed(*level), coarse.get(), level.get()), 0);
    EXPECT_TRUE(testing::samePixels(pixels, plane(*level)));
    EXPECT_TRUE(level.intact() && coarse.intact());
  }
}

TEST(OzkSynthesis, staysInsideItsImages) {
  GuardedImage detail(kPixelGray, 4, 4), coarse(kPixelGray, 2, 2), small(kPixelGray, 1, 2);
  VImgSet(coarse.get(), 0);
  std::fill_n(coarse->ppu8Plane[0], 2, 200);
  std::fill_n(detail->ppu8Plane[0], 2, 100);
  EXPECT_EQ(ozkSynthesisBlockExp(detail.get(), 0, packed(*detail), coarse.get(), detail.get()), 0);
  // The coarse image gives 200 and the detail adds 100; the sum of 300 must stop at 255 and not
  // wrap to 44.
  EXPECT_EQ(detail->ppu8Plane[0][0], 255);
  // Four columns need two coarse ones, and small has one.
  EXPECT_EQ(ozkSynthesisBlockExp(detail.get(), 0, packed(*detail), small.get(), detail.get()), 3);
  // Five columns are asked of images that have four.
  EXPECT_EQ(ozkSynthesisBlockExp(detail.get(), 0, 5 | 4ll << 32, coarse.get(), detail.get()), 3);
  // The upper half is empty, so the height is 0.
  EXPECT_EQ(ozkSynthesisBlockExp(detail.get(), 0, 4, coarse.get(), detail.get()), 3);
}

TEST(OzkImage, planesHoldEveryRow) {
  struct Case {
    uint32_t format;
    int width, height, planes;
  };
  // The last three cases expect no planes, since ozkImageCreate returns an empty image for them.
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
    // Code 3 is the answer for an image without memory, whether it never had any or has just lost
    // it.
    EXPECT_EQ(ozkImageFree(&image), c.planes ? 0 : 3);
    EXPECT_EQ(ozkImageFree(&image), 3);
  }
}

TEST(OzkResize, weighsTheNeighbours) {
  GuardedImage source(kPixelBGR, 4, 2), half(kPixelBGR, 2, 1, 0), same(kPixelBGR, 4, 2), gray(kPixelGray, 4, 2);
  // Row 0 holds 0, 5 and so on up to 55, row 1 the same plus 100.
  for (int y = 0; y < 2; ++y)
    for (int i = 0; i < 12; ++i) plane(*source).row(y)[i] = static_cast<uint8_t>(100 * y + 5 * i);
  ASSERT_EQ(ozkResize(source.get(), same.get(), 2), 0);
  EXPECT_TRUE(testing::samePixels(plane(*source), plane(*same)));
  ASSERT_EQ(ozkResize(source.get(), half.get(), 2), 0);
  // The fourth value comes from 30 and 45 above and 130 and 145 below: 87.5, rounded to 88.
  EXPECT_THAT(std::vector(half->ppu8Plane[0], half->ppu8Plane[0] + 6), ::testing::ElementsAre(58, 63, 68, 88, 93, 98));
  EXPECT_TRUE(half.intact());
  EXPECT_EQ(ozkResize(source.get(), gray.get(), 2), 4);
}

}  // namespace
}  // namespace kelo
