/*
 * Exercises the shared parts of skin colour correction on synthetic input: strength by face size,
 * histogram, facial skin mask, light on the skin, preview smoothing and image views. The tests
 * share no state, and the expected numbers can be worked out by hand from the samples that each
 * one builds.
 */
#include <gmock/gmock.h>

#include "engines/skin_color/common/face_size.h"
#include "engines/skin_color/common/facial_skin.h"
#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/common/skin_light.h"
#include "engines/skin_color/common/test_faces.h"
#include "imagelib/base/histogram.h"

namespace kelo {
namespace {

using testing::facesOf;
using testing::GuardedBlock;

// A face whose contour fills this share of a frame of 1000 x 1000.
Face faceOf(float share) {
  Face face;
  face.points.count = face.landmarks = 95;
  face.points[0] = {100, 100};
  // All points but the first sit on the opposite corner, so the box is 100 wide and its height
  // sets the share: 0.004 gives 40 rows, and 100 * 40 is 0.004 of a million pixels.
  for (int i = 1; i < 95; ++i) face.points[i] = {200, 100 + static_cast<int>(share * 1e6f / 100 + 0.5f)};
  return face;
}

TEST(FaceSize, smallFacesAreCorrectedLess) {
  // Two faces count by the middle of their shares: 0.001 and 0.009 give 0.005, where the curve has
  // reached 1. The face of 0.2 runs out of the frame and still fills far more than that.
  const struct {
    std::vector<Face> faces;
    float expected;
  } cases[] = {{{}, 1},
               {{faceOf(0.004f)}, 0.81f},
               {{faceOf(0.001f), faceOf(0.009f)}, 1},
               {{faceOf(0.0025f)}, 0},
               {{faceOf(0.0033f)}, 0.45f},
               {{faceOf(0.2f)}, 1}};
  for (const auto& c : cases)
    EXPECT_NEAR(VAdjustLevelByFaceProportion(1000, 1000, c.faces, kSkinColorProportion), c.expected, 0.005);
}

TEST(Histogram, countsFromBothEnds) {
  Histogram histogram;
  // An empty histogram has no such value and returns the given fallback.
  EXPECT_EQ(histogram.fromBelow(0.5, 200), 200);
  // One hundred samples, one for each value from 50 to 149, so a share of 0.15 is 15 samples: 50
  // to 64.
  for (int value = 50; value < 150; ++value) histogram.add(static_cast<uint8_t>(value));
  EXPECT_EQ(histogram.fromBelow(0.15), 64);
  EXPECT_EQ(histogram.fromAbove(0.05), 145);
  EXPECT_EQ(histogram.fromBelow(0.001), 50) << "at least one sample";
  // The fiftieth sample is 99, and the mean of 99.5 loses its fraction.
  EXPECT_EQ(histogram.median(), 99);
  EXPECT_EQ(histogram.mean(), 99);
  // A hundred equally frequent values give 2, so the logarithm is to base ten.
  EXPECT_NEAR(histogram.entropy(), 2, 0.001);
}

TEST(FacialSkin, isWhereThePortraitShowsSkinAndNotItsFeatures) {
  testing::Portrait portrait(400, 300, {{{110, 150}, 100}, {{290, 150}, 100, 90}});
  const std::vector<Face> faces = facesOf(portrait);
  // The mask has half the frame's size, which is why the portrait is read at twice the coordinates
  // below.
  GuardedBlock<uint8_t> mask(200, 150);
  fillPlane(mask.plane(), 255);
  ASSERT_TRUE(keepFacialSkin(nullptr, faces, 400, 300, mask.plane()).ok());
  EXPECT_TRUE(mask.intact());
  int skin = 0, missed = 0;
  for (int y = 0; y < 150; ++y)
    for (int x = 0; x < 200; ++x)
      if (mask.at(x, y) > 128) {
        ++skin;
        missed += plane(*portrait.skin).row(2 * y)[2 * x] < 200;
      }
  EXPECT_GT(skin, 2 * 50 * 50 / 2);
  // At most one in fifty mask pixels may lie where the portrait has no clear skin.
  EXPECT_LT(missed, skin / 50);

  // Without any confidence a face counts as certain.
  std::vector<Face> doubtful = faces;
  for (Face& face : doubtful) face.confidences.count = 0;
  EXPECT_TRUE(keepFacialSkin(nullptr, doubtful, 400, 300, mask.plane(), 0.45f).ok());
  EXPECT_GT(mask.at(55, 80), 0);
  // 0.4 is below the required 0.45, so no face is left and the call fails.
  for (Face& face : doubtful) face.confidences.assign(std::array{0.4f});
  EXPECT_FALSE(keepFacialSkin(nullptr, doubtful, 400, 300, mask.plane(), 0.45f).ok());

  fillPlane(mask.plane(), 255);
  EXPECT_FALSE(keepFacialSkin(nullptr, {}, 400, 300, mask.plane()).ok());
  EXPECT_EQ(mask.at(100, 70), 0);
}

TEST(SkinLight, tellsAVeiledFaceBeforeAGlaringSky) {
  testing::Portrait portrait(400, 400, {{{200, 200}, 150}});
  const std::vector<Face> faces = facesOf(portrait);
  GuardedBlock<uint8_t> luma(400, 400), mask(100, 100);
  fillPlane(mask.plane(), 0);
  // The skin is rows and columns 30 to 69 of a mask at a quarter of the frame's size, which is 120
  // to 279 in the frame. That lies wholly inside the square of 90, so the skin has a single
  // brightness and its entropy is 0.
  for (int y = 30; y < 70; ++y) std::fill_n(mask.plane().row(y) + 30, 40, uint8_t{255});
  fillPlane(luma.plane(), 255);
  fillPlane(luma.plane().part(100, 100, 200, 200), 90);
  fillPlane(luma.plane().rows(320, 400), 10);  // the body, which is no background
  const SkinLight veiled = measureSkinLight(luma.plane(), mask.plane(), faces, 400, 400);
  EXPECT_TRUE(veiled.measured);
  EXPECT_GT(veiled.glare, 75);
  EXPECT_EQ(veiled.clearnessByEntropy(), 0);
  EXPECT_FLOAT_EQ(veiled.clearnessByGlare(), 0.9f);
  EXPECT_NEAR((SkinLight{.entropy = 1.7f}).clearnessByEntropy(), 0.977, 0.001);
  // The first ten rows of the mask hold no skin, so there is nothing to measure.
  EXPECT_FALSE(measureSkinLight(luma.plane(), mask.plane().rows(0, 10), faces, 400, 400).measured);
}

TEST(Preview, slidersMoveOverSeveralFrames) {
  SkinColorParam current = {.fTargetH = 0.42f, .iLevelH = 100, .iLevelS = 0, .iSkinShadingLevel = 100};
  const SkinColorParam given = {.bEnabled = 1, .iSkinColorMode = 1, .fTargetH = 0.52f, .iLevelH = 0, .iLevelS = 100};
  // The old value weighs 80 and the new one 176 of 256: the hue becomes (0.42 * 80 + 0.52 * 176) /
  // 256 = 0.48875, and the level falls from 100 to 31.25, cut to 31.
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
  // Rows of 4 samples cannot lie 3 bytes apart, so the image counts as having none.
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
  // A frame that is NV21 already is shown in place, not copied.
  EXPECT_EQ(view.ppu8Plane[0], nv21->ppu8Plane[0]);
  EXPECT_EQ(view.i32Width, 6);
  bgr.fill(0, 200);
  ASSERT_TRUE(viewAsNv21(*bgr, converted, view).ok());
  // Row 3, column 5 is the last pixel of the 6 x 4 part that is left of 7 x 5.
  EXPECT_EQ(plane(view).row(3)[5], 200);
  EXPECT_EQ(viewAsNv21(*gray, converted, view), Cause::kUnsupported);
}

}  // namespace
}  // namespace kelo
