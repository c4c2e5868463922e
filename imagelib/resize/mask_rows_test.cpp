/*
 * Checks MaskRows on a ramp whose values can be worked out by hand, also far beyond the frame, and
 * on 200 random shapes against a plain bilinear formula that must match exactly. The formula takes
 * its taps from CentreAxis, as MaskRows does, so it tests the blending and clamping rather than
 * the axis.
 */
#include "imagelib/resize/mask_rows.h"

#include <gtest/gtest.h>

#include <random>

#include "testing/guarded_image.h"
#include "testing/new_image.h"

using namespace kelo;

TEST(MaskRows, rampsSmoothlyAndGoesOnBeyondTheFrame) {
  OwnedBlock mask;
  ASSERT_TRUE(mask.create(nullptr, 10, 5).ok());
  for (int y = 0; y < 5; ++y)
    for (int x = 0; x < 10; ++x) plane(*mask).row(y)[x] = static_cast<uint8_t>(y < 2 ? 0 : 20 * x);

  FramePart part = {.left = -8, .top = 60, .width = 100, .frameWidth = 160, .frameHeight = 80};
  MaskRows rows(*mask, part);
  const uint8_t* row = rows.row(30);  // below the frame
  ASSERT_TRUE(row);
  EXPECT_EQ(row[0], 0);
  // Pixel 80 of 160 is the middle of the frame, between mask columns 4 and 5, which hold 80 and
  // 100.
  EXPECT_NEAR(row[8 + 80], 20 * 4.5, 1);
  for (int x = 1; x < 100; ++x) {
    EXPECT_GE(row[x], row[x - 1]);
    // A mask column covers 16 pixels and adds 20, so 1.25 a pixel, and rounded steps reach 2 at
    // most.
    EXPECT_LE(row[x] - row[x - 1], 2) << x;
  }

  part.top = 0;
  EXPECT_FALSE(MaskRows(*mask, part).row(3)) << "nothing lies there";
  part.left = part.top = INT32_MAX;
  // The places are clamped to the frame's last corner, where the mask holds 20 * 9.
  EXPECT_EQ(MaskRows(*mask, part).row(3)[99], 180);
}

TEST(MaskRows, areBilinearWhateverTheSizes) {
  std::mt19937 random(1);
  const auto upTo = [&](int most) { return 1 + static_cast<int>(random() % static_cast<unsigned>(most)); };
  for (int round = 0; round < 200; ++round) {
    kelo::testing::GuardedBlock<uint8_t> mask(upTo(40), upTo(5));
    kelo::testing::fillRandom(mask.plane(), random);
    const FramePart part = {.left = upTo(20) - 10,
                            .top = upTo(20) - 10,
                            .width = upTo(60),
                            .frameWidth = upTo(100),
                            .frameHeight = upTo(20),
                            .step = upTo(3)};
    MaskRows rows(mask.plane(), part);
    const CentreAxis across(mask.plane().width, part.frameWidth), down(mask.plane().height, part.frameHeight);
    for (int y = 0; y < 20; ++y) {
      const uint8_t* row = rows.row(y);
      const Tap vertical = down(std::clamp(part.top + y, 0, part.frameHeight - 1));
      for (int x = 0; x < part.width; ++x) {
        const Tap tap = across(std::clamp(part.left + x * part.step, 0, part.frameWidth - 1));
        // Rounds once across and once down, as MaskRows does, or results could differ by 1. For
        // example, between(10, 20, 64) is 3328 >> 8 = 13.
        const auto between = [](int first, int second, int weight) {
          return (first * (256 - weight) + second * weight + 128) >> 8;
        };
        const auto line = [&](int maskRow) {
          return between(mask.at(tap.first, maskRow), mask.at(tap.second, maskRow), tap.weight);
        };
        ASSERT_EQ(row ? row[x] : 0, between(line(vertical.first), line(vertical.second), vertical.weight));
      }
    }
  }
}
