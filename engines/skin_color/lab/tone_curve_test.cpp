/*
 * Checks the limits and the values of the tone curve against worked numbers, and that it keeps the
 * order of lightnesses.
 */
#include "engines/skin_color/lab/tone_curve.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

// The limits are computed, not given, so both steps are tested together.
LabFace faceOf(int64_t darkest, int64_t dark, int64_t bright, int64_t brightest) {
  LabFace face = {.lumaMin = darkest, .lumaLow = dark, .lumaHigh = bright, .lumaMax = brightest};
  setToneLimits(face);
  return face;
}

TEST(ToneCurve, liftsByHowTheSkinIsLit) {
  const LabFace unknown = faceOf(0, 0, 100, 100), face = faceOf(20, 35, 80, 92);
  EXPECT_NEAR(unknown.shadowLimit, 7, 1e-4);
  EXPECT_NEAR(unknown.highlightLimit, 8, 1e-4);
  EXPECT_NEAR(face.shadowLimit, 6.7034, 1e-4);
  EXPECT_NEAR(face.highlightLimit, 13.4130, 1e-4);

  // Level 0 and a face of one luma both have to leave every lightness as it is.
  const ToneCurve curve(face, 60), none(face, 0), flat(faceOf(50, 50, 50, 50), 60);
  // The first value is the lift alone, 0.6 * 6.7034 = 4.0221. At 35 the line begins: 1.0559 * 35 +
  // 2.904 = 39.861.
  const float expected[][2] = {{0, 4.0221f},   {10, 14.0335f}, {35, 39.8607f},
                               {60, 66.2586f}, {90, 96.6053f}, {100, 100}};
  for (const auto [x, y] : expected) {
    EXPECT_NEAR(curve(x), y, 1e-3);
    EXPECT_FLOAT_EQ(none(x), x);
    EXPECT_FLOAT_EQ(flat(x), x);
  }
}

// Runs at full level, where the curve is bent most, over narrow and wide spreads of luma. The
// small slack is for rounding, as the curve may be nearly level close to white.
TEST(ToneCurve, neverTurnsBack) {
  for (int dark = 5; dark < 100; dark += 10)
    for (int brightest = dark + 10; brightest <= 100; brightest += 7) {
      const ToneCurve curve(faceOf(dark - 5, dark, (dark + 3 * brightest) / 4, brightest), 100);
      for (int x = 0; x < 100; ++x)
        EXPECT_GE(curve(static_cast<float>(x + 1)), curve(static_cast<float>(x)) - 1e-3f)
            << dark << " " << brightest << " " << x;
    }
}

}  // namespace
}  // namespace kelo
