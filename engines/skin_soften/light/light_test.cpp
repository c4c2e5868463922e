/*
 * Checks the parts that even out light: curves through given points, the weight table at known
 * places, and the spot correction that uses both a brightening and a darkening curve. The last
 * runs on a flat area with small squares drawn in, so that each expected value follows from the
 * distance to 140.
 */
#include <gtest/gtest.h>

#include "engines/skin_soften/light/light_curves.h"
#include "engines/skin_soften/light/spots.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::filledBlock;

TEST(ToneCurve, goesThroughItsPoints) {
  const ToneCurve identity = toneCurve({{0, 0}, {128, 128}, {255, 255}}),
                  lifted = toneCurve({{0, 0}, {100, 120}, {255, 255}});
  for (int i = 0; i < 256; ++i) EXPECT_NEAR(identity[i], i, 0.01f);
  EXPECT_NEAR(lifted[100], 120, 0.5f);
  for (int i = 1; i < 256; ++i) EXPECT_GE(lifted[i], lifted[i - 1]);
}

TEST(SpotWeights, growWithTheDifference) {
  const std::pair<int, int> known[] = {{0, 255}, {16, 254}, {100, 236}, {128, 123}, {160, 12}, {186, 0}};
  for (const auto& [index, weight] : known) EXPECT_EQ(GenCFWeightTable()[index], weight) << index;
}

TEST(Spots, fadeIntoTheSkinAroundThem) {
  constexpr int kSide = 100;
  const OwnedBlock pixels = filledBlock(kSide, kSide, 140), mask = filledBlock(25, 25, 255);
  const auto draw = [&](int left, int value) {
    for (int y = 40; y < 46; ++y) std::fill_n(plane(*pixels).row(y) + left, 6, static_cast<uint8_t>(value));
  };
  // Against 140 the squares are 8 darker, 8 brighter and 40 darker. The first two must move
  // towards 140 without passing it, while the third must keep its value exactly, as must the plain
  // skin.
  draw(20, 132), draw(50, 148), draw(80, 100);  // the last is a feature of the face
  const LevelWindow window = {.pixels = plane(*pixels), .frameWidth = kSide, .frameHeight = kSide};
  const LightCurves curves = {toneCurve({{0, 0}, {130, 145}, {255, 255}}), toneCurve({{0, 0}, {155, 140}, {255, 255}})};
  ASSERT_TRUE(CFLightCurvePorcess(nullptr, window, *mask, *mask, curves, 100).ok());
  const uint8_t* row = plane(*pixels).row(43);
  EXPECT_GE(row[23], 134);
  EXPECT_LE(row[23], 140);
  EXPECT_LE(row[53], 146);
  EXPECT_GE(row[53], 140);
  EXPECT_EQ(row[83], 100);
  EXPECT_EQ(plane(*pixels).row(5)[5], 140);
}

}  // namespace
}  // namespace kelo
