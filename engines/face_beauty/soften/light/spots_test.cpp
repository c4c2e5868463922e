/*
 * Checks the spot curve at known entries and then evenSpots on a plain image with three drawn
 * squares. Two differ slightly from the skin and must move towards it without passing it; the
 * third must stay.
 */
#include "engines/face_beauty/soften/light/spots.h"

#include <gtest/gtest.h>

#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::filledBlock;

ToneCurve curveThrough(std::initializer_list<Pixel> points) {
  ToneCurve curve;
  EXPECT_TRUE(toneCurve(points, curve).ok());
  return curve;
}

TEST(SpotWeights, growWithTheDifference) {
  const std::pair<int, int> known[] = {{0, 255}, {16, 254}, {100, 236}, {128, 123}, {160, 12}, {186, 0}};
  for (const auto& [index, weight] : known) EXPECT_EQ(spotCurve()[index], weight) << index;
}

TEST(Spots, fadeIntoTheSkinAroundThem) {
  constexpr int kSide = 100;
  const OwnedBlock pixels = filledBlock(kSide, kSide, 140), mask = filledBlock(25, 25, 255);
  const auto draw = [&](int left, int value) {
    for (int y = 40; y < 46; ++y) std::fill_n(plane(*pixels).row(y) + left, 6, static_cast<uint8_t>(value));
  };
  // The mean covers 19 by 19 pixels, so the first two squares differ from it by about 7, within
  // the limit of 10, and the third by 36.
  draw(20, 132), draw(50, 148), draw(80, 100);  // the last is a feature of the face
  const LevelWindow window = {.pixels = plane(*pixels), .frameWidth = kSide, .frameHeight = kSide};
  const LightCurves curves = {curveThrough({{0, 0}, {130, 145}, {255, 255}}),
                              curveThrough({{0, 0}, {155, 140}, {255, 255}})};
  ASSERT_TRUE(evenSpots(nullptr, window, *mask, *mask, curves, 100).ok());
  const uint8_t* row = plane(*pixels).row(43);
  EXPECT_GE(row[23], 134);
  EXPECT_LE(row[23], 140);
  EXPECT_LE(row[53], 146);
  EXPECT_GE(row[53], 140);
  EXPECT_EQ(row[83], 100);
  // A place far from the squares must not change.
  EXPECT_EQ(plane(*pixels).row(5)[5], 140);
}

}  // namespace
}  // namespace kelo
