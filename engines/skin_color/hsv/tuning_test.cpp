#include "engines/skin_color/hsv/tuning.h"

#include <gmock/gmock.h>

#include <vector>

namespace kelo {
namespace {

constexpr Hsv kMeasured = {0.55f, 0.3f, 0.6f};

Hsv tuned(Hsv pixel, const Hsv& way, uint8_t luma = 100, float ratioLowHS = 0) {
  const Hsv target = {kMeasured.h + way.h, kMeasured.s + way.s, kMeasured.v + way.v};
  HsvTuning(kMeasured, target, {1, 1, 1}, ratioLowHS).tune(&luma, nullptr, 1, &pixel.h, &pixel.s, &pixel.v);
  return pixel;
}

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

}  // namespace
}  // namespace kelo
