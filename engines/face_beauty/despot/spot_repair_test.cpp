/*
 * Runs repairSpots on synthetic NV21 skin and looks at the pixels afterwards. SkinWithSpot paints
 * a disc and its mask, and its repaired() returns the luma, V and U of the centre, so a test can
 * state the expected colour directly. A second test uses rectangles to find the size from which a
 * spot is left alone.
 */
#include "engines/face_beauty/despot/spot_repair.h"

#include <gmock/gmock.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

// Skin with a disc of another colour in its middle, and a mask of the disc.
struct SkinWithSpot {
  static constexpr int kSide = 80, kRadius = 6;
  testing::GuardedImage skin{kPixelNV21, kSide, kSide};
  GuardedBlock<uint8_t> mask{kSide, kSide};

  SkinWithSpot(uint8_t luma, int stepAround = 0) {
    for (int y = 0; y < kSide; ++y)
      for (int x = 0; x < kSide; ++x) {
        const bool inSpot = std::hypot(x - 40, y - 40) <= kRadius;
        mask.at(x, y) = inSpot ? 255 : 0;
        // With a step, the skin right of column 40 is darker, so an edge runs through the spot: a
        // step of 38 leaves 142 beside 180.
        plane(*skin).row(y)[x] = inSpot ? luma : static_cast<uint8_t>(180 - (x > 40 ? stepAround : 0));
        // Four pixels share a pair and each writes it, so the last one, at odd x and odd y,
        // decides its colour.
        plane(*skin, 1).row(y / 2)[x / 2 * 2] = inSpot ? 170 : 150;
        plane(*skin, 1).row(y / 2)[x / 2 * 2 + 1] = inSpot ? 90 : 110;
      }
  }
  // The luma and the chroma in the middle, afterwards.
  std::array<int, 3> repaired(bool gentle) {
    const DespotSpotList list = {{{{40 - kRadius, 40 - kRadius, 40 + kRadius, 40 + kRadius}, gentle}}, mask.plane()};
    EXPECT_TRUE(repairSpots(nullptr, {}, list, 1, despotParamFor({}, 100, {}), *skin).ok());
    EXPECT_TRUE(skin.intact());
    // Chroma has half the rows, and its pairs take two bytes, so pixel (40, 40) has its pair in
    // row 20 at byte 40.
    const uint8_t* pair = plane(*skin, 1).row(20) + 40;
    return {plane(*skin).row(40)[40], pair[0], pair[1]};
  }
};

TEST(SpotRepair, fillsASpotWithTheSkinAroundIt) {
  const auto near = [](int luma, int v, int u) {
    return ::testing::ElementsAre(::testing::AllOf(::testing::Ge(luma - 2), ::testing::Le(luma + 2)),
                                  ::testing::AllOf(::testing::Ge(v - 2), ::testing::Le(v + 2)),
                                  ::testing::AllOf(::testing::Ge(u - 2), ::testing::Le(u + 2)));
  };
  SkinWithSpot pimple(100);
  EXPECT_THAT(pimple.repaired(false), near(180, 150, 110));
  for (int y = 0; y < SkinWithSpot::kSide; ++y)
    for (int x = 0; x < SkinWithSpot::kSide; ++x)
      ASSERT_NEAR(plane(*pimple.skin).row(y)[x], 180, 2) << "a rim is left at " << x << ", " << y;
  // Luma is (180 + 3 * 100 + 2) >> 2 = 120, V is (150 + 3 * 170 + 2) >> 2 = 165 and U is (110 + 3
  // * 90 + 2) >> 2 = 95.
  EXPECT_THAT(SkinWithSpot(100).repaired(true), near(120, 165, 95)) << "a quarter of the way";
  // The fill of about 180 is darker than the spot, so the luma stays at 220, while the chroma,
  // which has no such rule, is still replaced.
  EXPECT_THAT(SkinWithSpot(220).repaired(false), near(220, 150, 110)) << "nothing gets darker";
  for (const int step : {38, 60})
    EXPECT_THAT(SkinWithSpot(60, step).repaired(false), ::testing::ElementsAre(60, 170, 90)) << "on an edge";
}

TEST(SpotRepair, leavesWhatIsTooLargeToBeFilledFromItsEdge) {
  constexpr int kSide = 200;
  // The shorter side decides: 86 is still repaired even if the other side is 120, and 87 is not.
  for (const auto& [width, height, isRepaired] : {std::tuple(86, 86, true), {87, 120, false}, {120, 86, true}}) {
    const VRECT spot = {40, 40, 40 + width, 40 + height};
    testing::GuardedImage skin(kPixelNV21, kSide, kSide);
    GuardedBlock<uint8_t> mask(kSide, kSide);
    skin.fill(0, 180).fill(1, 128);
    fillPlane(mask.plane(), 0);
    fillPlane(mask.plane().part(spot.left, spot.top, width, height), 255);
    fillPlane(plane(*skin).part(spot.left, spot.top, width, height), 100);
    ASSERT_TRUE(repairSpots(nullptr, {}, {{{spot, false}}, mask.plane()}, 1, despotParamFor({}, 100, {}), *skin).ok());
    // This pixel lies inside all three spots. It began at 100, and a full repair brings it close
    // to the 180 around it.
    EXPECT_EQ(plane(*skin).row(80)[80] > 150, isRepaired) << width << " x " << height;
  }
}

}  // namespace
}  // namespace kelo
