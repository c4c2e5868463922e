/*
 * Runs the whole lip feature on synthetic portraits and compares the frame with its state before.
 * Most tests build a Portrait, make a TestFrame from it, call retouch() with one set of levels and
 * then count or measure the changed pixels. Changes to a Portrait, such as its confidence, are
 * made before the frame that should show them, while some tests paint luma or move points in the
 * frame itself.
 */
#include "engines/face_beauty/lips/lip_feature.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/testing/frame.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::TestFrame;

constexpr FaceBeautyParam kColor = {.bEnableLipBeauty = 1, .iLipColorLevel = 100};
constexpr FaceBeautyParam kMoisten = {.bEnableLipBeauty = 1, .iLipMoistenLevel = 100};
constexpr FaceBeautyParam kSmooth = {.bEnableLipBeauty = 1, .iLipSmoothLevel = 100};
constexpr FaceBeautyParam kAll = {.bEnableLipBeauty = 1,
                                  .iLipColorLevel = 100,
                                  .iLipMoistenLevel = 100,
                                  .iLipGlossLevel = 100,
                                  .iLipSmoothLevel = 100};

void retouch(TestFrame& frame, const FaceBeautyParam& levels) { frame.retouch(kLipFeature, levels); }

// How much redder the lower lip has become.
int redness(TestFrame& frame) {
  const auto& points = frame.faces[0].points;
  // The row lies midway between the lip's outer and inner edge, halved again for chroma: luma rows
  // 500 and 460 give chroma row 240. Clearing the lowest bit of x picks the V byte of the pair.
  const int x = points[kLipBottom].x & ~1, y = (points[kLipBottom].y + points[kGapBottom].y) / 4;
  return plane(*frame.image, 1).row(y)[x] - plane(*frame.before, 1).row(y)[x];
}

TEST(Lips, changeAndNothingElseDoes) {
  Portrait portrait(600, 700);
  for (const FaceBeautyParam& levels : {kColor, kMoisten, kAll}) {
    SCOPED_TRACE(levels.iLipColorLevel + levels.iLipMoistenLevel);
    TestFrame frame(portrait);
    retouch(frame, levels);
    EXPECT_GT(frame.changes(0, 600), 500);
    const auto& points = frame.faces[0].points;
    const VRECT lips = {points[kMouthCorners[0]].x, points[77].y, points[kMouthCorners[1]].x, points[kLipBottom].y};
    // The mask may fade out a little beyond the outline: a mouth 160 pixels wide allows changes
    // less than 10 pixels outside its box.
    const int fade = (lips.right - lips.left) / 16;
    for (int i = 0; i < 2; ++i)
      for (int y = 0; y < plane(*frame.image, i).height; ++y)
        for (int x = 0; x < 600; ++x) {
          if (plane(*frame.image, i).row(y)[x] == plane(*frame.before, i).row(y)[x]) continue;
          // Chroma has half the rows, so y << i brings them to luma's scale. x needs no such step,
          // because an interleaved chroma row has a byte for each luma column.
          ASSERT_TRUE(x > lips.left - fade && x < lips.right + fade && y << i > lips.top - fade &&
                      y << i < lips.bottom + fade)
              << i << ": " << x << ", " << y;
        }
  }
}

TEST(Lips, growRedderWithTheLevelOnLightAndDarkFaces) {
  Portrait light(600, 700), dark(600, 700);
  // Halving the RGB source, before a frame is made from it, gives the same face with darker skin
  // and lips.
  for (int y = 0; y < 700; ++y)
    for (int x = 0; x < 3 * 600; ++x) plane(*dark.rgb).row(y)[x] /= 2;
  for (Portrait* portrait : {&light, &dark}) {
    const auto rednessAt = [&](int level) {
      TestFrame frame(*portrait);
      retouch(frame, {.bEnableLipBeauty = 1, .iLipColorLevel = level});
      return redness(frame);
    };
    EXPECT_GT(rednessAt(25), 0);
    EXPECT_GT(rednessAt(50), rednessAt(25));
    EXPECT_GT(rednessAt(100), rednessAt(50));
    // Level 50 already blends with its full weight, so it must give more than a third of what
    // level 100 does: if 100 adds 24, 50 has to add at least 9.
    EXPECT_GT(3 * rednessAt(50), rednessAt(100)) << "the whole of the milder colour";
  }
}

TEST(Lips, getHalfTheColourInADarkScene) {
  Portrait light(600, 700), dark(600, 700);
  testing::relight(dark, 30, 0, 600);
  TestFrame inLight(light), inDark(dark);
  for (TestFrame* frame : {&inLight, &inDark}) retouch(*frame, kColor);
  // If the light scene gains 24, the dark one has to gain between 11 and 13.
  EXPECT_NEAR(redness(inDark), redness(inLight) / 2.0, 1);
}

// A small mouth lies so close to its skin that all of a dark lip stands out from it.
TEST(Lips, loseWrinklesUnlessTheyAreDarkAsAWholeBesideTheirSkin) {
  const struct {
    int width, lips, wrinkle;
    bool isSmoothed;
  } kCases[] = {{600, 170, 150, true}, {200, 170, 150, true}, {200, 110, 90, false}};
  for (const auto& [width, lip, wrinkle, isSmoothed] : kCases) {
    SCOPED_TRACE(::testing::Message() << width << ", " << lip << ", " << wrinkle);
    Portrait portrait(width, width * 7 / 6);
    TestFrame frame(portrait);
    const ConstPlane lips = plane(*portrait.lips);
    // Wrinkles are single columns, eight pixels apart, and count only where the mask is full, so
    // the faded rim of the lips can't blur the measurement.
    const auto isWrinkle = [&](int x, int y) { return x % 8 == 0 && lips.row(y)[x] == 255; };
    for (int y = 0; y < lips.height; ++y)
      for (int x = 0; x < width; ++x)
        if (lips.row(y)[x] > 0) plane(*frame.image).row(y)[x] = static_cast<uint8_t>(isWrinkle(x, y) ? wrinkle : lip);
    retouch(frame, kSmooth);
    int count = 0, sum = 0;
    for (int y = 0; y < lips.height; ++y)
      for (int x = 0; x < width; ++x)
        if (isWrinkle(x, y)) ++count, sum += plane(*frame.image).row(y)[x];
    // A wrinkle of 150 in a lip of 170 has to rise above 150 + 20 / 3 = 156 on average, while one
    // of 90 in the dark lip of 110 may reach no more than 91.
    if (isSmoothed)
      EXPECT_GT(sum / count, wrinkle + (lip - wrinkle) / 3);
    else
      EXPECT_LE(sum / count, wrinkle + 1);
  }
}

TEST(Lips, keepMostOfAShadeThatGoesOnBelowThem) {
  constexpr int kLight = 170, kShade = 130;
  Portrait portrait(400, 466);
  TestFrame frame(portrait);
  const auto& points = frame.faces[0].points;
  // The shade starts two thirds of the way down the lower lip: with its edges at rows 300 and 330,
  // at row 320. It covers the skin below as well, so it is no line to be filled.
  const int edge = (points[kGapBottom].y + 2 * points[kLipBottom].y) / 3;
  const Plane luma = plane(*frame.image);
  fillPlane(luma.rows(0, edge), kLight);
  fillPlane(luma.rows(edge, luma.height), kShade);
  retouch(frame, kSmooth);
  int count = 0, sum = 0;
  for (int y = edge; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x)
      if (plane(*portrait.lips).row(y)[x] == 255) ++count, sum += luma.row(y)[x];
  // The mean must stay under 150, so smoothing may lift the shade by less than half of the 40
  // levels between it and the light part.
  EXPECT_LT(sum / count, (kLight + kShade) / 2);
}

TEST(Lips, loseTheirTextureEverywhereButNoLightWhenMoistened) {
  Portrait portrait(600, 700);
  TestFrame frame(portrait);
  const ConstPlane lips = plane(*portrait.lips);
  constexpr int kLips = 110, kNoise = 5;
  // Cells of 8 by 8 pixels are 5 levels too bright for two remainders out of five and 5 too dark
  // for the other three, which puts the mean near 110 - 1 = 109.
  const auto texture = [&](int x, int y) { return (x / 8 * 7 + y / 8 * 13) % 5 < 2 ? kNoise : -kNoise; };
  for (int y = 0; y < lips.height; ++y)
    for (int x = 0; x < lips.width; ++x)
      if (lips.row(y)[x] > 0) plane(*frame.image).row(y)[x] = static_cast<uint8_t>(kLips + texture(x, y));
  retouch(frame, kMoisten);
  const Pixel middle = frame.faces[0].points[kGapTop];
  struct {
    double count = 0, sum = 0, rough = 0;
  } quarters[4];
  for (int y = 0; y < lips.height; ++y)
    for (int x = 0; x < lips.width; ++x) {
      if (lips.row(y)[x] < 255) continue;
      const int luma = plane(*frame.image).row(y)[x];
      // Quarters 0 and 1 are the upper left and right, 2 and 3 the lower ones. Measuring them
      // apart keeps a rough corner from hiding in the mean of the whole mouth.
      auto& [count, sum, rough] = quarters[2 * (y > middle.y) + (x > middle.x)];
      ++count, sum += luma, rough += std::abs(luma - kLips);
    }
  for (const auto& [count, sum, rough] : quarters) {
    EXPECT_NEAR(sum / count, kLips - kNoise / 5.0, 2);
    // The roughness starts at 5 everywhere and has to fall below 2.
    EXPECT_LT(rough / count, kNoise * 0.4);
  }
}

TEST(Lips, shineOnlyWhereAnotherEffectHasDimmedThem) {
  Portrait portrait(600, 700);
  TestFrame alone(portrait), without(portrait), with(portrait);
  retouch(alone, {.bEnableLipBeauty = 1, .iLipGlossLevel = 100});
  // With no other effect the picture equals `before`, so no pixel counts as dimmed and there is no
  // light to add.
  EXPECT_EQ(alone.changes(0, 600), 0);
  retouch(without, kColor);
  retouch(with, {.bEnableLipBeauty = 1, .iLipColorLevel = 100, .iLipGlossLevel = 100});
  int most = 0;
  for (int y = 0; y < 700; ++y)
    for (int x = 0; x < 600; ++x) {
      EXPECT_GE(with.change(x, y), without.change(x, y));
      most = std::max(most, with.change(x, y) - without.change(x, y));
    }
  EXPECT_GT(most, 5);
}

TEST(Lips, stayWhereNothingIsAskedOrSeen) {
  Portrait portrait(600, 700);
  // The first set has the switch on but no level, the second a level without the switch.
  for (const FaceBeautyParam& levels : {FaceBeautyParam{.bEnableLipBeauty = 1}, {.iLipColorLevel = 100}}) {
    TestFrame frame(portrait);
    retouch(frame, levels);
    EXPECT_EQ(frame.changes(0, 600), 0);
  }
  // The limit itself still counts as doubtful, since areLipsSeen() asks for more than 0.1.
  portrait.outlines().pOutConfidence[kLipsPart] = 0.1f;
  TestFrame doubtful(portrait);
  retouch(doubtful, kAll);
  EXPECT_EQ(doubtful.changes(0, 600), 0);
}

TEST(Lips, getNoColourWhereTheOutlineMissesThem) {
  Portrait portrait(600, 700);
  // Any confidence below 1 makes retouchLips() check the redness, which both frames here depend
  // on.
  portrait.outlines().pOutConfidence[kLipsPart] = 0.95f;
  TestFrame right(portrait);
  retouch(right, kColor);
  EXPECT_GT(right.changes(0, 600), 500);
  TestFrame frame(portrait);
  const int width = frame.faces[0].points[kMouthCorners[1]].x - frame.faces[0].points[kMouthCorners[0]].x;
  // Both outlines move down together by a sixth of the mouth's width, 25 pixels for a width of
  // 150, so the quarters no longer lie on the lips they are meant for.
  for (int i = kOuterLip.first; i < kInnerLip.end; ++i) frame.faces[0].points[i].y += width / 6;
  retouch(frame, kColor);
  EXPECT_EQ(frame.changes(0, 600), 0);
}

TEST(Lips, eachFaceHasItsOwnSwitch) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  TestFrame frame(pair);
  // The first face has a level but no switch, so the left half of the frame must stay the same
  // while the right half changes.
  frame.settings.faces[0].iLipColorLevel = 100;
  frame.settings.faces[1] = kAll;
  EXPECT_TRUE(frame.run(kLipFeature).ok());
  EXPECT_EQ(frame.changes(0, 400), 0);
  EXPECT_GT(frame.changes(400, 800), 50);
}

TEST(Lips, ofFacesOfEveryKindAreSafe) { testing::expectSafe(kLipFeature, kAll); }

TEST(Lips, reportsALackOfMemoryAndLeavesTheFace) {
  Portrait portrait(300, 300);
  portrait.outlines().pOutConfidence[kLipsPart] = 0.95f;  // so that the outline is checked, too
  // With all four effects on, memory can also run out after an earlier effect has changed the
  // picture.
  testing::expectOldPixelsWithoutMemory(kLipFeature, kAll, portrait);
}

}  // namespace
}  // namespace kelo
