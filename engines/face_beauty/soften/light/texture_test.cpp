/*
 * Small made-up inputs check that bright dots are pressed and grain is repeatable, that flat areas
 * end at a step of luma, and that a checkerboard is evened only where the quality mask allows it.
 */
#include "engines/face_beauty/soften/light/texture.h"

#include <gtest/gtest.h>

#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::filledBlock;

TEST(Texture, pressesBrightDotsAndAddsGrain) {
  const TextureChange press(100, 0), add(0, 100);
  // A bright dot of 20 falls to 1, while a dark one of -20 stays as it is.
  const std::pair<int, int> known[] = {{20, 1}, {2, 3}, {-20, -20}, {0, 0}};
  for (const auto& [detail, wanted] : known) EXPECT_EQ(press(detail, 1, 3, 4), wanted) << detail;
  int grains = 0;
  for (int x = 0; x < 100; ++x) {
    const int grain = add(0, 1, x, 7);
    EXPECT_LE(std::abs(grain), 2);
    EXPECT_EQ(grain, add(0, 1, x, 7));
    grains += grain != 0;
  }
  EXPECT_GT(grains, 20);
}

TEST(EdgeProtection, keepsEffectsAwayFromEdges) {
  const OwnedBlock luma = filledBlock(100, 40, 50);
  // The step from 50 to 150 lies between columns 49 and 50.
  for (int y = 0; y < 40; ++y) std::fill_n(plane(*luma).row(y) + 50, 50, uint8_t{150});
  OwnedBlock flat;
  ASSERT_TRUE(findAreasWithoutEdges(nullptr, plane(*luma), flat).ok());
  const uint8_t* row = plane(*flat).row(20);
  for (const int x : {45, 49, 50, 54}) EXPECT_EQ(row[x], 0) << x;
  for (const int x : {20, 40, 60, 80}) EXPECT_GT(row[x], 250) << x;
}

TEST(CoarseTexture, goesWhereTheSkinIs) {
  constexpr int kSide = 60;
  const OwnedBlock luma = filledBlock(kSide, kSide, 130), mask = filledBlock(30, 30, 255),
                   none = filledBlock(30, 30, 0);
  // The squares are 3 pixels wide: at (30, 30) 10 + 10 is even and gives 115, at (33, 30) 11 + 10
  // is odd and gives 145. Evening moves both towards 130.
  for (int y = 0; y < kSide; ++y)
    for (int x = 0; x < kSide; ++x) plane(*luma).row(y)[x] = (x / 3 + y / 3) % 2 ? 145 : 115;
  const LevelWindow window = {.pixels = plane(*luma), .frameWidth = kSide, .frameHeight = kSide};
  std::array<uint8_t, 256> weights;
  weights.fill(255);
  ASSERT_TRUE(evenCoarseTexture(nullptr, window, *mask, *none, weights).ok());
  EXPECT_EQ(plane(*luma).row(30)[30], 115);
  ASSERT_TRUE(evenCoarseTexture(nullptr, window, *mask, *mask, weights).ok());
  EXPECT_GT(plane(*luma).row(30)[30], 122);
  EXPECT_LT(plane(*luma).row(30)[33], 145);
}

}  // namespace
}  // namespace kelo
