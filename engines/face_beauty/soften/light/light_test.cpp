/*
 * Checks the light steps on small drawn images: tone curves, spot weights, the evening of spots,
 * changes of single details, edge protection and coarse texture. The cases share only the small
 * curve helper, and each draws its own pixels. No pool is handed over; the calls get a null
 * pointer instead.
 */
#include <gtest/gtest.h>

#include "engines/face_beauty/soften/light/light_curves.h"
#include "engines/face_beauty/soften/light/spots.h"
#include "engines/face_beauty/soften/light/texture.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::filledBlock;

ToneCurve curveThrough(std::initializer_list<OutlinePoint> points) {
  ToneCurve curve;
  // EXPECT rather than ASSERT, since gtest's ASSERT macros need a function that returns void.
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

TEST(SpotWeights, growWithTheDifference) {
  const std::pair<int, int> known[] = {{0, 255}, {16, 254}, {100, 236}, {128, 123}, {160, 12}, {186, 0}};
  for (const auto& [index, weight] : known) EXPECT_EQ(GenCFWeightTable()[index], weight) << index;
}

TEST(Spots, fadeIntoTheSkinAroundThem) {
  constexpr int kSide = 100;
  // The mask has a quarter of the frame's sides, so the case also covers scaling it up to the
  // window.
  const OwnedBlock pixels = filledBlock(kSide, kSide, 140), mask = filledBlock(25, 25, 255);
  const auto draw = [&](int left, int value) {
    for (int y = 40; y < 46; ++y) std::fill_n(plane(*pixels).row(y) + left, 6, static_cast<uint8_t>(value));
  };
  draw(20, 132), draw(50, 148), draw(80, 100);  // the last is a feature of the face
  const LevelWindow window = {.pixels = plane(*pixels), .frameWidth = kSide, .frameHeight = kSide};
  const LightCurves curves = {curveThrough({{0, 0}, {130, 145}, {255, 255}}),
                              curveThrough({{0, 0}, {155, 140}, {255, 255}})};
  ASSERT_TRUE(CFLightCurvePorcess(nullptr, window, *mask, *mask, curves, 100).ok());
  const uint8_t* row = plane(*pixels).row(43);
  EXPECT_GE(row[23], 134);
  EXPECT_LE(row[23], 140);
  EXPECT_LE(row[53], 146);
  EXPECT_GE(row[53], 140);
  EXPECT_EQ(row[83], 100);
  EXPECT_EQ(plane(*pixels).row(5)[5], 140);
}

TEST(Texture, pressesBrightDotsAndAddsGrain) {
  const TextureDeDirt press(100, 0), add(0, 100);
  // Bright dots shrink, as 20 goes to 20 / 18 and rounds to 1, while 2 grows to 2.6 and rounds to
  // 3. Dark details and 0 stay.
  const std::pair<int, int> known[] = {{20, 1}, {2, 3}, {-20, -20}, {0, 0}};
  for (const auto& [detail, wanted] : known) EXPECT_EQ(press(detail, 1, 3, 4), wanted) << detail;
  int grains = 0;
  for (int x = 0; x < 100; ++x) {
    const int grain = add(0, 1, x, 7);
    EXPECT_LE(std::abs(grain), 2);
    // The grain has to depend on the place alone, so asking twice gives the same value.
    EXPECT_EQ(grain, add(0, 1, x, 7));
    grains += grain != 0;
  }
  EXPECT_GT(grains, 20);
}

TEST(EdgeProtection, keepsEffectsAwayFromEdges) {
  const OwnedBlock luma = filledBlock(100, 40, 50);
  for (int y = 0; y < 40; ++y) std::fill_n(plane(*luma).row(y) + 50, 50, uint8_t{150});
  OwnedBlock flat;
  ASSERT_TRUE(VCreateEdgeProtect_U8(nullptr, plane(*luma), flat).ok());
  const uint8_t* row = plane(*flat).row(20);
  // The step lies between columns 49 and 50. Places within 5 columns of it must be shut off
  // entirely, those 10 or more away nearly open.
  for (const int x : {45, 49, 50, 54}) EXPECT_EQ(row[x], 0) << x;
  for (const int x : {20, 40, 60, 80}) EXPECT_GT(row[x], 250) << x;
}

TEST(CoarseTexture, goesWhereTheSkinIs) {
  constexpr int kSide = 60;
  const OwnedBlock luma = filledBlock(kSide, kSide, 130), mask = filledBlock(30, 30, 255),
                   none = filledBlock(30, 30, 0);
  // A checkerboard with cells of 3 pixels: column 30 of row 30 is a dark cell, column 33 a bright
  // one.
  for (int y = 0; y < kSide; ++y)
    for (int x = 0; x < kSide; ++x) plane(*luma).row(y)[x] = (x / 3 + y / 3) % 2 ? 145 : 115;
  const LevelWindow window = {.pixels = plane(*luma), .frameWidth = kSide, .frameHeight = kSide};
  std::array<uint8_t, 256> weights;
  weights.fill(255);
  // An empty quality mask must switch the effect off, so the second call starts from the same
  // pattern.
  ASSERT_TRUE(evenCoarseTexture(nullptr, window, *mask, *none, weights).ok());
  EXPECT_EQ(plane(*luma).row(30)[30], 115);
  ASSERT_TRUE(evenCoarseTexture(nullptr, window, *mask, *mask, weights).ok());
  // With both masks full, the dark cell has to rise and the bright one to fall.
  EXPECT_GT(plane(*luma).row(30)[30], 122);
  EXPECT_LT(plane(*luma).row(30)[33], 145);
}

}  // namespace
}  // namespace kelo
