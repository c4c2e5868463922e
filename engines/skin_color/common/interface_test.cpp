#include "engines/skin_color/common/interface.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

TEST(Preview, slidersMoveOverSeveralFrames) {
  SkinColorParam current = {.fTargetH = 0.42f, .iLevelH = 100, .iLevelS = 0, .iSkinShadingLevel = 100};
  const SkinColorParam given = {.bEnabled = 1, .iSkinColorMode = 1, .fTargetH = 0.52f, .iLevelH = 0, .iLevelS = 100};
  followPreview(given, current, false);
  EXPECT_EQ(current.bEnabled, 1);
  EXPECT_EQ(current.iSkinColorMode, 0);
  EXPECT_NEAR(current.fTargetH, 0.48875, 1e-6);
  EXPECT_EQ(current.iLevelH, 31);
  EXPECT_EQ(current.iLevelS, 68);
  EXPECT_EQ(current.iSkinShadingLevel, 100);
}

TEST(MaskOf, readsTheFirstPlaneWhateverTheFormat) {
  uint8_t samples[4 * 3] = {};
  VImage image = {.u32PixelArrayFormat = 0, .i32Width = 4, .i32Height = 3, .ppu8Plane = {samples}, .pi32Pitch = {4}};
  EXPECT_EQ(maskOf(&image).samples.data, samples);
  image.pi32Pitch[0] = 3;
  EXPECT_EQ(maskOf(&image).samples.data, nullptr);
  image = {.i32Width = 4, .i32Height = 3, .pi32Pitch = {4}};
  EXPECT_EQ(maskOf(&image).samples.data, nullptr);
  EXPECT_EQ(maskOf(nullptr).samples.data, nullptr);
}

TEST(ViewAsNv21, readsEveryFormatOrRefuses) {
  OwnedImage converted;
  VImage view;
  testing::GuardedImage nv21(kPixelNV21, 7, 5), bgr(kPixelBGR, 7, 5), gray(kPixelGray, 8, 8);
  ASSERT_TRUE(viewAsNv21(*nv21, converted, view).ok());
  EXPECT_EQ(view.ppu8Plane[0], nv21->ppu8Plane[0]);
  EXPECT_EQ(view.i32Width, 6);
  bgr.fill(0, 200);
  ASSERT_TRUE(viewAsNv21(*bgr, converted, view).ok());
  EXPECT_EQ(plane(view).row(3)[5], 200);
  EXPECT_EQ(viewAsNv21(*gray, converted, view), Cause::kUnsupported);
}

}  // namespace
}  // namespace kelo
