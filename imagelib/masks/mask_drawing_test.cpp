/*
 * Checks lines and seed fills on small blocks written as text, and fills of random mazes against a
 * slow second method. Whole blocks are compared, so an element set in excess fails just like a
 * missing one. The line and ring tests also ask intact() whether the surroundings of the block
 * were left alone.
 */
#include "kelo/masks.h"

#include <gtest/gtest.h>

#include <array>
#include <random>
#include <string>

#include "imagelib/masks/testing/written_mask.h"

using namespace kelo;
using namespace kelo::testing;

namespace {

// The first two cases are one line in both directions: columns 0 to 3 of row 0 come from the
// steps, and (3, 1) is set on its own. A single point is drawn without a half width and leaves the
// block empty with one. The largest half width must cover the block without overflowing.
TEST(MaskDrawing, LinesTakeTheElementsOnTheirWay) {
  struct {
    std::array<int32_t, 2> from, to;
    uint64_t halfWidth;
    Text expected;
  } const cases[] = {
      {{0, 0}, {3, 1}, 0, {"1111", "...1", "....", "...."}},
      {{3, 1}, {0, 0}, 0, {"1111", "...1", "....", "...."}},
      {{0, 0}, {1, 3}, 0, {"1...", "1...", "1...", "11.."}},
      {{2, 1}, {2, 1}, 0, {"....", "..1.", "....", "...."}},
      {{2, 1}, {2, 1}, 1, {"....", "....", "....", "...."}},
      {{0, 0}, {3, 0}, 1, {"1111", "1111", "....", "...."}},
      {{3, 3}, {3, 0}, 1, {"..11", "..11", "..11", "..11"}},
      {{0, 3}, {3, 0}, 1, {"..11", ".111", "111.", "11.."}},
      {{0, 0}, {3, 3}, UINT64_MAX, {"1111", "1111", "1111", "1111"}},
  };
  for (const auto& line : cases) {
    SCOPED_TRACE(line.expected[0] + " first, half width " + std::to_string(line.halfWidth));
    GuardedBlock<uint8_t> mask = blockOf({"....", "....", "....", "...."});
    EXPECT_EQ(VMskDrawLine(mask.get(), line.from.data(), line.to.data(), 1, line.halfWidth), 0);
    EXPECT_EQ(textOf(mask), line.expected);
    EXPECT_TRUE(mask.intact());
  }
}

TEST(MaskDrawing, LinesOutsideAreRefused) {
  GuardedBlock<uint8_t> mask = blockOf({"..", ".."});
  // Column 2 is the first one past a width of 2.
  const int32_t inside[] = {0, 0}, outside[] = {2, 0};
  EXPECT_EQ(VMskDrawLine(mask.get(), inside, outside, 1, 0), -4);
  EXPECT_EQ(VMskDrawLine(mask.get(), inside, nullptr, 1, 0), -1);
  // Both calls must give up before they draw anything.
  EXPECT_EQ(textOf(mask), (Text{"..", ".."}));
}

// The hole has three elements, and (3, 2) in it meets the open (4, 1) outside at a corner alone.
// Since corners don't connect, filling the hole gives 3 and filling the outside 15. The other
// seeds lie on a 1, left of the block and one row below it.
TEST(MaskDrawing, FillsStopAtRingsAndCorners) {
  const Text ring = {".....1", ".111..", ".1..1.", ".1.11.", ".111.."};
  struct {
    int64_t x, y, count;
    Text expected;
  } const cases[] = {
      {2, 2, 3, {".....1", ".111..", ".1221.", ".1211.", ".111.."}},
      {0, 0, 15, {"222221", "211122", "21..12", "21.112", "211122"}},
      {5, 0, 0, ring},
      {-1, 2, 0, ring},
      {2, 5, 0, ring},
  };
  for (const auto& fill : cases) {
    SCOPED_TRACE(std::to_string(fill.x) + "," + std::to_string(fill.y));
    GuardedBlock<uint8_t> mask = blockOf(ring);
    EXPECT_EQ(VMskFillBySeed(nullptr, mask.get(), mask.get(), fill.x, fill.y, 0, 2), fill.count);
    EXPECT_EQ(textOf(mask), fill.expected);
    EXPECT_TRUE(mask.intact());
  }
}

TEST(MaskDrawing, FillsReachEveryElementOfAMaze) {
  std::mt19937 random(4);
  for (int round = 0; round < 20; ++round) {
    GuardedBlock<uint8_t> maze(23, 17), filled(23, 17);
    for (int y = 0; y < 17; ++y)
      for (int x = 0; x < 23; ++x) {
        // About one element in three becomes a wall.
        maze.at(x, y) = random() % 3 == 0;
        filled.at(x, y) = 0;
      }
    // The seed must be open, whatever the random numbers made of it.
    maze.at(11, 8) = 0;
    const int64_t count = VMskFillBySeed(nullptr, maze.get(), filled.get(), 11, 8, 0, 9);

    GuardedBlock<uint8_t> expected = blockOf(Text(17, std::string(23, '.')));
    expected.at(11, 8) = 9;
    int64_t expectedCount = 1;
    // Repeats whole passes until one changes nothing. A pass may carry the fill far to the right
    // and down, but just one element to the left or up, so a single pass wouldn't do.
    for (bool grown = true; grown;) {
      grown = false;
      for (int y = 0; y < 17; ++y)
        for (int x = 0; x < 23; ++x) {
          const bool touches = (x > 0 && expected.at(x - 1, y)) || (x < 22 && expected.at(x + 1, y)) ||
                               (y > 0 && expected.at(x, y - 1)) || (y < 16 && expected.at(x, y + 1));
          if (!touches || maze.at(x, y) || expected.at(x, y)) continue;
          expected.at(x, y) = 9;
          ++expectedCount;
          grown = true;
        }
    }
    EXPECT_EQ(count, expectedCount);
    EXPECT_EQ(textOf(filled), textOf(expected));
  }
}

}  // namespace
