#include "engines/face_beauty/pouches/pouch_repair.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

constexpr int kWidth = 60, kHeight = 40;
constexpr int kSkin = 180, kShadow = 150;

// The luma of skin with a shadow across it, after its repair.
GuardedBlock<uint8_t> repaired(const PouchRepair& repair) {
  GuardedBlock<uint8_t> mask(kWidth, kHeight), y(kWidth, kHeight), u(kWidth, kHeight), v(kWidth, kHeight);
  fillPlane(mask.plane(), 255);
  fillPlane(y.plane(), kSkin);
  fillPlane(y.plane().rows(15, 25), kShadow);
  fillPlane(u.plane(), 115);
  fillPlane(v.plane(), 140);
  EXPECT_TRUE(repairPouch(nullptr, mask.plane(), repair, {.bEnable = true}, {y.plane(), u.plane(), v.plane()}).ok());
  EXPECT_TRUE(y.intact() && u.intact() && v.intact());
  return y;
}

constexpr Bgr kSkinColor = {155, 172, 197};

TEST(PouchRepair, fillsTheShadowOfALargePouchOnly) {
  const auto large = repaired({.strength = 0.5f, .skin = kSkinColor, .fillsShadows = true});
  const auto small = repaired({.strength = 0.5f, .skin = kSkinColor});
  EXPECT_GT(small.at(30, 20), kShadow + 3);
  EXPECT_GT(large.at(30, 20), small.at(30, 20) + 3);
  EXPECT_NEAR(large.at(30, 3), kSkin, 6);
}

TEST(PouchRepair, softensTheEdgeOfAShadow) {
  const auto soft = repaired({.strength = 0, .skin = kSkinColor});
  EXPECT_LT(soft.at(30, 13), kSkin);
  EXPECT_GT(soft.at(30, 16), kShadow);
  EXPECT_NEAR(soft.at(30, 3), kSkin, 1);
}

}  // namespace
}  // namespace kelo
