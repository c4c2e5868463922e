/*
 * Checks the helpers between the callers' structures and the engines: preview smoothing, outlines
 * of various lengths, masks of any format and the NV21 view. Small images with odd sides, short
 * pitches or missing planes cover the edge cases.
 */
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
  // The mode was 0 and stays so although 1 is given, while the switch above is taken over at once.
  EXPECT_EQ(current.iSkinColorMode, 0);
  EXPECT_NEAR(current.fTargetH, 0.48875, 1e-6);
  EXPECT_EQ(current.iLevelH, 31);
  EXPECT_EQ(current.iLevelS, 68);
  // Without shading the level keeps its 100; blended with the given 0 it would be 31.
  EXPECT_EQ(current.iSkinShadingLevel, 100);
}

TEST(FacesInside, readsTheLandmarksThatComeFirst) {
  const VImage image = {.i32Width = 50, .i32Height = 40};
  // All points are (60, 60), outside the 50 x 40 image, so they must end up on its last pixel,
  // (49, 39). There is room for 121 points, the largest count tried below.
  std::vector<int32_t> points(2 * 121, 60);
  VOUTLINES outlines = {.pptOutlines = points.data(), .iFacesNum = 1};
  // Counts between two known outlines fall back to the shorter one: 98 gives 95 landmarks, and 120
  // gives 103. With 94 there are none, and the count is refused.
  for (const auto& [count, landmarks] : {std::pair(94, 0), {95, 95}, {98, 95}, {103, 103}, {120, 103}}) {
    outlines.iOutlineNumOneFace = count;
    const std::vector<Face> faces = facesInside(&outlines, image);
    ASSERT_EQ(faces.size(), 1u);
    EXPECT_EQ(faces[0].landmarks, landmarks) << count;
    EXPECT_EQ(faces[0].points[0], (Pixel{49, 39}));
    EXPECT_EQ(checkPointCount(&outlines).ok(), landmarks > 0) << count;
  }
  outlines.iOutlineNumOneFace = 121;
  // One point above the limit yields the library's own code instead of the general cause for short
  // outlines.
  EXPECT_EQ(checkPointCount(&outlines), Status::ofLibrary(3));
  EXPECT_TRUE(facesInside(nullptr, image).empty());
}

TEST(MaskOf, readsTheFirstPlaneWhateverTheFormat) {
  uint8_t samples[4 * 3] = {};
  VImage image = {.u32PixelArrayFormat = 0, .i32Width = 4, .i32Height = 3, .ppu8Plane = {samples}, .pi32Pitch = {4}};
  EXPECT_EQ(maskOf(&image).samples.data, samples);
  image.pi32Pitch[0] = 3;
  EXPECT_EQ(maskOf(&image).samples.data, nullptr);
  // Here the pitch fits but the plane is null, which gives a mask without samples as well.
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
  // All three channels are 200, a gray whose brightness is 200 too, so the converted plane shows
  // that value up to its last pixel.
  EXPECT_EQ(plane(view).row(3)[5], 200);
  EXPECT_EQ(viewAsNv21(*gray, converted, view), Cause::kUnsupported);
}

}  // namespace
}  // namespace kelo
