/*
 * Checks the colour table on whole NV21 images, once with a table that should change nothing and
 * once with one that turns everything into a single colour. Both go through sizes with and without
 * a partial block at the edges and compare luma and chroma sample by sample.
 */
#include "imagelib/filters/color_table.h"

#include <gtest/gtest.h>

#include "testing/portrait.h"

namespace kelo {
namespace {

struct Size {
  int width, height;
};
// 198 x 238 has 99 x 119 chroma pairs, so the last column and row of 4 x 4 blocks hold half of
// their chroma.
constexpr Size kSizes[] = {{200, 240}, {198, 238}};  // the second ends within a block

template <class Check>
void forEachSample(const VImage& image, Check&& check) {
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < plane(image, i).height; ++y)
      for (int x = 0; x < plane(image, i).width; ++x) check(i, x, y);
}

TEST(ColorTable, ANeutralOneKeepsThePicture) {
  ColorTable neutral;
  // The last node would be 256 and is cut to 255, so even this table is not exact: 255 comes out
  // as (240 + 255 * 15 + 8) >> 4 = 254. Hence the tolerance below.
  for (int b = 0, i = 0; b < kTableNodes; ++b)
    for (int g = 0; g < kTableNodes; ++g)
      for (int r = 0; r < kTableNodes; ++r)
        for (const int node : {b, g, r}) neutral[i++] = static_cast<uint8_t>(std::min(16 * node, 255));
  for (const auto [width, height] : kSizes) {
    testing::Portrait portrait(width, height);
    testing::GuardedImage image = portrait.nv21(), before = portrait.nv21();
    ASSERT_TRUE(applyColorTable(nullptr, neutral, *image).ok());
    EXPECT_TRUE(image.intact());
    forEachSample(*image, [&](int i, int x, int y) {
      ASSERT_NEAR(plane(*image, i).row(y)[x], plane(*before, i).row(y)[x], 2) << i << ": " << x << ", " << y;
    });
  }
}

TEST(ColorTable, ReachesEveryEdge) {
  ColorTable red;
  for (size_t i = 0; i < red.size(); ++i) red[i] = i % 3 == 2 ? 200 : 0;
  for (const auto [width, height] : kSizes) {
    testing::GuardedImage image(kPixelNV21, width, height, width + 6);
    image.fill(0, 120).fill(1, 128);
    ASSERT_TRUE(applyColorTable(nullptr, red, *image).ok());
    EXPECT_TRUE(image.intact());
    forEachSample(*image, [&](int i, int x, int y) {
      // Red 200 alone has luma 0.299 * 200 = 60, V 128 + 100 = 228 and U 128 - 34 = 94. As the
      // picture is flat, an edge that was left out would still show 120 or 128.
      const int expected = i == 0 ? 60 : x % 2 == 0 ? 228 : 94;
      ASSERT_EQ(plane(*image, i).row(y)[x], expected) << i << ": " << x << ", " << y;
    });
  }
}

}  // namespace
}  // namespace kelo
