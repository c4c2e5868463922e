/*
 * Pins the factors with tables of cases: each row goes through the function, and its result is
 * compared, mostly within a small tolerance. The colour cases share one target, so a row differs
 * only in the skin and in what was measured around it. Faces come from a helper that gives them a
 * width and one confidence for all of their values.
 */
#include "engines/skin_color/hsv/strength.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(CorrectionStrength, spareWhatWouldLookWrong) {
  constexpr Hsv kTarget = {0.52f, 0.21f, 0.85f};
  // The last case has the colours of the first, so its factors are the first ones times 0.6.
  const struct {
    const char* skin;
    Hsv color;
    HsvTune tune;
    Hsv expected;
  } cases[] = {{"usual", {0.55f, 0.33f, 0.88f}, {}, {0.98f, 1, 0.959f}},
               {"of another hue", {0.61f, 0.3f, 0.8f}, {}, {0, 0, 0}},
               {"bright", {0.54f, 0.3f, 1}, {}, {1, 1, 0}},
               {"dark and saturated", {0.555f, 0.55f, 0.43f}, {}, {0.177f, 0.138f, 0}},
               {"pale and yellow", {0.571f, 0.12f, 0.7f}, {}, {0.22f, 0.25f, 0.459f}},
               {"pale with blotches", {0.51f, 0.07f, 0.7f}, {.ratioHighS = 0.07f}, {1, 0.05f, 0.459f}},
               {"in hard light",
                {0.55f, 0.33f, 0.88f},
                {.skinRatio = 0.1f, .lumaRange = 0.5f},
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

// In a frame of 400 by 400 a doubtful face of 90 beside a sure one of 100 pulls the trust down to
// 0.45, while one of 50 is too small to count.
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

// With the same entropy and missing value, a glare of 40 lowers the zoom to about 0.81, while a
// glare of 5 leaves it at 1.
TEST(CorrectionStrength, fallsAgainstTheLight) {
  EXPECT_EQ(backLightZoom({}, 0.3f), 1);
  EXPECT_NEAR(backLightZoom({.measured = true, .entropy = 1.7f, .glare = 40}, 0.2f), 0.9 * 0.926 * 0.977, 0.001);
  EXPECT_NEAR(backLightZoom({.measured = true, .entropy = 1.55f}, 0), 0.08, 0.001);
  EXPECT_EQ(backLightZoom({.measured = true, .entropy = 1.7f, .glare = 5}, 0.2f), 1);
}

}  // namespace
}  // namespace kelo
