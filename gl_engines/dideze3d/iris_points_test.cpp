/*
 * Checks the eye points on the standard outline, then single irises whose results can be worked
 * out by hand.
 */
#include "gl_engines/dideze3d/iris_points.h"

#include <gtest/gtest.h>

#include "face_model/standard_face.h"

namespace kelo {
namespace {

TEST(IrisPoints, lieInAndAroundBothEyes) {
  const std::array<EyePoints, 2> eyes = CalcFaceIrisPts(kStandardOutline);
  EXPECT_EQ(eyes[1].edge[0], kStandardOutline[kRightEye.first]);
  // Points 0 and 6 of the twelve lie half the contour apart.
  const auto widthOf = [](const EyeContour& contour) { return contour[6].x - contour[0].x; };
  EXPECT_NEAR(widthOf(eyes[0].around), 1.8f * static_cast<float>(widthOf(eyes[0].edge)), 2);

  // Upright, the same leaning, and of no size.
  const IrisPoints upright = CalcOneIrisPts({90, 50}, {100, 50}, {110, 50}).value();
  EXPECT_EQ(upright[3].x, 100);
  EXPECT_EQ(upright[4].x, 100);
  EXPECT_EQ(std::abs(upright[3].y - upright[4].y), 20);
  const VRECT box = boxOf(std::span(upright).subspan(5, 4)), wide = boxOf(std::span(upright).subspan(9, 4));
  EXPECT_NEAR(box.right - box.left, 20, 1);
  // A fifth of 20 on both sides: 20 + 2 * 4 = 28.
  EXPECT_NEAR(wide.right - wide.left, 28, 1);
  // From centre to edge is (8, 6), of length 10; turned, it is (6, -8), so the ends lie 12 and 16
  // apart.
  const IrisPoints leaning = CalcOneIrisPts({92, 44}, {100, 50}, {108, 56}).value();
  EXPECT_EQ(std::abs(leaning[3].x - leaning[4].x), 12);
  EXPECT_EQ(std::abs(leaning[3].y - leaning[4].y), 16);
  EXPECT_FALSE(CalcOneIrisPts({5, 5}, {5, 5}, {5, 5}));
}

}  // namespace
}  // namespace kelo
