/*
 * Sends one row of four pixels through matchBodyToFace: black, a mid tone, white, and the mid tone
 * again where the mask is 0.
 */
#include "engines/face_beauty/soften/color/body_in_lab.h"

#include <gtest/gtest.h>

#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

TEST(BodyInLab, followsTheFaceButBlackAndWhiteStay) {
  OwnedBlockF32 blocks[3];
  for (OwnedBlockF32& block : blocks) ASSERT_TRUE(block.create(nullptr, 4, 1).ok());
  const LabPlanes lab = {planeOf<float>(*blocks[0]), planeOf<float>(*blocks[1]), planeOf<float>(*blocks[2])};
  const float lightness[] = {0, 50, 100, 50}, red[] = {0, 30, 1, 30};
  for (int x = 0; x < 4; ++x) lab.l.row(0)[x] = lightness[x], lab.a.row(0)[x] = red[x], lab.b.row(0)[x] = 0;
  const OwnedBlock mask = testing::filledBlock(4, 1, 255);
  plane(*mask).row(0)[3] = 0;
  matchBodyToFace({50, 10, 4, 4}, {.width = 4, .frameWidth = 4, .frameHeight = 1}, *mask, lab);
  EXPECT_NEAR(lab.l.row(0)[1], 60, 0.01f);
  // 30 lies beyond three times the shift of 4, so it moves by all of it, while 0 in the b plane
  // gets no share.
  EXPECT_NEAR(lab.a.row(0)[1], 34, 0.01f);
  EXPECT_NEAR(lab.b.row(0)[1], 0, 0.01f) << "greys stay grey";
  EXPECT_NEAR(lab.l.row(0)[0], 0, 0.01f);
  EXPECT_NEAR(lab.l.row(0)[2], 100, 0.01f);
  EXPECT_EQ(lab.l.row(0)[3], 50);
}

}  // namespace
}  // namespace kelo
