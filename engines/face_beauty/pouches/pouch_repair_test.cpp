/*
 * Checks repairPouch on flat painted skin that has a darker band from row 15 on. repaired() paints
 * the planes, runs one repair under a full mask and returns the planes, so a test compares single
 * pixels with the painted values or with a second repair. Column 30 lies in the middle, row 20 in
 * the shadow, and rows 3 and 14 in the lit skin above it.
 */
#include "engines/face_beauty/pouches/pouch_repair.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

constexpr int kWidth = 60, kHeight = 40;
constexpr int kSkin = 180, kShadow = 150;

// The colour planes have the full size of the luma, so one column and row address the same spot in
// y, u and v.
struct Skin {
  GuardedBlock<uint8_t> y{kWidth, kHeight}, u{kWidth, kHeight}, v{kWidth, kHeight};

  int at(int column, int row) const { return y.at(column, row); }
};

// Skin with a shadow across it, after its repair.
Skin repaired(const PouchRepair& repair, int blueness = 115, int percentOfLight = 100) {
  // Scales a sample's distance from grey. At 70 percent, luma 180 becomes 126 and u 115 becomes
  // 128 - 9 = 119, so dimmer skin also loses colour.
  const auto lit = [=](int sample, int grey = 0) {
    return static_cast<uint8_t>(grey + (sample - grey) * percentOfLight / 100);
  };
  Skin skin;
  // A new mask for each call, because the repair takes pixels out of it.
  GuardedBlock<uint8_t> mask(kWidth, kHeight);
  fillPlane(mask.plane(), 255);
  fillPlane(skin.y.plane(), lit(kSkin));
  fillPlane(skin.y.plane().rows(15, 25), lit(kShadow));
  fillPlane(skin.u.plane(), lit(blueness, 128));
  fillPlane(skin.v.plane(), lit(140, 128));
  const YuvPlanes pixels = {skin.y.plane(), skin.u.plane(), skin.v.plane()};
  EXPECT_TRUE(repairPouch(nullptr, mask.plane(), repair, {.bEnable = true}, pixels).ok());
  EXPECT_TRUE(skin.y.intact() && skin.u.intact() && skin.v.intact());
  return skin;
}

// By the usual weights its luma is about 178, close to kSkin.
constexpr Bgr kSkinColor = {155, 172, 197};

TEST(PouchRepair, fillsTheShadowOfALargePouchOnly) {
  const auto large = repaired({.strength = 0.25f, .skin = kSkinColor, .fillsShadows = true});
  const auto small = repaired({.strength = 0.25f, .skin = kSkinColor});
  EXPECT_NEAR(small.at(30, 20), kShadow + 11, 1);
  EXPECT_NEAR(large.at(30, 20), kShadow + 14, 1);
  EXPECT_NEAR(large.at(30, 3), kSkin + 5, 1);
}

// Red is 1.25 and 1.35 times as strong as blue.
TEST(PouchRepair, keepsTheWarmthOfRosySkin) {
  // The cheek's v of 150 pulls both skins up from 140, so the two results are compared with each
  // other and not with a fixed value.
  const PouchRepair repair = {.strength = 1, .skin = kSkinColor, .cheek = {.u = 115, .v = 150}};
  EXPECT_GT(repaired(repair, 108).v.at(30, 20), repaired(repair, 116).v.at(30, 20));
}

TEST(PouchRepair, bringsTheColourNearerToTheCheeksAndNeverPastIt) {
  // The product is negative only if value lies outside the two ends, whichever is larger. With
  // equal ends just that one value passes, so a cheek of the same colour must change nothing.
  const auto isBetween = [](int from, int value, int to) { return (value - from) * (to - value) >= 0; };
  for (int percent = 70; percent <= 100; ++percent)
    for (const int away : {-1, 0, 1}) {
      // The cheek is set at most one step from the result of strength 0, so even an overshoot of a
      // single step fails.
      const Skin before = repaired({.skin = kSkinColor}, 115, percent);
      const int u = before.u.at(30, 20), v = before.v.at(30, 20);
      const Yuv cheek = {.u = static_cast<float>(u + away), .v = static_cast<float>(v + away)};
      const Skin after = repaired({.strength = 1, .skin = kSkinColor, .cheek = cheek}, 115, percent);
      EXPECT_GT(after.at(30, 20), before.at(30, 20));
      EXPECT_TRUE(isBetween(u, after.u.at(30, 20), u + away)) << percent << ", " << away;
      EXPECT_TRUE(isBetween(v, after.v.at(30, 20), v + away)) << percent << ", " << away;
    }
}

TEST(PouchRepair, softensTheEdgeOfAShadowAsFarAsItsStrengthSays) {
  // The step between the last lit row and the first one in shadow: 180 - 150 = 30 before the
  // repair.
  const auto edge = [](float strength) {
    const auto soft = repaired({.strength = strength, .skin = kSkinColor});
    return soft.at(30, 14) - soft.at(30, 15);
  };
  EXPECT_EQ(edge(0), kSkin - kShadow);
  EXPECT_GT(edge(0.1f), 25);
  EXPECT_LT(edge(1), 5);
}

}  // namespace
}  // namespace kelo
