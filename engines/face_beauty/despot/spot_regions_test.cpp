/*
 * Compares findRegions with a plain flood fill on random masks, and roughnessAround with a share
 * counted by hand. The flood starts at unlabelled pixels in reading order, which is also how
 * findRegions numbers its regions, so both lists can be compared index by index. The threshold of
 * 9 is built into flood and has to match the one passed to findRegions.
 */
#include "engines/face_beauty/despot/spot_regions.h"

#include <gtest/gtest.h>

#include <queue>
#include <random>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

// Fills a region of the mask with a label, and returns what is known of it.
SpotRegion flood(ConstPlane mask, int x, int y, int label, PlaneOf<int> labels) {
  // The seed is the first pixel of its region in reading order, so none lies higher and the top
  // needs no update below.
  SpotRegion region = {.left = x, .top = y, .right = x, .bottom = y};
  std::queue<std::pair<int, int>> open({{x, y}});
  labels.row(y)[x] = label;
  for (; !open.empty(); open.pop()) {
    const auto [column, row] = open.front();
    ++region.area;
    region.left = std::min(region.left, column);
    region.right = std::max(region.right, column);
    region.bottom = std::max(region.bottom, row);
    for (int v = std::max(row - 1, 0); v <= std::min(row + 1, mask.height - 1); ++v)
      for (int u = std::max(column - 1, 0); u <= std::min(column + 1, mask.width - 1); ++u)
        if (mask.row(v)[u] > 9 && labels.row(v)[u] < 0) {
          // Labelled on entering the queue, not on leaving it, or a pixel with several neighbours
          // would be queued and counted more than once.
          labels.row(v)[u] = label;
          open.push({u, v});
        }
  }
  return region;
}

TEST(SpotRegions, areThoseOfAFloodFill) {
  std::mt19937 random(1);
  // About a half, a third and a sixth of the pixels are spots. They exceed the threshold by just 1
  // and the others equal it, which tests the comparison too.
  for (const unsigned share : {2u, 3u, 6u}) {
    GuardedBlock<uint8_t> mask(61, 43);
    for (int y = 0; y < 43; ++y)
      for (int x = 0; x < 61; ++x) mask.at(x, y) = random() % share == 0 ? 10 : 9;
    const SpotRegions found = findRegions(mask.plane(), 9);

    GuardedBlock<int> labels(61, 43);
    fillPlane(labels.plane(), -1);
    std::vector<SpotRegion> expected;
    for (int y = 0; y < 43; ++y)
      for (int x = 0; x < 61; ++x)
        if (mask.at(x, y) > 9 && labels.at(x, y) < 0)
          expected.push_back(flood(mask.plane(), x, y, static_cast<int>(expected.size()), labels.plane()));
    ASSERT_EQ(found.regions.size(), expected.size());
    for (size_t i = 0; i < expected.size(); ++i) {
      const SpotRegion &a = found.regions[i], &b = expected[i];
      EXPECT_EQ(std::tuple(a.left, a.top, a.right, a.bottom, a.area),
                std::tuple(b.left, b.top, b.right, b.bottom, b.area));
    }
    for (const RegionRun& run : found.runs)
      for (int x = run.first; x < run.end; ++x) ASSERT_EQ(labels.at(x, run.y), run.region);
  }
}

TEST(SpotRegions, knowHowRoughTheSkinAroundThemIs) {
  GuardedBlock<uint8_t> map(30, 30), texture(30, 30);
  fillPlane(map.plane(), 0);
  fillPlane(map.plane().part(10, 10, 8, 8), 50);
  fillPlane(texture.plane(), kTextured - 1);
  // Columns 7 to 11 of the surroundings are textured, 5 in each of 13 rows. The spot hides columns
  // 10 and 11 in 8 rows, which leaves 49 of 105.
  fillPlane(texture.plane().part(0, 0, 12, 30), kTextured);
  const SpotRegions labels = findRegions(map.plane(), 9);
  // Of 13 x 13 pixels, 64 are the spot's own.
  EXPECT_FLOAT_EQ(roughnessAround(labels.regions[0], texture.plane(), map.plane(), 9), (5 * 13 - 2 * 8) / 105.0f);
}

}  // namespace
}  // namespace kelo
