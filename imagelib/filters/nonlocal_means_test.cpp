/*
 * Recomputes non-local means pixel by pixel and compares the outcome with what the library's
 * filters leave in the image. The expected value starts from visited(), which repeats the search
 * on an untouched copy and returns displacements with their weights; the test then applies the
 * same inexact reciprocal and mask blend. Both sides have to agree exactly, so a change to the
 * filter's search, cut-off or rounding has to be repeated here. Smaller tests pin the rounding of
 * flat images and the refusal of regions too near the edge.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "imagelib/base/result.h"
#include "imagelib/filters/reciprocal.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

constexpr VRECT kNoMargins = {};

struct Step {
  int x, y, weight;
};

// The displacements whose blocks a block is averaged with. Every eight pixels square around it are compared.
std::vector<Step> visited(const Plane& image, int x, int y, int blockSize, int distanceScale, bool searchesAll) {
  std::vector<Step> steps;
  const auto visit = [&](int dx, int dy) {
    // The window is centred on the block: one of 4 pixels at x = 8 is compared over columns 6 to
    // 13, one of 8 over its own pixels.
    const int left = x - (8 - blockSize) / 2, top = y - (8 - blockSize) / 2;
    int difference = 0;
    for (int i = 0; i < 64; ++i)
      difference += std::abs(image.row(top + i / 8)[left + i % 8] - image.row(top + dy + i / 8)[left + dx + i % 8]);
    const int distance = difference * distanceScale / 256;
    // Distance 0 weighs 64, distance 64 weighs 24, and from 256 on a neighbour is left out. The
    // difference is returned either way, so the search can go on from a block that adds nothing to
    // the mean.
    if (distance < 256) steps.push_back({dx, dy, static_cast<int>(64 * std::exp(-distance / 64.0) + 0.5)});
    return difference;
  };
  if (searchesAll) {
    for (int i = 0; i < 49; ++i) visit(i % 7 - 3, i / 7 - 3);
    return steps;
  }
  Step best = {};
  std::vector<Step> next;
  for (int i = 0; i < 9; ++i) next.push_back({i % 3 - 1, i / 3 - 1});
  for (int ring = 1; ring <= 3; ++ring) {
    // For blocks of 4 this is 4080 although 64 pixels are compared, so in noise a whole ring may
    // stay above it. Then best keeps its earlier value, {0, 0} at first, and blocks already
    // visited can be counted again.
    int least = blockSize * blockSize * 255;
    for (const Step& step : next)
      if (const int difference = visit(step.x, step.y); (step.x || step.y) && difference < least)
        least = difference, best = step;
    // From {1, -1} the search goes on to {2, -2}, {1, -2} and {2, -1}; from {0, 1} to the three
    // blocks at y = 2.
    const int dx = best.x <= 0 ? -1 : 1, dy = best.y <= 0 ? -1 : 1;
    if (std::abs(best.x) == std::abs(best.y))
      next = {{best.x + dx, best.y + dy}, {best.x, best.y + dy}, {best.x + dx, best.y}};
    else if (std::abs(best.y) == ring)
      next = {{best.x - 1, best.y + dy}, {best.x, best.y + dy}, {best.x + 1, best.y + dy}};
    else
      next = {{best.x + dx, best.y - 1}, {best.x + dx, best.y}, {best.x + dx, best.y + 1}};
  }
  return steps;
}

TEST(NonLocalMeans, averagesBlocksThatLookAlike) {
  std::mt19937 random(1);
  const VRECT region = {8, 12, 33, 33}, margins = {0, 3, 0, 2}, placement = {0, 5, 0, 0};  // not whole blocks
  for (const int searchesAll : {0, 1})
    for (const int size : {4, 8})
      for (const int reduction : {0, 1, 2}) {  // 0 for no mask
        SCOPED_TRACE(::testing::Message() << (searchesAll ? "NL_" : "SNL_") << size << ", mask " << reduction);
        constexpr int kKeep = 20;
        const bool isNoise = reduction == 1;  // else two smooth halves
        // At 3 even windows 255 apart in each pixel give 16320 * 3 / 256 = 191, so noise cuts no
        // neighbour off. At 60 windows within one half reach at most 960 * 60 / 256 = 225, and
        // only the edge at column 20 can lead past 255.
        const int scale = isNoise ? 3 : 60;
        GuardedBlock<uint8_t> image(48, 50), before(48, 50), mask(24 / std::max(reduction, 1), 12);
        for (int i = 0; i < 48 * 50; ++i)
          before.at(i % 48, i / 48) =
              static_cast<uint8_t>(isNoise ? random() : (i % 48 < 20 ? 60 : 100) + random() % 16);
        VBlkCopy(before.get(), image.get());
        testing::fillRandom(mask.plane(), random);
        for (int i = 0; i < 12; ++i) mask.at(i, i) = 0;
        const auto filter = searchesAll ? VFilter_NL_U8_Ext : VFilter_SNL_U8_Ext;
        ASSERT_EQ(filter(nullptr, image.get(), &region, &margins, &placement, reduction ? mask.get() : nullptr, size, 3,
                         scale, kKeep),
                  kOk);
        for (int y = 0; y < 50; ++y)
          for (int x = 0; x < 48; ++x) {
            const int pixel = before.at(x, y);
            // The margins widen the region's rows from 12..33 to 9..35; pixels outside must stay
            // as they were.
            if (x < 8 || x >= 33 || y < 9 || y >= 35) {
              ASSERT_EQ(image.at(x, y), pixel) << x << ", " << y;
              continue;
            }
            // Blocks are counted from the widened region's corner, and the last ones are cut
            // short: 25 columns make six blocks of 4 and a single column.
            const int column = (x - 8) / size * size, row = (y - 9) / size * size;
            const int share =
                reduction ? mask.at(std::min(column, 23) / reduction, std::min((2 + row) / reduction, 11)) : 64;
            float sum = 0, weight = 0;
            // The block itself is among the steps with weight 64, so the divisor is never zero.
            for (const Step& step : visited(before.plane(), 8 + column, 9 + row, size, scale, searchesAll)) {
              sum += static_cast<float>(step.weight * before.at(x + step.x, y + step.y));
              weight += static_cast<float>(step.weight);
            }
            const int mean = static_cast<int>(sum * steppedReciprocal(weight));
            // With 20 percent kept, a share of 255 leaves 51 parts in 256 of the pixel, and the 64
            // used without a mask leaves 205.
            const int kept = 256 - share * (256 - kKeep * 256 / 100) / 255;
            ASSERT_EQ(image.at(x, y), share ? (kept * pixel + (256 - kept) * mean + 128) / 256 : pixel)
                << x << ", " << y;
          }
        EXPECT_TRUE(image.intact());
      }
}

TEST(NonLocalMeans, flatBlocksRoundAsOnThePhone) {
  const VRECT region = {8, 8, 24, 24};
  // The reciprocal falls short, so the mean of a flat 100 truncates to 99. Keeping 60 percent
  // gives (153 * 100 + 103 * 99 + 128) / 256 = 100.
  for (const auto& [keep, value] : {std::pair{0, 99}, std::pair{60, 100}}) {
    GuardedBlock<uint8_t> image(40, 40), mask(16, 16);
    for (int i = 0; i < 1600; ++i) image.at(i % 40, i / 40) = 100;
    for (int i = 0; i < 256; ++i) mask.at(i % 16, i / 16) = 255;
    ASSERT_EQ(VFilter_NL_U8_Ext(nullptr, image.get(), &region, &kNoMargins, &kNoMargins, mask.get(), 8, 3, 1, keep), 0);
    EXPECT_EQ(image.at(12, 12), value);
  }
}

TEST(NonLocalMeans, refusesBlocksWithoutRoomForTheSearch) {
  GuardedBlock<uint8_t> image(40, 40);
  const VRECT region = {8, 8, 24, 24}, high = {8, 4, 24, 24}, margins = {0, 6, 0, 0};
  const auto filter = [&](const VRECT& where, const VRECT& more, int size, int radius) {
    return VFilter_SNL_U8_Ext(nullptr, image.get(), &where, &more, &kNoMargins, nullptr, size, radius, 1, 0);
  };
  // A block of 4 at row 4 has its window from row 2, and three rows further up would be row -1. In
  // the next call the margin moves the top to 8 - 6 = 2, with the same end.
  EXPECT_EQ(filter(high, kNoMargins, 4, 3), kInvalidValue);
  EXPECT_EQ(filter(region, margins, 8, 3), kInvalidValue);
  EXPECT_EQ(filter(region, kNoMargins, 5, 3), kInvalidValue);
  EXPECT_EQ(filter(region, kNoMargins, 8, 2), kInvalidValue);
  EXPECT_EQ(filter(region, kNoMargins, 8, 3), kOk);
}

}  // namespace
}  // namespace kelo
