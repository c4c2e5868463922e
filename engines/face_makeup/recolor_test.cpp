/*
 * Checks on a small gray picture, with a table that makes everything one red, that recolouring
 * follows the artwork's cover and the level, and that it leaves the image alone when memory runs
 * out.
 */
#include "engines/face_makeup/recolor.h"

#include <gtest/gtest.h>

#include "imagelib/base/exception_guard.h"
#include "testing/failing_memory.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

// Each node holds blue, green and red, so any colour becomes a red of 200, whose brightness is 60.
constexpr ColorTable kRed = [] {
  ColorTable table = {};
  for (size_t i = 2; i < table.size(); i += 3) table[i] = 200;
  return table;
}();

struct Pixels {
  testing::GuardedImage image{kPixelNV21, 22, 10}, artwork{kPixelBGRA, 22, 10};

  // Artwork of four columns: none by its alpha, none by its colour, half by both, all.
  Pixels() {
    image.fill(0, 120).fill(1, 128);
    constexpr uint8_t kColumns[4][2] = {{255, 0}, {0, 255}, {128, 128}, {255, 255}};
    for (int y = 0; y < 10; ++y)
      for (int x = 0; x < 22; ++x) {
        uint8_t* pixel = plane(*artwork).row(y) + 4 * x;
        pixel[0] = kColumns[std::min(x / 6, 3)][0];
        pixel[3] = kColumns[std::min(x / 6, 3)][1];
      }
  }
};

TEST(Recolor, ReachesAsFarAsTheArtwork) {
  // Full cover moves the brightness from 120 towards 60 by the level: at 50 it stops at 90, and
  // half cover at 105.
  for (const auto& [level, half, full] : {std::tuple(100, 90, 60), {50, 105, 90}, {0, 120, 120}}) {
    Pixels pixels;
    ASSERT_TRUE(recolor(nullptr, kRed, *pixels.artwork, level, *pixels.image).ok());
    EXPECT_TRUE(pixels.image.intact());
    const uint8_t *luma = plane(*pixels.image).row(9), *chroma = plane(*pixels.image, 1).row(4);
    for (const int x : {0, 5, 6, 11}) EXPECT_EQ(luma[x], 120) << x;
    EXPECT_NEAR(luma[14], half, 1);
    EXPECT_EQ(luma[21], full);
    EXPECT_EQ(chroma[0], 128);
    // Even positions hold the red difference, which goes from 128 to 228 at full level.
    EXPECT_EQ(chroma[20], 128 + level);
  }
}

TEST(Recolor, WithoutMemoryNothingChanges) {
  for (testing::FailingMemory memory; memory.nextRound();) {
    Pixels pixels;
    const Status status = memory.during(
        [&] { return guarded([&] { return recolor(nullptr, kRed, *pixels.artwork, 100, *pixels.image); }); });
    EXPECT_EQ(status.cause, memory.hasFailed() ? Cause::kNoMemory : Cause::kNone);
    // Pixel 21 is fully covered, so it would show work that was done before the failure.
    EXPECT_EQ(plane(*pixels.image).row(0)[21], memory.hasFailed() ? 120 : 60);
  }
}

}  // namespace
}  // namespace kelo
