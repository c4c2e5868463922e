/*
 * Runs the stereo feature on drawn portraits and judges it by how far luma has moved at chosen
 * spots or over ranges of columns. StereoFrame adds the person mask that the feature demands, and
 * shortcuts for the ridge, the side of the nose and the chin. The tests cover where light and
 * shade fall, how their strength follows levels, pose and the photo's light, and which faces are
 * left alone. The last ones cover threads, odd landmarks and a lack of memory.
 */
#include "engines/face_beauty/stereo/stereo_feature.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/testing/frame.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::relight;
using testing::TestFrame;

// A level that isn't named stays 0, which switches that half of the effect off.
constexpr FaceBeautyParam kHighlight = {.bEnableFacialStereo = 1, .iFacialStereoLevel = 100};
constexpr FaceBeautyParam kShadow = {.bEnableFacialStereo = 1, .iFacialStereoShadowLevel = 100};
constexpr FaceBeautyParam kBoth = {
    .bEnableFacialStereo = 1, .iFacialStereoLevel = 100, .iFacialStereoShadowLevel = 100};

// A frame whose person is known.
class StereoFrame : public TestFrame {
 public:
  // Without this mask the feature gives up with kMissing before it looks at a face.
  explicit StereoFrame(Portrait& portrait) : TestFrame(portrait) { people = maskOf(*portrait.person); }

  void retouch(const FaceBeautyParam& levels) { TestFrame::retouch(kFacialStereoFeature, levels); }
  // The mean change of luma between two points of the first face's outline.
  int changeBetween(int a, int b) {
    const Pixel first = faces[0].points[a], second = faces[0].points[b];
    int sum = 0;
    // i % 3 and i / 3 walk the 3 by 3 pixels around the midpoint, from -1 to 1 each way. One odd
    // pixel can't decide a test then.
    for (int i = 0; i < 9; ++i)
      sum += change((first.x + second.x) / 2 + i % 3 - 1, (first.y + second.y) / 2 + i / 3 - 1);
    // Integer division rounds towards 0, so a total of 8 over the nine pixels counts as no change.
    return sum / 9;
  }
  int ridge() { return changeBetween(kNoseRoot, kNoseTip); }
  int side() { return changeBetween(63, 65); }
  int chin() { return changeBetween(kChin, 84); }
};

TEST(FacialStereo, lightensRidgeAndChinAndDarkensTheNoseSides) {
  for (const int width : {300, 600, 1500}) {
    SCOPED_TRACE(width);
    // Heights are made even: 350, 700 and 1750.
    Portrait portrait(width, width * 7 / 6 & ~1);
    StereoFrame lit(portrait), shaded(portrait), both(portrait);
    lit.retouch(kHighlight);
    shaded.retouch(kShadow);
    both.retouch(kBoth);
    EXPECT_GT(lit.ridge(), 4);
    EXPECT_GT(lit.chin(), 4);
    EXPECT_LT(shaded.side(), -4);
    // The shadow level alone must not reach the chin; a step of 1 is left for rounding.
    EXPECT_GE(shaded.chin(), -1);
    // The bounds are lower than for one level alone, since light and shade meet on the nose and
    // weaken each other at their soft rims.
    EXPECT_GT(both.ridge(), 2);
    EXPECT_LT(both.side(), -2);
  }
}

// On a face that stands on its head, the light lies as far from the picture's middle, on the other side.
TEST(FacialStereo, liesWhereTheFaceIs) {
  constexpr int kSize = 400, kMiddle = kSize / 2;
  double x = 0, y = 0;
  for (const float roll : {0.0f, 180.0f}) {
    Portrait portrait(kSize, kSize, {{{kMiddle, kMiddle}, 240, roll}});
    StereoFrame frame(portrait);
    frame.retouch(kHighlight);
    double light = 0, across = 0, down = 0;
    for (int row = 0; row < kSize; ++row)
      for (int column = 0; column < kSize; ++column) {
        const int change = frame.change(column, row);
        // Sums up the centre of gravity of the light, measured from pixel centres relative to the
        // middle of the picture.
        light += change, across += change * (column + 0.5 - kMiddle), down += change * (row + 0.5 - kMiddle);
      }
    // The upright and the turned face should cancel out: a centre at (1, -20) comes back as (-1,
    // 20). Had nothing changed, 0 / 0 would give a NaN, which EXPECT_NEAR fails.
    x += across / light, y += down / light;
  }
  EXPECT_NEAR(x, 0, 2);
  EXPECT_NEAR(y, 0, 2);
}

TEST(FacialStereo, lightLeavesNothingDarker) {
  Portrait shiny(600, 700);
  relight(shiny, 125, 290, 310);
  StereoFrame frame(shiny);
  frame.retouch(kHighlight);
  // Makes sure that there is light at all, or the loop below would prove nothing.
  EXPECT_GT(frame.changes(0, 600), 1000);
  // A loss of 1 is allowed for rounding on the way through the colour models. ASSERT stops at the
  // first bad pixel instead of listing up to 420000.
  for (int y = 0; y < 700; ++y)
    for (int x = 0; x < 600; ++x) ASSERT_GE(frame.change(x, y), -1) << x << ", " << y;
}

TEST(FacialStereo, leavesAllButTheFaceAlone) {
  Portrait portrait(600, 700);
  StereoFrame frame(portrait);
  frame.retouch(kBoth);
  VRECT box = boxOf(frame.faces[0].outline());
  box.top -= (box.right - box.left) / 8;  // the light on the nose begins above the brows
  // Plane 0 is luma and plane 1 the interleaved chroma, which has as many bytes in a row but half
  // the rows. So y << i gives the height in the picture: chroma row 100 lies at 200.
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < plane(*frame.image, i).height; ++y)
      for (int x = 0; x < 600; ++x) {
        if (plane(*frame.image, i).row(y)[x] == plane(*frame.before, i).row(y)[x]) continue;
        ASSERT_TRUE(x > box.left && x < box.right && y << i > box.top && y << i < box.bottom)
            << i << ": " << x << ", " << y;
      }
  const Pixel pupil = frame.faces[0].points[kLeftPupil];
  EXPECT_LE(std::abs(frame.change(pupil.x, pupil.y)), 2);
}

TEST(FacialStereo, endsWithTheSkin) {
  Portrait portrait(600, 700);
  // The person now ends at column 300. The checks keep 20 columns away from that seam, because the
  // shading works on pixels 8 wide that may straddle it.
  fillPlane(plane(*portrait.person).part(300, 0, 300, 700), 0);
  StereoFrame frame(portrait);
  frame.retouch(kBoth);
  EXPECT_GT(frame.changes(0, 280), 1000);
  EXPECT_EQ(frame.changes(320, 600), 0);
}

TEST(FacialStereo, smoothsTheNoseAndNoCheek) {
  Portrait portrait(600, 700);
  StereoFrame frame(portrait);
  const Pixel ridge = frame.faces[0].points[kNoseTip];
  const auto roughness = [&](int x, int y) {  // of waves 8 pixels long
    // Compares the crest of each wave with the trough 4 pixels on, four times in each of 20 rows.
    // This only works when x is a multiple of 8, hence the & ~7 below.
    const Plane luma = plane(*frame.image);
    int sum = 0;
    for (int row = y - 20; row < y; ++row)
      for (int i = x - 16; i < x + 16; i += 8) sum += luma.row(row)[i] - luma.row(row)[i + 4];
    return sum;
  };
  const int left = ridge.x & ~7, cheek = left - 80;
  // Columns 0, 1 and 7 of every 8 get 172 and the rest 164, so each pair differs by 8 and the
  // roughness starts at 80 * 8 = 640.
  for (int y = ridge.y - 60; y < ridge.y; ++y)
    for (int x = cheek - 40; x < left + 40; ++x) plane(*frame.image).row(y)[x] = x % 8 < 2 || x % 8 > 6 ? 172 : 164;
  const int before = roughness(left, ridge.y - 20);
  // With no highlight level the model's light has strength 0 too, so only the calming of detail
  // and the shadow are at work.
  frame.retouch(kShadow);
  EXPECT_LT(roughness(left, ridge.y - 20), before * 9 / 10);
  EXPECT_EQ(roughness(cheek, ridge.y - 20), before);
}

TEST(FacialStereo, growsWithTheLevelAndNotWithDarkness) {
  Portrait light(600, 700), dark(600, 700);
  relight(dark, 75, 0, 600);
  int least = 0;
  for (const int level : {25, 50, 100}) {
    SCOPED_TRACE(level);
    StereoFrame onLight(light), onDark(dark);
    for (StereoFrame* frame : {&onLight, &onDark})
      frame->retouch({.bEnableFacialStereo = 1, .iFacialStereoLevel = level, .iFacialStereoShadowLevel = level});
    // The side goes down and the ridge up, so the difference counts both.
    const int contrast = onLight.ridge() - onLight.side();
    EXPECT_GT(contrast, least);
    EXPECT_GT(onDark.ridge() - onDark.side(), 0);
    EXPECT_GE(onDark.side(), onLight.side()) << "as much shade at most";
    least = contrast;
  }
}

TEST(FacialStereo, followsTheLightOfThePhoto) {
  Portrait portrait(600, 700), veiled(600, 700);
  StereoFrame clear(portrait);
  clear.retouch(kBoth);
  const int contrast = clear.ridge() - clear.side();

  HsvSkin againstLight;
  // Reaches the strength through clearnessOf, which reads this value as long as skinColorLab isn't
  // set.
  againstLight.backLightZoom = 0.5f;
  StereoFrame against(portrait), turned(portrait);
  against.skinColor = &againstLight;
  against.retouch(kBoth);
  EXPECT_LT(against.ridge() - against.side(), contrast * 3 / 4);
  EXPECT_GT(against.ridge() - against.side(), contrast / 4);

  // Just past the 42 degrees at which the strength has fallen to 0, so not one pixel may differ.
  turned.faces[0].pose[1] = -43;
  turned.retouch(kBoth);
  EXPECT_EQ(turned.changes(0, 600), 0);

  // Squeezes 0 to 255 into 95 to 255, as a veil of haze would. There are three bytes to a pixel.
  for (int y = 0; y < 700; ++y)
    for (int x = 0; x < 3 * 600; ++x) plane(*veiled.rgb).row(y)[x] = 95 + plane(*veiled.rgb).row(y)[x] * 160 / 255;
  StereoFrame hazy(veiled);
  hazy.retouch(kBoth);
  EXPECT_EQ(hazy.changes(0, 600), 0);
}

TEST(FacialStereo, isWeakerWhereStrayLightWasTakenAway) {
  Portrait portrait(600, 700);
  const Plane pixels = plane(*portrait.rgb);  // with black pupils, as the flare's removal leaves them
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 0; x < pixels.width; ++x) pixels.row(y)[x] = static_cast<uint8_t>(std::max(pixels.row(y)[x] - 30, 8));
  const LabSkin clear;
  int contrasts[2];
  for (const bool hadFlare : {false, true}) {
    StereoFrame frame(portrait);
    // Needed in both runs: without it the flare finding is ignored.
    frame.skinColorLab = &clear;
    frame.findings.flare = hadFlare ? 70 : 0;
    frame.retouch(kBoth);
    contrasts[hadFlare] = frame.ridge() - frame.side();
  }
  // At a flare of 70 the clearness is capped at 0.4. The bounds enclose that: a contrast of 50
  // must drop below 30 and stay above 12.
  EXPECT_LT(contrasts[1], contrasts[0] * 3 / 5);
  EXPECT_GT(contrasts[1], contrasts[0] / 4);
}

TEST(FacialStereo, staysAwayFromFacesThatItDoesNotFit) {
  Portrait portrait(600, 700);
  const struct {
    const char* what;
    // Each case is stopped by another check: both levels 0, the switch off, a confidence just
    // under 0.45, and a mouth that the outline no longer frames.
    FaceBeautyParam levels;
    void (*change)(StereoFrame& frame);
  } cases[] = {{"no level", {.bEnableFacialStereo = 1}, [](StereoFrame&) {}},
               {"off", {.iFacialStereoLevel = 100}, [](StereoFrame&) {}},
               {"doubtful", kBoth, [](StereoFrame& frame) { frame.faces[0].confidences[kWholeFace] = 0.44f; }},
               {"mouth outside", kBoth, [](StereoFrame& frame) { frame.faces[0].points[kLipBottom].y = 699; }}};
  for (const auto& [what, levels, change] : cases) {
    StereoFrame frame(portrait);
    change(frame);
    frame.retouch(levels);
    EXPECT_EQ(frame.changes(0, 600), 0) << what;
  }
  // One step beyond either end of the range. Levels are checked for all faces before the first is
  // shaded, so the pixels must be untouched.
  for (const int level : {-1, 101}) {
    StereoFrame frame(portrait);
    frame.settings.faces[0] = {.bEnableFacialStereo = 1, .iFacialStereoShadowLevel = level};
    EXPECT_EQ(frame.run(kFacialStereoFeature), Status(Cause::kInvalid));
    EXPECT_EQ(frame.changes(0, 600), 0);
  }
}

TEST(FacialStereo, needsSkinOnTheNose) {
  Portrait portrait(600, 700);
  StereoFrame unknown(portrait), covered(portrait);
  unknown.people = {};
  unknown.settings.faces.fill(kBoth);
  EXPECT_EQ(unknown.run(kFacialStereoFeature), Status(Cause::kMissing));
  EXPECT_EQ(unknown.changes(0, 600), 0);

  // Clears the person from above the brows down to the lips. The region mask is then empty,
  // noseLight finds no mean, and the whole strength becomes 0.
  const auto& points = covered.faces[0].points;
  const int left = points[kOuterEyeCorners[0]].x, top = points[kBrowTops[0]].y - 40;
  fillPlane(plane(*portrait.person).part(left, top, points[kOuterEyeCorners[1]].x - left, points[kLipBottom].y - top),
            0);
  covered.retouch(kBoth);
  EXPECT_EQ(covered.changes(0, 600), 0);
}

TEST(FacialStereo, eachFaceStandsForItself) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  StereoFrame own(pair), doubtful(pair);
  // A level without bEnableFacialStereo doesn't count, so the first face is left out here, and in
  // the other frame for its confidence.
  own.settings.faces[0].iFacialStereoLevel = 100;
  own.settings.faces[1] = kBoth;
  EXPECT_TRUE(own.run(kFacialStereoFeature).ok());
  doubtful.faces[0].confidences[kWholeFace] = 0;
  doubtful.retouch(kBoth);
  for (StereoFrame* frame : {&own, &doubtful}) {
    EXPECT_EQ(frame->changes(0, 400), 0);
    EXPECT_GT(frame->changes(400, 800), 1000);
  }
}

TEST(FacialStereo, isTheSameOnAnyNumberOfThreads) {
  // Neither side is a multiple of 8, so the coarse pixels don't fit the picture evenly.
  Portrait portrait(602, 702);
  StereoFrame alone(portrait), together(portrait);
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "test", 0);
  together.threads = pool;
  for (StereoFrame* frame : {&alone, &together}) frame->retouch(kBoth);
  vthreadpool_destroy(pool);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*alone.image, i), plane(*together.image, i)));
}

TEST(FacialStereo, ofFacesOfEveryKindIsSafe) {
  for (Portrait& portrait : testing::facesOfEveryKind(2)) {
    StereoFrame frame(portrait);
    frame.retouch(kBoth);
    for (Face& face : frame.faces) face.landmarks = 95;
    frame.retouch(kBoth);
    // Now the first face has no points at all, while any others keep their 95 landmarks.
    frame.faces[0].points = {};
    frame.faces[0].landmarks = 0;
    frame.retouch(kBoth);
  }
}

TEST(FacialStereo, reportsALackOfMemoryAndLeavesTheFace) {
  Portrait portrait(300, 350);
  // Holds because shadeFace writes to the picture only after its last step that can fail.
  testing::expectOldPixelsWithoutMemory(kFacialStereoFeature, kBoth, portrait);
}

}  // namespace
}  // namespace kelo
