/*
 * Fills a plane from its edge as the despot code's holes would be: spread values divided by spread
 * weights. The sizes include odd, narrow and large planes, each spread in place with one pyramid,
 * so that its memory is reused.
 */
#include "engines/face_beauty/despot/convolution_pyramid.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(ConvolutionPyramid, fillsAHoleSmoothlyFromItsEdge) {
  ConvolutionPyramid pyramid;
  for (const auto& [width, height] : {std::pair(5, 4), {9, 30}, {100, 100}, {300, 180}}) {
    SCOPED_TRACE(width);
    const auto fill = [&, w = width, h = height](auto value) {
      GuardedBlock<float> values(w, h);
      // Only the outermost rows and columns have values; the inside is the hole.
      for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) values.at(x, y) = x % (w - 1) == 0 || y % (h - 1) == 0 ? value(x) : 0;
      pyramid.spread(values.plane(), values.plane());
      EXPECT_TRUE(values.intact());
      return values;
    };
    const auto weights = fill([](int) { return 1.0f; }), even = fill([](int) { return 150.0f; });
    const auto ramp = fill([&, w = width](int x) { return 100 + 100 * static_cast<float>(x) / static_cast<float>(w); });
    for (int y = 1; y < height - 1; ++y)
      for (int x = 1; x < width - 1; ++x) {
        // Spreading is linear, so an even edge gives its own value back but for rounding.
        ASSERT_NEAR(even.at(x, y) / weights.at(x, y), 150, 0.01f);
        // A ramp is met only roughly, hence the wide tolerance.
        ASSERT_NEAR(ramp.at(x, y) / weights.at(x, y), 100 + 100 * x / width, 10);
      }
  }
}

}  // namespace
}  // namespace kelo
