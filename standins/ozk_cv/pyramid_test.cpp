/*
 * Tests ozkSynthesisBlockExp as the inverse of an analysis written out here. analyse makes a
 * coarse image and a detail image from a random picture, and the synthesis must return that
 * picture exactly. A second test uses small fixed images for saturation and for sizes that must be
 * refused.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "phone/ozk_cv.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// One level of a Laplacian pyramid, written out as the four cases of its expansion.
void analyse(ConstPlane source, Plane coarse, Plane detail) {
  // Repeats the border samples outwards, as the synthesis does by holding its indices to the last
  // row and column.
  const auto at = [](ConstPlane plane, int x, int y) -> int {
    return plane.row(std::clamp(y, 0, plane.height - 1))[std::clamp(x, 0, plane.width - 1)];
  };
  for (int y = 0; y < coarse.height; ++y)
    for (int x = 0; x < coarse.width; ++x) {
      // The middle sample weighs 4, the four beside it 2 and the corners 1, together 16. A flat
      // area of 100 sums to 1600 and comes out as 100 again.
      int sum = 0;
      for (int i = -1; i <= 1; ++i)
        for (int j = -1; j <= 1; ++j) sum += (2 - std::abs(i)) * (2 - std::abs(j)) * at(source, 2 * x + j, 2 * y + i);
      coarse.row(y)[x] = static_cast<uint8_t>(sum >> 4);
    }
  for (int y = 0; y < source.height; ++y)
    for (int x = 0; x < source.width; ++x) {
      // Pixel 5 lies between coarse samples 2 and 3, pixel 4 exactly on sample 2.
      const int c = x / 2, r = y / 2;
      const int here = at(coarse, c, r), right = at(coarse, c + 1, r), below = at(coarse, c, r + 1),
                diagonal = at(coarse, c + 1, r + 1);
      int expanded = here;
      // Two rounded means and then the mean of those, in the same order as the synthesis. Another
      // order can differ by one, and the picture would no longer match exactly.
      if (x % 2 && y % 2)
        expanded = (((here + below + 1) >> 1) + ((right + diagonal + 1) >> 1) + 1) >> 1;
      else if (x % 2)
        expanded = (here + right + 1) >> 1;
      else if (y % 2)
        expanded = (here + below + 1) >> 1;
      // A negative difference wraps, so -3 is stored as 253, and the synthesis reads it back as
      // -3.
      detail.row(y)[x] = static_cast<uint8_t>(source.row(y)[x] - expanded);
    }
}

// Packs 4 x 2 as 4 | 2 << 32, the form in which the synthesis takes its size.
int64_t packed(const ozkImage& image) { return image.i32Width | int64_t{image.i32Height} << 32; }

TEST(OzkSynthesis, undoesTheAnalysis) {
  std::mt19937 random(1);
  for (int round = 0; round < 50; ++round) {
    // At least 2, so that halving doesn't give a coarse image without columns or rows.
    const int width = 2 + static_cast<int>(random() % 40), height = 2 + static_cast<int>(random() % 40);
    SCOPED_TRACE(::testing::Message() << width << " x " << height);
    GuardedImage source(kPixelGray, width, height), level(kPixelGray, width, height, 5),
        coarse(kPixelGray, width / 2, height / 2, 3);
    const Plane pixels = plane(*source);
    // With wider values a difference could pass 127 and come back with the wrong sign.
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) pixels.row(y)[x] = 64 + random() % 128;  // no detail beyond eight bits
    analyse(pixels, plane(*coarse), plane(*level));
    // The detail is overwritten by the result, so a pixel that read its neighbour's detail would
    // show up here.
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
  // 200 + 100 is held at 255.
  EXPECT_EQ(detail->ppu8Plane[0][0], 255);
  // The coarse image is a column short of the two that a width of 4 needs.
  EXPECT_EQ(ozkSynthesisBlockExp(detail.get(), 0, packed(*detail), small.get(), detail.get()), 3);
  // Asks for a width of 5, one more than detail and output have.
  EXPECT_EQ(ozkSynthesisBlockExp(detail.get(), 0, 5 | 4ll << 32, coarse.get(), detail.get()), 3);
  // A bare 4 is a width without a height.
  EXPECT_EQ(ozkSynthesisBlockExp(detail.get(), 0, 4, coarse.get(), detail.get()), 3);
}

}  // namespace
}  // namespace kelo
