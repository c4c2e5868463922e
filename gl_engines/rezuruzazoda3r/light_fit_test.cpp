/*
 * Checks the levels and the dark factor on synthetic photos of the standard face, whose lumas are
 * chosen so that each expected number follows from the curves in light_fit.cpp. The fixture sets
 * up a frontal face with full confidence; tests then change its points or confidences in place, so
 * the order of the steps within a test matters.
 */
#include "gl_engines/rezuruzazoda3r/light_fit.h"

#include <gtest/gtest.h>

#include <vector>

#include "face_model/standard_face.h"

namespace kelo {
namespace {

// The standard face under even light, but for a lighter nose.
class LightFitTest : public ::testing::Test {
 protected:
  LightFitTest() {
    face_.setPoints(kStandardOutline);
    face_.confidences.count = 1;
    face_.confidences[0] = 1;
  }

  LightLevels fitOn(uint8_t luma, int lighterNose) {
    std::vector<uint8_t> photo(kStandardWidth * kStandardHeight, luma), skin(photo.size(), 255);
    // A strip 16 pixels wide down the nose. The sum has to stay within 255, or the cast wraps
    // around.
    for (int y = 180; y < 275; ++y)
      std::fill_n(&photo[y * kStandardWidth + 192], 16, static_cast<uint8_t>(luma + lighterNose));
    const ConstPlane mask = {skin.data(), kStandardWidth, kStandardHeight, kStandardWidth};
    return fitLight({1, 1}, face_, {photo.data(), kStandardWidth, kStandardHeight, kStandardWidth},
                    {.samples = mask, .subject = 255});
  }

  Face face_;
};

TEST_F(LightFitTest, theSkinSaysHowMuchSuits) {
  struct Case {
    uint8_t luma;
    int lighterNose;
    float light, shadow;
  };
  // At 200 the skin is fully bright and flat is 0.5: light 0.5, shadow 1 - 0.8 * 0.5 = 0.6. A nose
  // lighter by 40 lifts both back to 1. At 60 the light falls to about 0.6 and the shadow to 0.25
  // + 0.75 * 0.6 = 0.7.
  for (const auto& [luma, nose, light, shadow] :
       {Case{130, 0, 1, 1}, {161, 0, 0.75f, 0.8f}, {200, 0, 0.5f, 0.6f}, {200, 40, 1, 1}, {60, 0, 0.6f, 0.7f}}) {
    const LightLevels fitted = fitOn(luma, nose);
    EXPECT_NEAR(fitted.light, light, 0.02f) << int{luma} << " " << nose;
    EXPECT_NEAR(fitted.shadow, shadow, 0.02f) << int{luma} << " " << nose;
  }
}

TEST_F(LightFitTest, darkPlacesGetLessWhereSkinIsBright) {
  const std::vector<uint8_t> skin(kStandardWidth * kStandardHeight, 255);
  std::vector<uint8_t> photo(skin.size());
  const auto factor = [&](uint8_t darkest) {
    // One pixel in 50 has the tested luma and one in 1000 is black. The black ones are fewer than
    // one in 200 and must not decide.
    for (size_t i = 0; i < photo.size(); ++i) photo[i] = i % 50 == 0 ? darkest : i % 1000 == 1 ? 0 : 180;
    return darkLevelFactor(face_, {photo.data(), kStandardWidth, kStandardHeight, kStandardWidth},
                           {.samples = {skin.data(), kStandardWidth, kStandardHeight, kStandardWidth}, .subject = 255});
  };
  EXPECT_FALSE(factor(60));
  EXPECT_NEAR(factor(78).value(), 0.45f, 0.01f);
  EXPECT_EQ(factor(90), 0);
  // Flattens the left eye only, since one closed eye has to suffice.
  for (int i = kLeftEye.first; i < kLeftEye.end; ++i) face_.points[i].y = face_.points[kLeftEye.first].y;
  EXPECT_FALSE(factor(90)) << "a closed eye";
}

TEST_F(LightFitTest, doubtfulAndTurnedFacesGetLess) {
  const auto fitted = [&](LightLevels wanted) { return fitLight(wanted, face_, {}, {}); };
  EXPECT_NEAR(fitted({0.5f, 0.5f}).light, 0.5f, 0.01f);
  face_.confidences[0] = 0.6f;
  EXPECT_NEAR(fitted({1, 1}).light, 0.5f, 0.01f);
  EXPECT_NEAR(fitted({1, 1}).shadow, 0.5f, 0.01f);

  face_.confidences[0] = 1;
  face_.points[1] = face_.points[kUpperNose[0]];  // one half is out of sight
  // In profile the light gains 0.26, and the shadow keeps 0.4 + 0.8 / 164, about 0.405.
  EXPECT_NEAR(fitted({0.5f, 1}).light, 0.76f, 0.01f);
  EXPECT_NEAR(fitted({0.5f, 1}).shadow, 0.405f, 0.01f);
  EXPECT_NEAR(fitted({1, 1}).light, 1.26f, 0.01f) << "more than from the front";
  EXPECT_EQ(fitted({0, 1}).light, 0);
  face_.landmarks = 0;
  EXPECT_FALSE(fitted({1, 1}).any());
}

}  // namespace
}  // namespace kelo
