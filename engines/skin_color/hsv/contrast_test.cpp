/*
 * Runs adjustContrast on short rows of values and compares the results on the scale of 0 to 255.
 */
#include "engines/skin_color/hsv/contrast.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(Contrast, stretchesSkinAndBackgroundByTheirOwnLevels) {
  const uint8_t weights[] = {255, 255, 0, 0};
  // Level 0 puts the ends at -40 and 295, so 20 becomes (20 + 40) * 255 / 335 = 45.7.
  const struct {
    Contrast contrast;
    float expected[4];
  } cases[] = {{{50, 50, 20, 235}, {20, 235, 20, 235}},
               {{50, 100, 20, 235}, {0, 255, 20, 235}},
               {{100, 50, 20, 235}, {20, 235, 0, 255}},
               {{0, 50, 20, 235}, {20, 235, 45.7f, 209.3f}}};
  for (const auto& c : cases) {
    float values[] = {20 / 255.0f, 235 / 255.0f, 20 / 255.0f, 235 / 255.0f};
    adjustContrast(c.contrast, weights, 4, values);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(values[i] * 255, c.expected[i], 0.1) << i;
  }
}

// Where the mask is soft, a stretch that leads beyond black counts in full.
TEST(Contrast, mixesBeforeItLimits) {
  constexpr uint8_t kWeight = 102;  // of 255: 0.4
  float value = 25 / 255.0f;
  adjustContrast({50, 100, 30, 255}, &kWeight, 1, &value);
  // The stretched value is -5.67, so the mix is 15 - 2.27 = 12.73. Limiting it to 0 before mixing
  // would give 15.
  constexpr float kStretched = (25 - 30) * 255.0f / (255 - 30);
  EXPECT_NEAR(value * 255, 0.6f * 25 + 0.4f * kStretched, 0.01);
}

}  // namespace
}  // namespace kelo
