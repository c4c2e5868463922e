/*
 * Checks the exported curve functions on flat lists of x, y pairs: how samples are shared out, how
 * repeated points behave, and how whole-pixel results are cut.
 */
#include <gmock/gmock.h>

#include <array>
#include <vector>

#include "kelo/curves.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using ::testing::Pointwise;

std::vector<float> samplesX(const std::vector<int32_t>& points, int count) {
  std::vector<float> samples(2 * count), x;
  EXPECT_EQ(CurveByPointsF(nullptr, points.data(), static_cast<int64_t>(points.size() / 2), samples.data(), count), 0);
  for (int i = 0; i < count; ++i) x.push_back(samples[2 * i]);
  return x;
}

TEST(Curve, SharesSamplesOutAmongSegments) {
  // The samples step by 10 / 5 = 2, and the end at 10 is left out.
  EXPECT_THAT(samplesX({0, 0, 10, 0}, 5), Pointwise(::testing::FloatNear(0.001f), {0, 2, 4, 6, 8}));
  // Two segments share five samples as 2 and 3, so the steps are 5 and then 10 / 3.
  EXPECT_THAT(samplesX({0, 0, 10, 0, 20, 0}, 5),
              Pointwise(::testing::FloatNear(0.02f), {0.f, 5.f, 10.f, 10 + 10 / 3.f, 10 + 20 / 3.f}));
  // With fewer samples than segments, both fall on the last segment, from 20 to 30.
  EXPECT_THAT(samplesX({0, 0, 10, 0, 20, 0, 30, 0}, 2), Pointwise(::testing::FloatNear(0.02f), {20, 25}));
}

TEST(Curve, RepeatedPointsMakeNoSpur) {
  const std::vector<float> x = samplesX({0, 0, 50, 30, 50, 30, 100, 0}, 60);
  EXPECT_TRUE(std::ranges::is_sorted(x));
  // Three segments get 20 samples each, so samples 20 and 40 start the segments on either side of
  // the repeated point.
  EXPECT_EQ(x[20], 50);
  EXPECT_EQ(x[40], 50);
  EXPECT_THAT(samplesX({7, 7, 7, 7}, 3), ElementsAre(7, 7, 7));
}

TEST(Curve, WholePixelsAreTruncated) {
  const std::array<int32_t, 4> points = {-1, 2, 2, 3};
  std::array<int32_t, 8> samples;
  ASSERT_EQ(CurveByPoints(nullptr, points.data(), 2, samples.data(), 4), 0);
  // Unrounded, x runs -1, -0.25, 0.5, 1.25. Truncation goes towards zero, so -0.25 becomes 0 where
  // rounding down would give -1.
  EXPECT_THAT(samples, ElementsAre(-1, 2, 0, 2, 0, 2, 1, 2));
  EXPECT_EQ(CurveByPoints(nullptr, points.data(), 1, samples.data(), 4), 2);
  EXPECT_EQ(CurveByPoints(nullptr, points.data(), 2, samples.data(), 0), -2);
}

}  // namespace
}  // namespace kelo
