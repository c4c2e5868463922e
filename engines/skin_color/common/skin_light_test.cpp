/*
 * Paints a flat-coloured face before a blown-out sky and checks both measures of its light, then
 * takes away the full mask and at last the skin.
 */
#include "engines/skin_color/common/skin_light.h"

#include <gtest/gtest.h>

#include "engines/skin_color/testing/faces.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(SkinLight, tellsAVeiledFaceBeforeAGlaringSky) {
  testing::Portrait portrait(400, 400, {{{200, 200}, 150}});
  const std::vector<Face> faces = testing::facesOf(portrait);
  GuardedBlock<uint8_t> luma(400, 400), mask(100, 100);
  fillPlane(mask.plane(), 0);
  fillPlane(mask.plane().part(25, 25, 50, 50), 200);
  fillPlane(mask.plane().part(40, 40, 20, 20), 255);
  fillPlane(luma.plane(), 255);
  for (int y = 100; y < 300; ++y)
    for (int x = 100; x < 300; ++x) luma.plane().row(y)[x] = static_cast<uint8_t>(x);  // hair, and what else is there
  fillPlane(luma.plane().part(160, 160, 80, 80), 90);
  fillPlane(luma.plane().rows(320, 400), 10);  // the body, which is no background
  const SkinLight veiled = measureSkinLight(luma.plane(), mask.plane(), faces, 400, 400);
  EXPECT_TRUE(veiled.measured);
  // If the body counted as background, 88000 of 120000 pixels would be blown out, which makes 73;
  // more than 75 shows that it is left out.
  EXPECT_GT(veiled.glare, 75);
  EXPECT_EQ(veiled.clearnessByEntropy(), 0);
  EXPECT_FLOAT_EQ(veiled.clearnessByGlare(), 0.9f);
  EXPECT_NEAR((SkinLight{.entropy = 1.7f}).clearnessByEntropy(), 0.977, 0.001);
  // With no sample at 251 or above, the edges from 128 on count as skin, and their ramp of lumas
  // spreads far enough for full clearness.
  fillPlane(mask.plane().part(40, 40, 20, 20), 200);  // nowhere full
  EXPECT_EQ(measureSkinLight(luma.plane(), mask.plane(), faces, 400, 400).clearnessByEntropy(), 1);
  EXPECT_FALSE(measureSkinLight(luma.plane(), mask.plane().rows(0, 10), faces, 400, 400).measured);
}

}  // namespace
}  // namespace kelo
