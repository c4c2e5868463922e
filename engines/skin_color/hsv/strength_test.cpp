#include "engines/skin_color/hsv/strength.h"

#include <gtest/gtest.h>

#include "engines/skin_color/hsv/contrast.h"
#include "engines/skin_color/hsv/skin_statistics.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

TEST(CorrectionStrength, spareWhatWouldLookWrong) {
  constexpr Hsv kTarget = {0.52f, 0.21f, 0.85f};
  const struct {
    const char* skin;
    Hsv color;
    SkinColorTuneInfo tune;
    Hsv expected;
  } cases[] = {{"usual", {0.55f, 0.33f, 0.88f}, {}, {0.98f, 1, 0.959f}},
               {"of another hue", {0.61f, 0.3f, 0.8f}, {}, {0, 0, 0}},
               {"bright", {0.54f, 0.3f, 1}, {}, {1, 1, 0}},
               {"dark and saturated", {0.555f, 0.55f, 0.43f}, {}, {0.177f, 0.138f, 0}},
               {"pale and yellow", {0.571f, 0.12f, 0.7f}, {}, {0.22f, 0.25f, 0.459f}},
               {"pale with blotches", {0.51f, 0.07f, 0.7f}, {.fRatioHighS = 0.07f}, {1, 0.05f, 0.459f}},
               {"in hard light",
                {0.55f, 0.33f, 0.88f},
                {.fSkinRatio = 0.1f, .fLumaRange = 0.5f},
                {0.6f * 0.98f, 0.6f, 0.6f * 0.959f}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.skin);
    const Hsv strength = correctionStrength(c.color, kTarget, c.tune);
    EXPECT_NEAR(strength.h, c.expected.h, 0.002);
    EXPECT_NEAR(strength.s, c.expected.s, 0.002);
    EXPECT_NEAR(strength.v, c.expected.v, 0.002);
  }
}

// A face of this width, with all of its confidences alike; none below 0.
Face faceOf(int width, float confidence) {
  Face face;
  face.points.count = face.landmarks = 95;
  face.points[0] = {width, width};
  face.confidences.count = confidence < 0 ? 0 : 10;
  std::fill_n(face.confidences.begin(), face.confidences.count, confidence);
  return face;
}

TEST(CorrectionStrength, trustsTheLargestFaces) {
  const struct {
    std::vector<Face> faces;
    double expected;
  } cases[] = {{{}, 1},
               {{faceOf(100, -1)}, 1},
               {{faceOf(100, 0.19f)}, 0},
               {{faceOf(100, 0.353535f)}, 0.45},
               {{faceOf(100, 1), faceOf(90, 0.353535f)}, 0.45},
               {{faceOf(100, 1), faceOf(50, 0.1f)}, 1}};
  for (const auto& c : cases) EXPECT_NEAR(trustInFaces(c.faces, 400, 400), c.expected, 0.001);
}

TEST(CorrectionStrength, fallsAgainstTheLight) {
  EXPECT_EQ(backLightZoom({}, 0.3f), 1);
  EXPECT_NEAR(backLightZoom({.measured = true, .entropy = 1.7f, .glare = 40}, 0.2f), 0.9 * 0.926 * 0.977, 0.001);
  EXPECT_NEAR(backLightZoom({.measured = true, .entropy = 1.55f}, 0), 0.08, 0.001);
  EXPECT_EQ(backLightZoom({.measured = true, .entropy = 1.7f, .glare = 5}, 0.2f), 1);
}

// Two colours of skin above each other, and a glare that has none.
TEST(SkinStatistics, measureWhatShowsItsColour) {
  constexpr int kSide = 40;
  testing::GuardedImage image(kPixelNV21, kSide, kSide);
  testing::GuardedBlock<uint8_t> mask(kSide, kSide);
  fillPlane(mask.plane(), 255);
  const auto paint = [&](int first, int end, uint8_t y, uint8_t v, uint8_t u) {
    fillPlane(plane(*image).rows(first, end), y);
    for (int row = first / 2; row < end / 2; ++row)
      for (int x = 0; x < kSide; ++x) plane(*image, 1).row(row)[x] = x % 2 ? u : v;
  };
  paint(0, 24, 250, 128, 128);
  paint(24, 34, 150, 155, 108);
  paint(34, 40, 150, 120, 100);
  const SplitLine line = {{0, 34}, {39, 34}}, below = {{0, kSide}, {39, kSide}};
  SkinColorTuneInfo tune;
  SkinMeasurement skin;
  ASSERT_TRUE(GetMidColorWithMaskForHSV(*image, mask.plane(), &line, {0.52f, 0.21f, 0.85f}, tune, skin).ok());
  EXPECT_NEAR(skin.median.h, 0.552, 0.001);
  EXPECT_LT(skin.evenness, 0.5f);
  EXPECT_FLOAT_EQ(tune.fSkinRatio, 1);
  ASSERT_TRUE(GetMidColorWithMaskForHSV(*image, mask.plane(), &below, {0.52f, 0.21f, 0.85f}, tune, skin).ok());
  EXPECT_EQ(skin.evenness, 1);
}

TEST(Contrast, stretchesSkinAndBackgroundByTheirOwnLevels) {
  const uint8_t weights[] = {255, 255, 0, 0};
  const struct {
    Contrast contrast;
    float expected[4];
  } cases[] = {{{50, 50, 20, 235}, {20, 235, 20, 235}},
               {{50, 100, 20, 235}, {0, 255, 20, 235}},
               {{100, 50, 20, 235}, {20, 235, 0, 255}},
               {{0, 50, 20, 235}, {20, 235, 45.7f, 209.3f}}};
  for (const auto& c : cases) {
    float values[] = {20 / 255.0f, 235 / 255.0f, 20 / 255.0f, 235 / 255.0f};
    VAdjustContrast_YUV(c.contrast, weights, 4, values);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(values[i] * 255, c.expected[i], 0.1) << i;
  }
}

}  // namespace
}  // namespace kelo
