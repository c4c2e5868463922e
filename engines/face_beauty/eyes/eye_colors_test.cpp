/*
 * Checks the iris and the white on small NV21 eyes of known luma with hand-filled masks, so that
 * the colour steps are seen without a face or an outline.
 */
#include "engines/face_beauty/eyes/eye_colors.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(EyeWhite, isWhitenedInWarmLightToo) {
  constexpr int kLuma = 140;
  for (const auto& [v, u] : {std::pair{128, 128}, {150, 95}}) {
    GuardedImage eye(kPixelNV21, 16, 16);
    eye.fill(0, kLuma);
    // NV21 chroma rows hold V at even bytes and U at odd ones.
    for (int i = 0; i < 128; ++i) plane(*eye, 1).row(i / 16)[i % 16] = static_cast<uint8_t>(i % 2 ? u : v);
    testing::GuardedBlock<uint8_t> pupil(16, 16), open(16, 16);
    fillPlane(pupil.plane(), 0);
    fillPlane(open.plane(), 255);
    // The faintest pupil value must be enough to keep this pixel from being whitened.
    pupil.at(0, 0) = 1;
    ASSERT_TRUE(whitenEye(nullptr, 50, *pupil.get(), *open.get(), *eye).ok());
    EXPECT_GE(plane(*eye).row(8)[8], kLuma + 6) << v;
    EXPECT_EQ(plane(*eye).row(0)[0], kLuma);
  }
}

TEST(PupilBeauty, growsWithItsLevelAndLeavesBrightIrisesAlone) {
  // A mean of 128 is still brightened, 129 is not. No pixel is below 50 here, so the contrast
  // curve stays out.
  const struct {
    int luma, level, expected;
  } cases[] = {{128, 25, 135}, {128, 50, 142}, {128, 75, 150}, {128, 100, 159}, {129, 100, 129}};
  for (const auto& [luma, level, expected] : cases) {
    SCOPED_TRACE(level);
    GuardedImage eye(kPixelNV21, 16, 16);
    eye.fill(0, static_cast<uint8_t>(luma));
    eye.fill(1, 128);
    testing::GuardedBlock<uint8_t> pupil(16, 16);
    for (int i = 0; i < 256; ++i) pupil.at(i % 16, i / 16) = 255;
    float darkShare = 1;
    ASSERT_TRUE(brightenIris(nullptr, level, *pupil.get(), *eye, darkShare).ok());
    EXPECT_NEAR(plane(*eye).row(8)[8], expected, 1);
  }
}

TEST(PupilBeauty, aSmallDarkIrisGainsLight) {
  GuardedImage eye(kPixelNV21, 8, 8);
  eye.fill(1, 128);
  testing::GuardedBlock<uint8_t> pupil(8, 8);
  for (int i = 0; i < 64; ++i) {
    // Luma runs from 20 to 114 with 20 of the 64 pixels below 50, enough for the contrast curve,
    // which takes 114 to 230.
    plane(*eye).row(i / 8)[i % 8] = static_cast<uint8_t>(20 + 3 * i / 2);
    pupil.at(i % 8, i / 8) = 255;
  }
  float darkShare = 1;
  ASSERT_TRUE(brightenIris(nullptr, 100, *pupil.get(), *eye, darkShare).ok());
  EXPECT_NEAR(darkShare, 20.0f / 64, 0.01f);
  EXPECT_GT(plane(*eye).row(7)[7], 140);  // was 114
}

}  // namespace
}  // namespace kelo
