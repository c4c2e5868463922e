/*
 * Compares the corners of the box around four points with values worked out by hand, for an
 * upright axis with and without margins and for a lying one.
 */
#include <gmock/gmock.h>

#include <array>
#include <vector>

#include "imagelib/base/result.h"
#include "kelo/outline.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

std::array<int32_t, 8> boxAround(const std::vector<int32_t>& points, const std::array<int32_t, 4>& axis, float left = 0,
                                 float right = 0, float top = 0, float bottom = 0) {
  std::array<int32_t, 8> quad = {};
  EXPECT_EQ(CalcQuadVertexBox(nullptr, points.data(), static_cast<int>(points.size() / 2), axis.data(), quad.data(),
                              left, right, top, bottom),
            kOk);
  return quad;
}

TEST(QuadVertexBox, StandsAlongTheAxis) {
  const std::vector<int32_t> points = {10, 20, 50, 80, 30, 90, 20, 40};
  EXPECT_THAT(boxAround(points, {50, 10, 50, 90}), ElementsAre(10, 20, 10, 90, 50, 90, 50, 20));
  // The box is 40 wide and 70 high, so the sides move out by 10, 20, 7 and 14 pixels.
  EXPECT_THAT(boxAround(points, {50, 10, 50, 90}, 0.25f, 0.5f, 0.1f, 0.2f),
              ElementsAre(0, 13, 0, 104, 70, 104, 70, 13));

  // Upper end to the right: the box's top is the picture's right side.
  const std::array<int32_t, 8> lying = boxAround(points, {90, 50, 10, 50});
  const int expected[] = {50, 20, 10, 20, 10, 90, 50, 90};
  // A quarter turn in single precision can land just below a whole number and lose a pixel when
  // truncated, hence the tolerance of 1.
  for (size_t i = 0; i < lying.size(); ++i) EXPECT_NEAR(lying[i], expected[i], 1) << i;
}

}  // namespace
}  // namespace kelo
