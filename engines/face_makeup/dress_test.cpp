// How catch lights are fitted to the eyes.
#include "engines/face_makeup/engine.h"
#include "engines/face_makeup/testing/makeup.h"
#include "imagelib/base/landmarks.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::TestEngine;

// A reflection is painted into the eye first, and the light has to change the picture right there,
// so leaving the old reflection in place would fail.
TEST(CatchLights, TakeThePlaceOfReflections) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const int32_t* pupil = &outlines.pptOutlines[2 * kLeftPupil];
  const int x = pupil[0] - 4, y = pupil[1] + 2;
  // Fifteen bytes are five RGB pixels, so with the rows from y - 2 to y + 2 this is a bright
  // square of 5 by 5 around (x, y).
  for (int row = y - 2; row <= y + 2; ++row) std::fill_n(plane(*portrait.rgb).row(row) + 3 * (x - 2), 15, uint8_t{250});
  TestEngine engine;
  engine.wear(kMakeupEyelight, &MakeupParam::iEyelight);
  EXPECT_GT(engine.paint(portrait)[size_t{600} * y + x], 40);
}

// For renderers that cut catch lights themselves.
TEST(CatchLights, BringTheOpeningOfTheEye) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  TestEngine engine(true);
  engine.wear(kMakeupEyelight, &MakeupParam::iEyelight);
  EXPECT_EQ(KELOFM_PreCalcPoints(engine, 600, 660, &outlines, 0, nullptr), kOk);
  const MakeupDeformOutput output = engine.output();
  ASSERT_EQ(output.iEntryNum, 4);
  for (const int side : {0, 1}) {
    // The two lights of the pair come first among the four entries, so the clips are entries 2 and
    // 3.
    const MakeupDeformEntry& clip = output.pEntries[2 + side];
    EXPECT_EQ(clip.iType, kMakeupEyelightClip);
    const auto lightAt = [&](int point) {
      const int32_t* place = clip.pSrcPts[point];
      // Anchors may lie on the far edge of the artwork, one past its last pixel, so both
      // coordinates are held inside before the first byte of the pixel is read.
      return plane(*clip.pTemplImg).row(std::min(place[1], clip.pTemplImg->i32Height - 1))[4 * std::min(place[0], 169)];
    };
    constexpr int kPupil = 1, kEyeEdge = 13, kAround = 25;
    EXPECT_EQ(lightAt(kPupil), 238);
    for (int i = 0; i < 12; ++i) {
      // Half of the 238 at the pupil: the clip fades across the edge of the eye, and is gone at
      // the points around it.
      EXPECT_NEAR(lightAt(kEyeEdge + i), 119, 60) << i;  // less in corners
      EXPECT_EQ(lightAt(kAround + i), 0) << i;
    }
  }
}

// Whichever of the two is taken first, the picture must come out the same.
TEST(CatchLights, LieOnColouredIrises) {
  Portrait portrait(600, 660);
  const auto paint = [&](std::initializer_list<MakeupTemplateType> types) {
    TestEngine engine;
    for (const auto type : types) EXPECT_EQ(engine.take(type), kOk);
    const MakeupParam param = {.iEyelight = 100, .iIris = 100};
    KELOFM_SetParam(engine, &param, -1);
    return engine.paint(portrait);
  };
  EXPECT_EQ(paint({kMakeupEyelight, kMakeupIris}), paint({kMakeupIris, kMakeupEyelight}));
}

TEST(CatchLights, ChangeSidesOnAFaceThatIsTurnedAway) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  // On which side of the left pupil the light lies.
  const auto side = [&] {
    TestEngine engine;
    engine.wear(kMakeupEyelight, &MakeupParam::iEyelight);
    const std::vector<int> changes = engine.paint(portrait);
    const int pupil = outlines.pptOutlines[2 * kLeftPupil];
    int64_t moment = 0;
    // Changes left of the pupil count as negative, the farther the more, so the sign of the sum
    // tells the side. Only the left half of the picture holds the left eye.
    for (size_t i = 0; i < changes.size(); ++i)
      if (const int x = static_cast<int>(i % 600); x < 300) moment += changes[i] * (x - pupil);
    return moment;
  };
  EXPECT_LT(side(), 0);
  const int32_t* corner = &outlines.pptOutlines[2 * kRightEye.first];
  for (int point = 0; point < 3; ++point) {
    // The outlines point into the portrait, so the next call of side() sees these changes. The
    // iris's first point ends up 1 pixel from the corner and the next 8, which is more than 2.8
    // times as far, so the face counts as turned.
    int32_t* iris = &outlines.pptOutlines[2 * (kRightIris.first + point)];
    iris[0] = corner[0] + 1 + 7 * point;
    iris[1] = corner[1];
  }
  EXPECT_GT(side(), 0);
}

// How far down the light lies in the artwork of the left eye, as it is laid over a face, in radii of the iris.
double heightOfLight(Portrait& portrait) {
  const VOUTLINES outlines = portrait.outlines();
  TestEngine engine;
  engine.wear(kMakeupEyelight, &MakeupParam::iEyelight);
  EXPECT_EQ(KELOFM_PreCalcPoints(engine, 600, 660, &outlines, 0, nullptr), kOk);
  // The left eye is part 0 of the only group worn, hence the first template. The reference is good
  // only while the engine keeps this fit.
  const PlacedTemplate& light = static_cast<MakeupEngine*>(engine)->faces[0].worn[0];
  const Plane artwork = plane(light.artwork);
  double sum = 0, rows = 0;
  for (int y = 0; y < artwork.height; ++y)
    for (int x = 3; x < artwork.width; x += 4) sum += artwork.row(y)[x], rows += y * artwork.row(y)[x];
  EXPECT_EQ(light.from, light.space->anchors) << "other renderers need them on the artwork";
  // The result is 0 at the centre of the iris, 1 at its lower edge and negative above. With the
  // centre in row 50, the edge in row 70 and the light around row 40 it is -0.5.
  const int centre = light.from[1].y, edge = light.from[3].y;
  return (rows / sum - centre) / (edge - centre);
}

// Lowers an upper lid to so many widths of the iris above the pupil.
void lowerLid(Portrait& portrait, PointRange eye, PointRange iris, float gap) {
  int32_t* points = portrait.outlines().pptOutlines;
  const int32_t* rim = &points[2 * iris.first];
  const int lid = rim[3] - static_cast<int>(gap * static_cast<float>(rim[4] - rim[0]));
  // Seven points are what fitEyelights() measures its three stretches of lid between. On one row,
  // each stretch has the same distance from the pupil, which is the gap.
  for (int i = 0; i < 7; ++i) points[2 * (eye.first + i) + 1] = lid;
}

TEST(CatchLights, MoveDownUnderALidThatComesCloseToThePupil) {
  Portrait open(600, 660);
  const double usual = heightOfLight(open);
  // A gap of 0.4 is above the limit of 0.25. At 0.2 the light sinks by its own height above the
  // centre, though by half a radius at most; below 0.12 another quarter of a radius is added,
  // hence 0.4 and 0.65.
  for (const auto& [gap, move] : {std::pair(0.4f, 0.0), {0.2f, 0.4}, {0.05f, 0.65}}) {  // in widths and radii of irises
    Portrait portrait(600, 660);
    lowerLid(portrait, kLeftEye, kLeftIris, gap);
    lowerLid(portrait, kRightEye, kRightIris, gap);
    EXPECT_NEAR(heightOfLight(portrait) - usual, move, 0.05) << gap;
  }
}

TEST(CatchLights, StayInTheOpenEyeOfAWink) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const double open = heightOfLight(portrait);
  for (int i = kRightEye.first; i < kRightEye.end; ++i)
    outlines.pptOutlines[2 * i + 1] = outlines.pptOutlines[2 * kRightPupil + 1];
  // Equal to the last digit, since artwork that needn't move isn't redrawn. Were the closed eye
  // counted, its lid would lie on the pupil and push the light down.
  EXPECT_EQ(heightOfLight(portrait), open);
  lowerLid(portrait, kLeftEye, kLeftIris, 0.2f);
  EXPECT_NEAR(heightOfLight(portrait) - open, 0.4, 0.05) << "only its own lid counts";
}

}  // namespace
}  // namespace kelo
