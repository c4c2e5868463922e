#include <gtest/gtest.h>

#include "engines/face_beauty/common/test_frame.h"
#include "engines/face_beauty/eyes/eye_colors.h"
#include "engines/face_beauty/eyes/eye_feature.h"
#include "engines/face_beauty/eyes/sharpen_pyramid.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::Portrait;
using testing::TestFrame;

constexpr FaceBeautyParam kShine = {.bEnableEyeShine = 1, .iEyeShineLevel = 100};
constexpr FaceBeautyParam kIris = {.bEnableIrisShine = 1, .iIrisShineLevel = 100};
constexpr FaceBeautyParam kBoth = {.bEnableEyeShine = 1,
                                   .iEyeShineLevel = 100,
                                   .iEyeShineClarity = 100,
                                   .bEnableIrisShine = 1,
                                   .iIrisShineLevel = 100};

// The portrait retouched with the same levels for all of its faces.
TestFrame retouched(Portrait& portrait, const FaceBeautyParam& levels) {
  TestFrame frame(portrait);
  frame.retouch(kEyeFeature, levels);
  return frame;
}

TEST(Eyes, changeAndNothingElseDoes) {
  Portrait portrait(600, 700);
  for (const FaceBeautyParam& levels : {kShine, kIris, kBoth}) {
    SCOPED_TRACE(levels.iEyeShineLevel + levels.iIrisShineLevel);
    TestFrame frame = retouched(portrait, levels);
    const OutlinePoints points = frame.faces[0].outline();
    EXPECT_GT(frame.changes(0, points[101].x), 50);
    EXPECT_GT(frame.changes(points[101].x, 600), 50);
    const int eyeWidth = points[45].x - points[39].x;
    for (int i = 0; i < 2; ++i)
      for (int y = 0; y < plane(*frame.image, i).height; ++y)
        for (int x = 0; x < 600; ++x) {
          if (plane(*frame.image, i).row(y)[x] == plane(*frame.before, i).row(y)[x]) continue;
          ASSERT_LT(std::abs((y << i) - points[96].y), eyeWidth) << x << ", " << y;
          ASSERT_GT(x, points[39].x - eyeWidth / 2);
          ASSERT_LT(x, points[57].x + eyeWidth / 2);
        }
  }
}

TEST(Eyes, shineWhitensTheWhite) {
  Portrait portrait(600, 700);
  TestFrame frame = retouched(portrait, kShine);
  const Pixel corner = frame.faces[0].points[39], iris = frame.faces[0].points[95];
  EXPECT_GT(frame.change((2 * iris.x + corner.x) / 3, iris.y), 5);  // between the iris's edge and the corner
}

TEST(Eyes, stayWhereNothingIsAskedOrSeen) {
  Portrait portrait(600, 700);
  for (const FaceBeautyParam& levels : {FaceBeautyParam{.bEnableEyeShine = 1},
                                        {.bEnableEyeShine = 1, .iEyeShineClarity = 100},
                                        {.iEyeShineLevel = 100, .iIrisShineLevel = 100}}) {
    TestFrame frame = retouched(portrait, levels);
    EXPECT_EQ(frame.changes(0, 600), 0);
  }
  portrait.outlines().pOutConfidence[5] = 0.3f;  // one eye's is enough
  TestFrame doubtful = retouched(portrait, kBoth);
  EXPECT_EQ(doubtful.changes(0, 600), 0);
}

TEST(Eyes, eachFaceHasItsOwnSwitch) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  TestFrame frame(pair);
  frame.settings.faces[1] = kBoth;
  EXPECT_TRUE(frame.run(kEyeFeature).ok());
  EXPECT_EQ(frame.changes(0, 400), 0);
  EXPECT_GT(frame.changes(400, 800), 50);
}

TEST(Eyes, ofTheOthersChangeWhenAFaceHasNoKnownOutline) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  for (const int points : {0, 68, 90, 102}) {
    TestFrame frame(pair);
    frame.settings.faces.fill(kBoth);
    const std::vector<Pixel> outline(frame.faces[0].points.begin(), frame.faces[0].points.begin() + points);
    frame.faces[0].setPoints(outline);
    EXPECT_TRUE(frame.run(kEyeFeature).ok());
    EXPECT_EQ(frame.changes(0, 400), 0) << points;
    EXPECT_GT(frame.changes(400, 800), 50) << points;
  }
}

TEST(Eyes, facesOfEveryKindAreSafe) {
  for (Portrait& portrait : testing::facesOfEveryKind()) retouched(portrait, kBoth);

  Portrait portrait(600, 700);
  TestFrame withoutIrises(portrait);
  withoutIrises.settings.faces.fill(kBoth);
  withoutIrises.faces[0].landmarks = 95;
  EXPECT_TRUE(withoutIrises.run(kEyeFeature).ok());
  EXPECT_GT(withoutIrises.changes(0, 600), 50);
  TestFrame closed(portrait);
  closed.settings.faces.fill(kBoth);
  for (int i = 39; i < 63; ++i) closed.faces[0].points[i].y = closed.faces[0].points[39].y;
  EXPECT_TRUE(closed.run(kEyeFeature).ok());
}

// How much luma changed altogether, left and right of the nose.
std::array<double, 2> changeOf(TestFrame& frame) {
  std::array<double, 2> sum = {};
  for (int y = 0; y < frame.image->i32Height; ++y)
    for (int x = 0; x < frame.image->i32Width; ++x)
      sum[x > frame.faces[0].points[101].x] += std::abs(frame.change(x, y));
  return sum;
}

TEST(Eyes, eachChangesHalfAsMuchWhereItIsHalfCertain) {
  Portrait portrait(600, 700);
  TestFrame certain = retouched(portrait, kShine);
  for (const int eye : {0, 1}) {
    SCOPED_TRACE(eye);
    Portrait again(600, 700);
    again.outlines().pOutConfidence[4 + eye] = 0.6f;
    TestFrame doubtful = retouched(again, kShine);
    EXPECT_NEAR(changeOf(doubtful)[eye] / changeOf(certain)[eye], 0.5, 0.1);
    EXPECT_EQ(changeOf(doubtful)[1 - eye], changeOf(certain)[1 - eye]);
  }
}

TEST(Eyes, gainLessInDarkFaces) {
  Portrait portrait(600, 700), dark(600, 700);
  for (int y = 0; y < 700; ++y)
    for (int x = 0; x < 3 * 600; ++x) plane(*dark.rgb).row(y)[x] /= 4;
  TestFrame bright = retouched(portrait, kIris), dim = retouched(dark, kIris);
  EXPECT_LT(changeOf(dim)[0], changeOf(bright)[0] / 2);
}

TEST(Eyes, gainAsMuchInDarkSkin) {
  Portrait light(600, 700), dark(600, 700);
  const auto shines = [](int x, int y) { return (x + y) % 16 == 0; };
  for (int y = 0; y < 700; ++y)
    for (int x = 0; x < 3 * 600; ++x)
      if (plane(*dark.eyes).row(y)[x / 3] == 0 && !shines(x / 3, y)) plane(*dark.rgb).row(y)[x] /= 4;
  TestFrame onLight = retouched(light, kIris), onDark = retouched(dark, kIris);
  EXPECT_GT(changeOf(onDark)[0], changeOf(onLight)[0] * 0.8);
}

TEST(Eyes, clarityIsItsOwnLevel) {
  Portrait portrait(600, 700);
  TestFrame soft = retouched(portrait, {.bEnableEyeShine = 1, .iEyeShineLevel = 1, .iEyeShineClarity = 1});
  TestFrame clear = retouched(portrait, {.bEnableEyeShine = 1, .iEyeShineLevel = 1, .iEyeShineClarity = 100});
  EXPECT_GT(changeOf(clear)[0], 1.5 * changeOf(soft)[0]);
}

TEST(Sharpening, sparesHairInFrontOfAnEye) {
  constexpr int kSize = 80, kWidth = 2, kDark = 20, kBright = 90;
  const auto sharpened = [](int height) {
    GuardedImage eye(kPixelNV21, kSize, kSize);
    eye.fill(0, kDark);
    const Plane luma = plane(*eye);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < kWidth; ++x) luma.row((kSize - height) / 2 + y)[(kSize - kWidth) / 2 + x] = kBright;
    EXPECT_TRUE(sharpenPyramid(nullptr, 100, *eye).ok());
    return int{luma.row(kSize / 2)[kSize / 2]};
  };
  EXPECT_GT(sharpened(kSize), kBright + 20);
  EXPECT_LE(sharpened(kSize), kBright + 40);
  EXPECT_GT(sharpened(kWidth), kBright + 80);  // a catch light
}

TEST(EyeWhite, isWhitenedInWarmLightToo) {
  constexpr int kLuma = 140;
  for (const auto& [v, u] : {std::pair{128, 128}, {150, 95}}) {
    GuardedImage eye(kPixelNV21, 16, 16);
    eye.fill(0, kLuma);
    for (int i = 0; i < 128; ++i) plane(*eye, 1).row(i / 16)[i % 16] = static_cast<uint8_t>(i % 2 ? u : v);
    testing::GuardedBlock<uint8_t> pupil(16, 16), open(16, 16);
    fillPlane(pupil.plane(), 0);
    fillPlane(open.plane(), 255);
    pupil.at(0, 0) = 1;
    ASSERT_TRUE(eyeWhiteProcessCore(nullptr, 50, *pupil.get(), *open.get(), *eye).ok());
    EXPECT_GE(plane(*eye).row(8)[8], kLuma + 6) << v;
    EXPECT_EQ(plane(*eye).row(0)[0], kLuma);
  }
}

TEST(PupilBeauty, growsWithItsLevelAndLeavesBrightIrisesAlone) {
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
    ASSERT_TRUE(pupilBeautyCore(nullptr, level, *pupil.get(), *eye, darkShare).ok());
    EXPECT_NEAR(plane(*eye).row(8)[8], expected, 1);
  }
}

TEST(PupilBeauty, aSmallDarkIrisGainsLight) {
  GuardedImage eye(kPixelNV21, 8, 8);
  eye.fill(1, 128);
  testing::GuardedBlock<uint8_t> pupil(8, 8);
  for (int i = 0; i < 64; ++i) {
    plane(*eye).row(i / 8)[i % 8] = static_cast<uint8_t>(20 + 3 * i / 2);
    pupil.at(i % 8, i / 8) = 255;
  }
  float darkShare = 1;
  ASSERT_TRUE(pupilBeautyCore(nullptr, 100, *pupil.get(), *eye, darkShare).ok());
  EXPECT_NEAR(darkShare, 20.0f / 64, 0.01f);
  EXPECT_GT(plane(*eye).row(7)[7], 140);  // was 114
}

TEST(Eyes, reportsALackOfMemoryAndLeavesTheFace) {
  Portrait portrait(300, 300);
  testing::expectOldPixelsWithoutMemory(kEyeFeature, kBoth, portrait);
}

}  // namespace
}  // namespace kelo
