#include <gtest/gtest.h>

#include "engines/face_beauty/color_table.h"
#include "engines/face_beauty/eyes/eye_colors.h"
#include "engines/face_beauty/masked_blend.h"
#include "engines/face_beauty/test_engine.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::Portrait;

constexpr FaceBeautyParam kShine = {.bEnableEyeShine = 1, .iEyeShineLevel = 100};
constexpr FaceBeautyParam kIris = {.bEnableIrisShine = 1, .iIrisShineLevel = 100};
constexpr FaceBeautyParam kBoth = {.bEnableEyeShine = 1,
                                   .iEyeShineLevel = 100,
                                   .iEyeShineClarity = 100,
                                   .bEnableIrisShine = 1,
                                   .iIrisShineLevel = 100};

class Eyes : public ::testing::Test {
 protected:
  GuardedImage retouch(Portrait& portrait, const VOUTLINES& outlines, const FaceBeautyParam& param, int face = -1) {
    GuardedImage image = portrait.nv21();
    const VFACES faces = portrait.faces();
    OZKFB_SetParam_EXT(engine_.get(), &param, face);
    EXPECT_EQ(OZKFB_PreProcess(engine_.get(), image.get(), &faces, &outlines, nullptr, nullptr), 0);
    EXPECT_EQ(OZKFB_Process(engine_.get(), image.get(), image.get()), 0);
    EXPECT_TRUE(image.intact());
    return image;
  }

  testing::LogCapture log_;
  testing::TestEngine engine_;
};

// Changed luma pixels between two columns.
int changes(const Portrait& portrait, GuardedImage& image, int left, int right) {
  GuardedImage before = portrait.nv21();
  int count = 0;
  for (int y = 0; y < image->i32Height; ++y)
    for (int x = left; x < right; ++x) count += plane(*image).row(y)[x] != plane(*before).row(y)[x];
  return count;
}

TEST_F(Eyes, changeAndNothingElseDoes) {
  Portrait portrait(600, 700);
  const VOUTLINES outlines = portrait.outlines();
  const int32_t* points = outlines.pptOutlines;
  for (const FaceBeautyParam& param : {kShine, kIris, kBoth}) {
    SCOPED_TRACE(param.iEyeShineLevel + param.iIrisShineLevel);
    GuardedImage image = retouch(portrait, outlines, param);
    EXPECT_GT(changes(portrait, image, 0, points[2 * 101]), 50);
    EXPECT_GT(changes(portrait, image, points[2 * 101], 600), 50);
    GuardedImage before = portrait.nv21();
    const int eyeWidth = points[2 * 45] - points[2 * 39];
    for (int i = 0; i < 2; ++i)
      for (int y = 0; y < plane(*image, i).height; ++y)
        for (int x = 0; x < 600; ++x) {
          if (plane(*image, i).row(y)[x] == plane(*before, i).row(y)[x]) continue;
          ASSERT_LT(std::abs((y << i) - points[2 * 96 + 1]), eyeWidth) << x << ", " << y;
          ASSERT_GT(x, points[2 * 39] - eyeWidth / 2);
          ASSERT_LT(x, points[2 * 57] + eyeWidth / 2);
        }
  }
}

TEST_F(Eyes, shineWhitensTheWhite) {
  Portrait portrait(600, 700);
  const VOUTLINES outlines = portrait.outlines();
  GuardedImage before = portrait.nv21(), after = retouch(portrait, outlines, kShine);
  const int32_t *corner = outlines.pptOutlines + 2 * 39, *iris = outlines.pptOutlines + 2 * 95;
  const int x = (2 * iris[0] + corner[0]) / 3;  // between the iris's edge and the corner
  EXPECT_GT(plane(*after).row(iris[1])[x], plane(*before).row(iris[1])[x] + 5);
}

TEST_F(Eyes, stayWhereNothingIsAskedOrSeen) {
  Portrait portrait(600, 700);
  const auto unchanged = [&](const VOUTLINES& outlines, const FaceBeautyParam& param) {
    GuardedImage image = retouch(portrait, outlines, param);
    return changes(portrait, image, 0, 600) == 0;
  };
  EXPECT_TRUE(unchanged(portrait.outlines(), {.bEnableEyeShine = 1}));
  EXPECT_TRUE(unchanged(portrait.outlines(), {.bEnableEyeShine = 1, .iEyeShineClarity = 100}));
  EXPECT_TRUE(unchanged(portrait.outlines(), {.iEyeShineLevel = 100, .iIrisShineLevel = 100}));
  const VOUTLINES doubtful = portrait.outlines();
  doubtful.pOutConfidence[5] = 0.3f;  // one eye's is enough
  EXPECT_TRUE(unchanged(doubtful, kBoth));
}

TEST_F(Eyes, eachFaceHasItsOwnSwitch) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  GuardedImage image = retouch(pair, pair.outlines(), kBoth, 1);
  EXPECT_EQ(changes(pair, image, 0, 400), 0);
  EXPECT_GT(changes(pair, image, 400, 800), 50);
}

TEST_F(Eyes, facesOfEveryKindAreSafe) {
  std::vector<testing::FacePlace> crowd;
  for (int i = 0; i < 8; ++i) crowd.push_back({{50.0f + 100 * (i % 4), 60.0f + 120 * (i / 4)}, 70, 45.0f * i});
  Portrait pictures[] = {Portrait(400, 240, crowd), Portrait(200, 200, {{{5, 100}, 150}}),
                         Portrait(200, 200, {{{100, 195}, 150}}), Portrait(64, 64, {{{32, 32}, 12}})};
  for (Portrait& portrait : pictures) retouch(portrait, portrait.outlines(), kBoth);

  Portrait portrait(600, 700);
  VOUTLINES outlines = portrait.outlines();
  outlines.iOutlineNumOneFace = 95;  // without irises
  GuardedImage image = retouch(portrait, outlines, kBoth);
  EXPECT_GT(changes(portrait, image, 0, 600), 50);
  outlines = portrait.outlines();
  for (int i = 39; i < 63; ++i) outlines.pptOutlines[2 * i + 1] = outlines.pptOutlines[2 * 39 + 1];  // closed eyes
  retouch(portrait, outlines, kBoth);
}

// How much luma changed altogether.
int64_t changeOf(const Portrait& portrait, GuardedImage& image) {
  GuardedImage before = portrait.nv21();
  int64_t sum = 0;
  for (int y = 0; y < image->i32Height; ++y)
    for (int x = 0; x < image->i32Width; ++x) sum += std::abs(plane(*image).row(y)[x] - plane(*before).row(y)[x]);
  return sum;
}

TEST_F(Eyes, changeHalfAsMuchWhereTheyAreHalfCertain) {
  Portrait portrait(600, 700);
  GuardedImage certain = retouch(portrait, portrait.outlines(), kShine);
  const VOUTLINES outlines = portrait.outlines();
  for (const int eye : {4, 5}) outlines.pOutConfidence[eye] = 0.6f;
  GuardedImage doubtful = retouch(portrait, outlines, kShine);
  EXPECT_NEAR(static_cast<double>(changeOf(portrait, doubtful)) / static_cast<double>(changeOf(portrait, certain)), 0.5,
              0.1);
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
    ASSERT_EQ(pupilBeautyCore(nullptr, level, *pupil.get(), *eye, darkShare), 0);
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
  ASSERT_EQ(pupilBeautyCore(nullptr, 100, *pupil.get(), *eye, darkShare), 0);
  EXPECT_NEAR(darkShare, 20.0f / 64, 0.01f);
  EXPECT_GT(plane(*eye).row(7)[7], 140);  // was 114
}

TEST(ColorTableTest, aNeutralTableKeepsThePicture) {
  ColorTable neutral;
  for (int b = 0, i = 0; b < kTableNodes; ++b)
    for (int g = 0; g < kTableNodes; ++g)
      for (int r = 0; r < kTableNodes; ++r)
        for (const int node : {b, g, r}) neutral[i++] = static_cast<uint8_t>(std::min(16 * node, 255));
  Portrait portrait(200, 240);
  GuardedImage image = portrait.nv21(), before = portrait.nv21();
  ASSERT_EQ(eyeBrighten_colorAdjust_neon(nullptr, neutral, *image), 0);
  EXPECT_TRUE(image.intact());
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < plane(*image, i).height; ++y)
      for (int x = 0; x < 200; ++x)
        ASSERT_NEAR(plane(*image, i).row(y)[x], plane(*before, i).row(y)[x], 2) << i << ": " << x << ", " << y;
}

}  // namespace
}  // namespace kelo
