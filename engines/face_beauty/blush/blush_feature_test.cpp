/*
 * Runs the blush on portraits and compares the pixels with those from before. A TestFrame keeps
 * the untouched picture beside the one that retouch changes; redness reads the difference at one
 * place, and rednessOf sums it for the left and right half, so that cheeks and whole frames can be
 * compared by single numbers.
 */
#include "engines/face_beauty/blush/blush_feature.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/testing/frame.h"
#include "imagelib/color/color_model.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::relight;
using testing::TestFrame;

constexpr FaceBeautyParam kBlush = {.bEnableBlush = 1, .iBlushLevel = 100};

void retouch(TestFrame& frame, const FaceBeautyParam& levels) { frame.retouch(kBlushFeature, levels); }

// How much redder the chroma sample of a pixel is than before.
int redness(TestFrame& frame, int x, int y) {
  // Chroma has half the rows and comes in pairs with V first, so x is rounded down to its pair: 4
  // and 5 both read byte 4.
  return plane(*frame.image, 1).row(y / 2)[x & ~1] - plane(*frame.before, 1).row(y / 2)[x & ~1];
}

// The same, summed over each half of the picture.
std::array<int, 2> rednessOf(TestFrame& frame) {
  std::array<int, 2> sum = {};
  // Steps of two visit each sample once; the comparison gives 0 or 1 and so picks the half.
  for (int y = 0; y < frame.image->i32Height; y += 2)
    for (int x = 0; x < frame.image->i32Width; x += 2) sum[x >= frame.image->i32Width / 2] += redness(frame, x, y);
  return sum;
}

TEST(Blush, reddensBothCheeksAndNothingElse) {
  for (const int width : {600, 1500}) {
    Portrait portrait(width, width);
    TestFrame frame(portrait);
    retouch(frame, kBlush);
    const auto& points = frame.faces[0].points;
    const int top = points[kUpperLids[0]].y, bottom = points[kLipBottom].y;
    for (const auto& [edge, nose] : {std::pair{3, 66}, {15, 71}})
      EXPECT_GT(redness(frame, (points[edge].x + points[nose].x) / 2, points[edge].y), 2);
    for (int y = 0; y < width; ++y)
      for (int x = 0; x < width; ++x) {
        if (frame.change(x, y) == 0 && redness(frame, x, y) == 0) continue;
        ASSERT_TRUE(y > top && y < bottom && x > points[1].x && x < points[17].x) << x << ", " << y;
        // Bars the whole strip between the wings, at every height.
        ASSERT_FALSE(x > points[kNoseWings[0]].x && x < points[kNoseWings[1]].x) << "the nose at " << x << ", " << y;
      }
  }
}

TEST(Blush, isAThinCoatOfOneColour) {
  Portrait portrait(600, 700);
  TestFrame frame(portrait);
  retouch(frame, kBlush);
  int most = 0;
  Yuv skin = {};
  for (int y = 0; y < 700; y += 2)
    for (int x = 0; x < 600; x += 2) {
      if (redness(frame, x, y) <= most) continue;
      most = redness(frame, x, y);
      const uint8_t* chroma = plane(*frame.before, 1).row(y / 2) + x;
      skin = {static_cast<float>(plane(*frame.before).row(y)[x]), static_cast<float>(chroma[1]),
              static_cast<float>(chroma[0])};
    }
  const Bgr bare = toBgr(skin);
  // The coat only darkens: 200 on its way to 107 becomes 200 - 93 * 33 / 255, about 188, while a
  // channel below the colour stays. The 33 and the colour repeat kOpacity and kColor of blend and
  // must change with them.
  const auto coated = [](float from, float colour) { return from + std::min(colour - from, 0.0f) * 33 / 255; };
  EXPECT_NEAR(most, toYuv({coated(bare.b, 107), coated(bare.g, 91), coated(bare.r, 206)}).v - skin.v, 1);
}

TEST(Blush, growsWithTheLevelAndSuitsDarkSkin) {
  Portrait light(600, 700), dark(600, 700);
  relight(dark, 45, 0, 600);
  // 45 percent tripled is 135, a bright strip that makes the face count as well lit. Without it
  // the blush would fade as in fadesInDimLight.
  relight(dark, 300, 285, 315);  // dark skin shines as brightly as any other
  int least = 0;
  for (const int level : {25, 50, 100, 150}) {
    SCOPED_TRACE(level);
    TestFrame onLight(light), onDark(dark);
    for (TestFrame* frame : {&onLight, &onDark}) retouch(*frame, {.bEnableBlush = 1, .iBlushLevel = level});
    const int sum = rednessOf(onLight)[0];
    EXPECT_GT(rednessOf(onDark)[0], sum / 2);
    // Levels are cut at 100, so 150 gives the same sum as the round before, not a greater one.
    EXPECT_EQ(sum > least, level <= 100);
    least = sum;
  }
}

TEST(Blush, fadesInDimLight) {
  Portrait portrait(600, 700);
  TestFrame bright(portrait);
  retouch(bright, kBlush);
  for (const auto& [percent, share] : {std::pair{60, 0.15}, {50, 0.0}}) {
    SCOPED_TRACE(percent);
    Portrait dimmed(600, 700);
    relight(dimmed, percent, 0, 600);
    TestFrame dim(dimmed);
    retouch(dim, kBlush);
    EXPECT_NEAR(rednessOf(dim)[0], rednessOf(bright)[0] * share, rednessOf(bright)[0] * 0.02);
  }
}

TEST(Blush, isWeakerAgainstTheLight) {
  Portrait portrait(600, 700);
  HsvSkin skinColor;
  skinColor.backLightZoom = 0.5f;
  TestFrame lit(portrait), against(portrait);
  // The zoom of 0.5 halves the level from 100 to 50; a frame without a skin colour keeps all of
  // it.
  against.skinColor = &skinColor;
  for (TestFrame* frame : {&lit, &against}) retouch(*frame, kBlush);
  EXPECT_NEAR(rednessOf(against)[0], rednessOf(lit)[0] / 2, rednessOf(lit)[0] / 8);
}

TEST(Blush, isWeakerInTheShadeAndOnTurnedCheeks) {
  Portrait portrait(600, 700), shaded(600, 700);
  relight(shaded, 70, 300, 600);
  TestFrame even(portrait), lit(shaded), turned(portrait);
  retouch(even, kBlush);
  retouch(lit, kBlush);
  EXPECT_LT(rednessOf(lit)[1], rednessOf(even)[1] * 3 / 4);
  // The brighter cheek's difference to the other is negative and counts as 0, so it loses nothing.
  EXPECT_EQ(rednessOf(lit)[0], rednessOf(even)[0]);
  // Shifts the nose to the right. Cheeks 100 wide would become 130 and 70, and both would get at
  // most 70 / 130 of the level, about 0.54.
  for (int i = 63; i < 75; ++i) turned.faces[0].points[i].x += 30;
  retouch(turned, kBlush);
  EXPECT_LT(rednessOf(turned)[1], rednessOf(even)[1] * 3 / 4);
}

TEST(Blush, staysAwayFromFacesThatItDoesNotFit) {
  Portrait portrait(600, 700);
  // The first two cases never reach a face's geometry. The mouth at 699 is still in the picture's
  // last row, so what it leaves is the outline of the face.
  const struct {
    const char* what;
    FaceBeautyParam levels;
    void (*change)(Face& face);
  } cases[] = {
      {"no level", {.bEnableBlush = 1}, [](Face&) {}},
      {"off", {.iBlushLevel = 100}, [](Face&) {}},
      {"mouth outside", kBlush, [](Face& face) { face.points[kLipBottom].y = 699; }},
      {"cheek on the border", kBlush, [](Face& face) { face.points[2].x = face.points[kCheekEdges[0]].x = 0; }}};
  for (const auto& [what, levels, change] : cases) {
    TestFrame frame(portrait);
    change(frame.faces[0]);
    retouch(frame, levels);
    EXPECT_EQ(rednessOf(frame), (std::array{0, 0})) << what;
  }

  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  TestFrame frame(pair);
  // A face without an outline is skipped, and the next one must still get its blush.
  frame.faces[0].landmarks = 0;
  retouch(frame, kBlush);
  EXPECT_EQ(rednessOf(frame)[0], 0);
  EXPECT_GT(rednessOf(frame)[1], 100);
}

TEST(Blush, ofAllFacesGoesByTheFirstOnesLevel) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  TestFrame first(pair), second(pair);
  // Each frame has levels for one face only, and those of face 0 decide for both.
  first.settings.faces[0] = second.settings.faces[1] = kBlush;
  EXPECT_TRUE(first.run(kBlushFeature).ok());
  EXPECT_TRUE(second.run(kBlushFeature).ok());
  for (const int face : {0, 1}) {
    EXPECT_GT(rednessOf(first)[face], 100);
    EXPECT_EQ(rednessOf(second)[face], 0);
  }
}

TEST(Blush, ofFacesOfEveryKindIsSafe) { testing::expectSafe(kBlushFeature, kBlush); }

TEST(Blush, reportsALackOfMemoryAndLeavesTheFace) {
  Portrait portrait(300, 300);
  // The second cheek can fail once the first is painted, so the old pixels have to be put back,
  // not merely left alone.
  testing::expectOldPixelsWithoutMemory(kBlushFeature, kBlush, portrait);
}

}  // namespace
}  // namespace kelo
