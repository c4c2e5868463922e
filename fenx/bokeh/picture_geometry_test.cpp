/*
 * Checks that turns treat places and pictures alike. The first test pins down the gallery's angles
 * and mirrors by hand, the second uses the call operator to predict where pixels go and then
 * undoes the turn, and the last covers Rescale.
 */
#include "fenx/bokeh/picture_geometry.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// Follows the corner 0, 0 of a 4 x 3 picture. Angle 45 and mirror 7 mean nothing and leave it in
// place, while 180 with mirror 90 cancels the vertical exchange and ends at 3, 0.
TEST(PictureGeometry, turnsPlaces) {
  const struct {
    int32_t angle, mirror;
    Pixel place;
  } cases[] = {{0, -1, {0, 0}},  {90, -1, {0, 3}}, {180, -1, {3, 2}}, {270, -1, {2, 0}},
               {45, 7, {0, 0}},  {0, 0, {3, 0}},   {0, 180, {3, 0}},  {0, 90, {0, 2}},
               {0, 270, {0, 2}}, {90, 0, {2, 3}},  {180, 90, {3, 0}}};
  for (const auto& [angle, mirror, place] : cases)
    EXPECT_EQ(Turn::ofGallery(angle, mirror)({0, 0}, 4, 3), place) << angle << ", " << mirror;
}

// Each pixel goes where its place goes, and comes back.
TEST(PictureGeometry, turnsPictures) {
  std::mt19937 random(1);
  for (const uint32_t format : {kPixelNV21, kPixelNV12, kPixelI420, kPixelYV12, kPixelP010, kPixelGray})
    for (const int32_t angle : {0, 90, 180, 270})
      for (const int32_t mirror : {-1, 0, 90}) {
        SCOPED_TRACE(::testing::Message() << pixelFormat(format).name << ", " << angle << ", " << mirror);
        const Turn turn = Turn::ofGallery(angle, mirror);
        // Unequal sides reveal a forgotten exchange of width and height, and the odd width makes
        // one side of the frame indivisible by the chroma step.
        constexpr int kWidth = 37, kHeight = 22;
        GuardedImage source(format, kWidth, kHeight), back(format, kWidth, kHeight);
        GuardedImage turned(format, turn.quarter ? kHeight : kWidth, turn.quarter ? kWidth : kHeight);
        source.fillRandom(random);
        ASSERT_TRUE(turnPicture(*source, turn, *turned).ok());
        const int bytes = pixelFormat(format).pixelBits / 8;
        for (int y = 0; y < kHeight; ++y)
          for (int x = 0; x < kWidth; ++x) {
            const Pixel place = turn({x, y}, kWidth, kHeight);
            // Looks at one byte per pixel of the first plane only. The chroma planes are covered
            // by the way back below.
            ASSERT_EQ(plane(*turned).row(place.y)[place.x * bytes], plane(*source).row(y)[x * bytes]);
          }
        ASSERT_TRUE(turnPicture(*turned, turn.back(), *back).ok());
        for (int i = 0; i < pixelFormat(format).planes; ++i)
          EXPECT_TRUE(testing::samePixels(plane(*back, i), plane(*source, i))) << i;
        EXPECT_TRUE(turned.intact() && back.intact());
        if (turn.quarter) {
          // After a quarter turn the result is 22 x 37, so a target of the source's 37 x 22 must
          // be refused.
          EXPECT_FALSE(turnPicture(*source, turn, *back).ok());
        }
      }
}

TEST(PictureGeometry, findsPlacesInAnotherSize) {
  // The width halves and the height stays, so 10 and 30 become 5 and 15 while 20 and 40 remain.
  const VRECT rect = Rescale(200, 100, 100, 100)(VRECT{10, 20, 30, 40});
  EXPECT_EQ(rect.left, 5);
  EXPECT_EQ(rect.top, 20);
  EXPECT_EQ(rect.right, 15);
  EXPECT_EQ(rect.bottom, 40);
}

}  // namespace
}  // namespace kelo
