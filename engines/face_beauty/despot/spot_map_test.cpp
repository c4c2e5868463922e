/*
 * Compares the maps with slow, direct calculations, and then checks on drawn discs that each class
 * answers to its size. The first test covers the window alone, the next two build on it through
 * halving, enlarging and adding up. Random skin has a fixed seed, so a failure can be repeated.
 */
#include "engines/face_beauty/despot/spot_map.h"

#include <gmock/gmock.h>

#include <numeric>
#include <random>

#include "imagelib/filters/pyramid.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

// About a quarter of the pixels get a random value and the rest are 200, which gives strong
// differences in both directions.
GuardedBlock<uint8_t> randomSkin(int width, int height) {
  std::mt19937 random(1);
  GuardedBlock<uint8_t> skin(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) skin.at(x, y) = static_cast<uint8_t>(random() % 4 == 0 ? random() : 200);
  return skin;
}

TEST(SpotMap, showsHowMuchDarkerAPixelIsThanItsSurroundings) {
  const GuardedBlock<uint8_t> skin = randomSkin(150, 139);
  GuardedBlock<uint8_t> difference(150, 139);
  for (const int radius : {1, 3, 4, 9, kLargestBoxRadius}) {
    findDarkerPixels(skin.plane(), radius, difference.plane());
    // Catches writes outside of the plane, which the comparison below can't see.
    EXPECT_TRUE(difference.intact());
    const int window = 2 * radius + 1;
    const auto meanOfRow = [&](int x, int y) {
      const uint8_t* first = skin.plane().row(y) + x - radius;
      // Rounds down for each row, and the sum of rows is rounded down again. A mean taken over the
      // whole square at once could differ by one.
      return std::accumulate(first, first + window, 0) / window;
    };
    for (int y = 0; y < 139; ++y)
      for (int x = 0; x < 150; ++x) {
        int sum = 0;
        const bool isInside = std::min({x, y, 149 - x, 138 - y}) >= radius;
        for (int v = y - radius; isInside && v <= y + radius; ++v) sum += meanOfRow(x, v);
        ASSERT_EQ(difference.at(x, y), isInside ? std::max(sum / window - skin.at(x, y), 0) : 0) << x << ", " << y;
      }
  }
}

// Each pixel between those of a coarser map is the mean of its neighbours, rounded down.
TEST(SpotMap, doesntWidenSpots) {
  const GuardedBlock<uint8_t> skin = randomSkin(64, 48);
  GuardedBlock<uint8_t> half(32, 24), coarse(32, 24);
  for (int y = 0; y < 24; ++y) reduceRow(skin.plane(), y, 0, 32, half.plane().row(y));
  // The radius of 4 has to match the default of DespotParam, which mapSpots is given below.
  findDarkerPixels(half.plane(), 4, coarse.plane());
  OwnedBlock map;
  ASSERT_TRUE(mapSpots(nullptr, skin.plane(), 1, {}, map).ok());
  for (int y = 0; y < 48; ++y)
    for (int x = 0; x < 64; ++x) {
      // At even positions both neighbours are the same pixel, so the division by 4 holds for all.
      const int right = std::min((x + 1) / 2, 31), below = std::min((y + 1) / 2, 23);
      const int sum =
          coarse.at(x / 2, y / 2) + coarse.at(right, y / 2) + coarse.at(x / 2, below) + coarse.at(right, below);
      ASSERT_EQ(plane(*map).row(y)[x], sum / 4) << x << ", " << y;
    }
}

TEST(SpotMap, addsUpTheWiderClassesInAHurry) {
  const GuardedBlock<uint8_t> skin = randomSkin(160, 96);
  for (const int levels : {2, 3}) {
    const DespotParam param = {.pyramidLevel = levels};
    OwnedBlock sum, small, wide;
    EXPECT_TRUE(mapWiderSpots(nullptr, skin.plane(), param, sum).ok());
    EXPECT_TRUE(mapSpots(nullptr, skin.plane(), 1, param, small).ok());
    EXPECT_TRUE(mapSpots(nullptr, skin.plane(), 2, param, wide).ok());
    for (int y = 0; y < 96; y += 4)  // where no map lies between its pixels
      for (int x = 0; x < 160; x += 4) {
        const int first = plane(*small).row(y)[x], second = plane(*wide).row(y)[x];
        // With two levels, class 2 is empty and class 1 counts once; with three, class 1 counts
        // twice.
        ASSERT_EQ(plane(*sum).row(y)[x], std::min((levels - 1) * first + second, 255));
      }
  }
}

TEST(SpotMap, hasAClassForEachSize) {
  // The centre at 80 stays on a whole pixel through both halvings, so no interpolation blurs the
  // depth that is read.
  const auto depths = [](int radius) {
    GuardedBlock<uint8_t> skin(160, 160);
    for (int y = 0; y < 160; ++y)
      for (int x = 0; x < 160; ++x)
        skin.at(x, y) = (x - 80) * (x - 80) + (y - 80) * (y - 80) <= radius * radius ? 150 : 200;
    PerClass<OwnedBlock> maps;
    for (int i = 0; i < kSpotClasses; ++i) EXPECT_TRUE(mapSpots(nullptr, skin.plane(), i, {}, maps[i]).ok());
    return std::array{plane(*maps[0]).row(80)[80], plane(*maps[1]).row(80)[80], plane(*maps[2]).row(80)[80]};
  };
  EXPECT_THAT(depths(2), ::testing::Each(::testing::Gt(20)));
  // A disc of radius 6 covers the whole 9 by 9 window at the centre, whose corner is at 4 * 4 + 4
  // * 4 = 32 <= 36, so the finest class sees even skin. Halved, radius 12 does the same to class
  // 1.
  EXPECT_THAT(depths(6), ::testing::ElementsAre(0, ::testing::Gt(20), ::testing::Gt(30)));
  EXPECT_THAT(depths(12), ::testing::ElementsAre(0, 0, ::testing::Gt(20)));
}

}  // namespace
}  // namespace kelo
