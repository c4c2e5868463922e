/*
 * Checks the blur with one radius for all against a slow sum over each disc, and the lens with a
 * radius per pixel by a bound, a flat colour and a comparison of some rows with the whole. The
 * lens takes halved pictures for its large discs when it is built, and full ones for the small
 * discs when it blurs. Fixed seeds repeat the same random numbers in each run.
 */
#include "standins/kelo_bokeh/lens.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace kelo::bokeh {
namespace {

Field randomLight(int width, int height, std::mt19937& random) {
  Field light(width, height, 4);
  for (float& value : light.values) value = static_cast<float>(random() % 1000) / 1000;
  return light;
}

// Of everything under a disc.
float discMean(const Field& light, int x, int y, int channel, float radius) {
  double sum = 0;
  int count = 0;
  for (int dy = -20; dy <= 20; ++dy)
    for (int dx = -20; dx <= 20; ++dx) {
      // Rounds as the discs in the lens do, or other pixels would count: a radius of 1.5 reaches
      // one pixel to each side in rows -1 to 1, which makes 9.
      const float rest = radius * radius - static_cast<float>(dy * dy);
      if (rest < 0 || std::abs(dx) > static_cast<int>(std::sqrt(rest) + 0.25f)) continue;
      if (x + dx < 0 || y + dy < 0 || x + dx >= light.width || y + dy >= light.height) continue;
      ++count;
      sum += light.row(y + dy)[4 * (x + dx) + channel];
    }
  return static_cast<float>(sum / count);
}

Field throughLens(const Field& light, const Field& radii) {
  Field shown(light.width, light.height, 1);
  std::ranges::fill(shown.values, 1.0f);
  return Lens(halved(light, {}), halved(radii, {}), {}).blurred(light, radii, shown);
}

TEST(Lens, makesDiscs) {
  std::mt19937 random(1);
  for (const float radius : {1.0f, 1.5f, 2.4f, 6.1f, 11.9f}) {
    const Field light = randomLight(1 + random() % 40, 1 + random() % 40, random);
    const Field result = blurred(light, radius, 0, light.height);
    for (int y = 0; y < light.height; ++y)
      for (int i = 0; i < light.rowSize(); ++i)
        ASSERT_NEAR(result.row(y)[i], discMean(light, i / 4, y, i % 4, radius), 1e-4) << radius;
  }
}

TEST(Lens, keepsWhatIsSharpOutOfTheBlur) {
  Field light(80, 40, 4), radii(80, 40, 1);
  for (int y = 0; y < 40; ++y)
    for (int x = 0; x < 80; ++x) {
      const bool sharp = x < 40;
      radii.row(y)[x] = sharp ? 0.1f : 10;
      for (int c = 0; c < 3; ++c) light.row(y)[4 * x + c] = sharp ? 1 : 0.1f;
      light.row(y)[4 * x + 3] = 1;
    }
  const Field result = throughLens(light, radii);
  // The disc of radius 9.83 counts sharp light by the square of 0.1 / 9.83, about 0.0001. Counted
  // in full, it would lift the pixel at 41 from 0.1 to above 0.4.
  for (int x = 41; x < 80; ++x) EXPECT_LT(result.row(20)[4 * x], 0.15f) << x;
}

TEST(Lens, fillsGapsFromAroundThem) {
  Field light(60, 60, 4), radii(60, 60, 1);
  std::ranges::fill(radii.values, 3.0f);
  for (int y = 0; y < 60; ++y)
    for (int x = 0; x < 60; ++x)
      if (std::hypot(x - 30, y - 30) > 12)
        for (int c = 0; c < 4; ++c) light.row(y)[4 * x + c] = c < 3 ? 0.5f : 1;
  const Field result = throughLens(light, radii);
  // In the middle no disc finds light before the one of radius 15.7, which fills about a tenth of
  // the pixel. Dividing by that share brings 0.05 back to 0.5.
  for (int x = 0; x < 60; ++x) EXPECT_NEAR(result.row(30)[4 * x], 0.5f, 0.01f) << x;
}

TEST(Lens, needsOnlyTheRowsAround) {
  std::mt19937 random(2);
  const Field light = randomLight(50, 100, random);
  Field radii(50, 100, 1);
  for (float& value : radii.values) value = static_cast<float>(random() % 400) / 10;
  const Field whole = throughLens(light, radii);
  constexpr int kFirst = 33, kEnd = 50;
  Field shown = Field::unsetRows(50, 100, 1, kFirst, kEnd);
  std::ranges::fill(shown.values, 1.0f);
  // Discs up to this radius read the rows given here, larger ones come from the whole picture that
  // the lens was built from.
  const int top = kFirst - Lens::kReach, bottom = kEnd + Lens::kReach;
  const Field part = Lens(halved(light, {}), halved(radii, {}), {})
                         .blurred(partOf(light, top, bottom), partOf(radii, top, bottom), shown);
  for (int y = kFirst; y < kEnd; ++y)
    for (int i = 0; i < light.rowSize(); ++i) ASSERT_EQ(part.row(y)[i], whole.row(y)[i]) << i << ", " << y;
}

}  // namespace
}  // namespace kelo::bokeh
