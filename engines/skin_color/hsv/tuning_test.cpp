/*
 * Checks the tuning on single pixels with known results, then on whole planes. The helper tunes
 * one pixel with all zooms at 1 and without a mask, so that a result shows the curves alone. The
 * last test compares a frame tuned at once with the same frame tuned in bands, and asks for equal
 * floats, not near ones.
 */
#include "engines/skin_color/hsv/tuning.h"

#include <gmock/gmock.h>

#include <random>
#include <vector>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

constexpr Hsv kMeasured = {0.55f, 0.3f, 0.6f};

Hsv tuned(Hsv pixel, const Hsv& way, uint8_t luma = 100, float ratioLowHS = 0) {
  const Hsv target = {kMeasured.h + way.h, kMeasured.s + way.s, kMeasured.v + way.v};
  HsvTuning(kMeasured, target, {1, 1, 1}, ratioLowHS).tune(&luma, nullptr, 1, &pixel.h, &pixel.s, &pixel.v);
  return pixel;
}

// In the first case saturation gets 0.8 of 0.02, times 0.85 because the pixel is paler and of a
// lower hue than the target: 0.3136. In the third the saturation of 0.45 lies beyond the target
// and stays.
TEST(HsvTuning, movesSkinMostOfTheWayAndOtherColoursLess) {
  const struct {
    Hsv pixel, way, expected;
  } cases[] = {{kMeasured, {0.01f, 0.02f, 0.03f}, {0.558f, 0.3136f, 0.63f}},
               {kMeasured, {-0.02f, -0.04f, 0.03f}, {0.534f, 0.264f, 0.63f}},
               {{0.5f, 0.45f, 0.4f}, {0.01f, 0.02f, 0.03f}, {0.52165f, 0.45f, 0.44f}},
               {{0.5f, 0.45f, 0.4f}, {-0.02f, -0.04f, 0.03f}, {0.5f, 0.39024f, 0.44f}},
               {kMeasured, {0, 0, -0.03f}, kMeasured}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.way.h);
    const Hsv pixel = tuned(c.pixel, c.way);
    EXPECT_NEAR(pixel.h, c.expected.h, 1e-5);
    EXPECT_NEAR(pixel.s, c.expected.s, 1e-5);
    EXPECT_NEAR(pixel.v, c.expected.v, 1e-5);
  }
}

TEST(HsvTuning, palesWhatIsRedderThanSkinMore) {
  constexpr Hsv kWay = {-0.02f, -0.04f, 0};
  // The target's hue is 0.53: 0.43 lies below it and loses more saturation, while 0.56 lies above
  // and gets no such extra.
  const auto loss = [&](float hue) { return 0.2f - tuned({hue, 0.2f, 0.6f}, kWay).s; };
  EXPECT_GT(loss(0.43f), loss(0.56f) + 0.01f);
}

// In a preview the levels fade in.
TEST(HsvTuning, goesAsFarAsTheLevelsOfTheSkinSay) {
  const HsvSkin skin = {.color = kMeasured, .tune = {.levelH = 80, .levelS = 60, .levelV = 40, .levelFactor = 0.5f}};
  const Hsv target = {0.53f, 0.25f, 0.7f};
  const uint8_t luma = 100;
  const auto tuned = [&](const HsvTuning& tuning) {
    Hsv pixel = kMeasured;
    tuning.tune(&luma, nullptr, 1, &pixel.h, &pixel.s, &pixel.v);
    return pixel;
  };
  const Hsv found = tuned({skin, {.fTargetH = target.h, .fTargetS = target.s, .fTargetV = target.v}, 0.5f});
  // A level of 80 percent times the factor of 0.5 times the share of 0.5 is 0.2; the other two
  // follow in the same way.
  const Hsv expected = tuned({skin.color, target, {0.2f, 0.15f, 0.1f}, 0});
  EXPECT_FLOAT_EQ(found.h, expected.h);
  EXPECT_FLOAT_EQ(found.s, expected.s);
  EXPECT_FLOAT_EQ(found.v, expected.v);
}

TEST(HsvTuning, bandsGiveTheFrameAtOnce) {
  constexpr int kWidth = 300, kHeight = 40, kSize = kWidth * kHeight;  // wider than a strip
  std::mt19937 random(1);
  // The mask is far smaller than the frame, so each band has to read it at its own place in the
  // frame.
  testing::GuardedBlock<uint8_t> luma(kWidth, kHeight), mask(13, 7);
  testing::fillRandom(luma.plane(), random);
  testing::fillRandom(mask.plane(), random);
  std::vector<float> whole(3 * kSize), bands;
  for (float& value : whole) value = static_cast<float>(random() % 1001) / 1000;
  bands = whole;
  const auto planes = [](std::vector<float>& values) {
    const auto at = [&](int i) { return PlaneOf<float>{&values[i * kSize], kWidth, kHeight, kWidth}; };
    return HsvPlanes{at(0), at(1), at(2)};
  };
  const HsvTuning tuning(kMeasured, {0.52f, 0.21f, 0.85f}, {1, 0.8f, 0.5f}, 0.03f);
  FramePart part = {.width = kWidth, .frameWidth = kWidth, .frameHeight = kHeight};
  tunePart(tuning, part, luma.plane(), mask.get(), planes(whole));
  // The bands are uneven and one has a single row; only top tells the pass where a band lies.
  for (const auto& [first, end] : {std::pair(0, 11), std::pair(11, 12), std::pair(12, kHeight)}) {
    part.top = first;
    tunePart(tuning, part, luma.plane().rows(first, end), mask.get(), planes(bands).rows(first, end));
  }
  EXPECT_EQ(whole, bands);
  EXPECT_THAT(whole, ::testing::Each(::testing::AllOf(::testing::Ge(0), ::testing::Le(1))));
}

}  // namespace
}  // namespace kelo
