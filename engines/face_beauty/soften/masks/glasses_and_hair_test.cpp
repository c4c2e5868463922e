/*
 * Glasses of 12 points per eye are made up on a face, and masks of 255 show what is taken away.
 * Cutting out goes by the points alone and needs no picture. Fading also looks at the frame, so
 * the same kind of rim counts only where it is dark in the luma.
 */
#include "engines/face_beauty/soften/masks/glasses_and_hair.h"

#include <gtest/gtest.h>

#include <cmath>

#include "testing/guarded_image.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

TEST(Glasses, rimsAreCutOutOfMasks) {
  Face face;
  face.glasses.labels.assign(std::array{1, 0});
  // Both rims start at their leftmost point and go over the top, as the bridge needs it. They span
  // columns 30 to 90 and 110 to 170.
  for (int i = 0; i < 24; ++i) {
    const double angle = 2 * M_PI * (i % 12) / 12;
    face.glasses.points.add(
        {static_cast<int>((i < 12 ? 60 : 140) - 30 * std::cos(angle)), static_cast<int>(50 - 20 * std::sin(angle))});
  }
  const OwnedBlock mask = testing::filledBlock(200, 100, 255);
  ASSERT_TRUE(cutOutGlasses(nullptr, {&face, 1}, 200, 100, plane(*mask)).ok());
  EXPECT_EQ(plane(*mask).row(50)[30], 0);
  EXPECT_EQ(plane(*mask).row(50)[60], 255) << "behind the glass";
  EXPECT_EQ(plane(*mask).row(50)[170], 255) << "an eye without glass";
  EXPECT_EQ(plane(*mask).row(45)[100], 255) << "no bridge to nowhere";
  face.glasses.labels[1] = 1;
  ASSERT_TRUE(cutOutGlasses(nullptr, {&face, 1}, 200, 100, plane(*mask)).ok());
  // Widened 1.2 times, the rims reach only to about 96 and 104, so it is the bridge that clears
  // column 100.
  EXPECT_EQ(plane(*mask).row(45)[100], 0);
  EXPECT_EQ(plane(*mask).row(50)[170], 0);
}

// Of two round glasses only the left one has a dark rim.
TEST(Glasses, skinBehindRimlessOnesIsSoftened) {
  constexpr int kWidth = 480, kHeight = 240, kRadius = 60, kMiddles[] = {140, 340};
  testing::GuardedImage frame(kPixelNV21, kWidth, kHeight);
  for (int i = 0; i < 2; ++i) fillPlane(plane(*frame, i), 150);
  Face face;
  face.glasses.labels.assign(std::array{1, 1});
  for (const int middle : kMiddles)
    for (int i = 0; i < 12; ++i) {
      const double angle = 2 * M_PI * i / 12;
      face.glasses.points.add({static_cast<int>(middle - kRadius * std::cos(angle)),
                               static_cast<int>(kHeight / 2 - kRadius * std::sin(angle))});
    }
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth / 2; ++x)
      if (std::abs(std::hypot(x - kMiddles[0], y - kHeight / 2) - kRadius) < 4) plane(*frame).row(y)[x] = 40;
  const OwnedBlock mask = testing::filledBlock(kWidth / 4, kHeight / 4, 255);
  ASSERT_TRUE(fadeAtGlasses(nullptr, *frame, {&face, 1}, plane(*mask)).ok());
  // The mask has a quarter of the frame's size: row 30 crosses the middles, and the left rim's
  // outer side is at (140 - 60) / 4 = 20.
  const uint8_t* row = plane(*mask).row(kHeight / 8);
  EXPECT_EQ(row[(kMiddles[0] - kRadius) / 4], 0);
  for (const int place : {kMiddles[0], kMiddles[1] - kRadius, kMiddles[1], kMiddles[1] + kRadius})
    EXPECT_EQ(row[place / 4], 255) << place;
}

}  // namespace
}  // namespace kelo
