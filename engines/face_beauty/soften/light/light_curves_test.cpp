/*
 * Checks toneCurve with points on the diagonal, which must give back each level, and with a lifted
 * middle point, which the curve must meet without falling anywhere.
 */
#include "engines/face_beauty/soften/light/light_curves.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

ToneCurve curveThrough(std::initializer_list<Pixel> points) {
  ToneCurve curve;
  EXPECT_TRUE(toneCurve(points, curve).ok());
  return curve;
}

TEST(ToneCurve, goesThroughItsPoints) {
  const ToneCurve identity = curveThrough({{0, 0}, {128, 128}, {255, 255}}),
                  lifted = curveThrough({{0, 0}, {100, 120}, {255, 255}});
  for (int i = 0; i < 256; ++i) EXPECT_NEAR(identity[i], i, 0.01f);
  EXPECT_NEAR(lifted[100], 120, 0.5f);
  for (int i = 1; i < 256; ++i) EXPECT_GE(lifted[i], lifted[i - 1]);
}

}  // namespace
}  // namespace kelo
