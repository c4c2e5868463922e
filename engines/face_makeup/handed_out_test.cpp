// Where makeup lies on a face, and in which order, as other renderers are told.
#include <algorithm>
#include <numeric>

#include "engines/face_makeup/testing/makeup.h"
#include "imagelib/base/face.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::in;
using testing::Portrait;
using testing::sum;
using testing::TestEngine;

// Has the engine place its makeup on a portrait, without an image, and shows what it hands out.
// The entries lie in the engine and the landmarks in the portrait, so both must outlive this, and
// another placement on the same engine may change what an earlier one shows.
struct Entries {
  Entries(const TestEngine& engine, Portrait& portrait) : outlines(portrait.outlines()) {
    const int width = portrait.rgb->i32Width, height = portrait.rgb->i32Height;
    EXPECT_EQ(KELOFM_PreCalcPoints(engine, width, height, &outlines, 0, nullptr), kOk);
    const MakeupDeformOutput output = engine.output();
    entries = {output.pEntries, static_cast<size_t>(output.iEntryNum)};
  }
  const MakeupDeformEntry& operator[](size_t i) const { return entries[i]; }
  int landmark(int point, int axis) const { return outlines.pptOutlines[2 * point + axis]; }
  std::vector<int> types() const {
    std::vector<int> all;
    for (const MakeupDeformEntry& entry : entries) all.push_back(entry.iType);
    return all;
  }

  const VOUTLINES outlines;
  std::span<const MakeupDeformEntry> entries;
};

TEST(Placement, EyeShadowGoesByTheBrowsLowerEdge) {
  Portrait portrait(600, 660);
  for (int point = kRightBrow.first; point < kRightBrow.end; ++point)
    portrait.outlines().pptOutlines[2 * point + 1] -= 9;  // a raised one
  TestEngine engine;
  engine.wear(kMakeupEyeshadow, &MakeupParam::iEyeshadow);
  const Entries entries(engine, portrait);
  constexpr int kLids[] = {42, 54}, kBrows[2][6] = {{19, 24, 25, 26, 27, 28}, {29, 34, 35, 36, 37, 38}};
  constexpr int kAboveTheLid = 33;  // in the outermost ring
  for (const int side : {0, 1}) {
    const int lid = entries.landmark(kLids[side], 1);
    // The highest of the listed brow points counts. With a lid at 250 and that point at 220, the
    // anchor belongs at 250 - 1.4 * 30 = 208.
    int brow = lid;
    for (const int point : kBrows[side]) brow = std::min(brow, entries.landmark(point, 1));
    EXPECT_NEAR(entries[side].pDstPts[kAboveTheLid][1], lid - 1.4 * (lid - brow), 1.5) << side;
  }
}

TEST(Placement, ContourMeetsTheHairlineOfATurnedHead) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  // The nose points away, and the hair falls to one side.
  for (int point = kNose.first; point < kNose.end; ++point) outlines.pptOutlines[2 * point] += 60;
  TestEngine engine;
  engine.wear(kMakeupFaceshadow, &MakeupParam::iFaceshadow);
  const OwnedBlock mask = testing::filledBlock(600, 660, 255);
  // The hair's edge slopes: at x 300 it lies 150 above landmark 21, at 360 only 120. The anchor is
  // compared with the edge at its own x, so it may sit elsewhere along it.
  const auto hairAt = [&](int x) { return outlines.pptOutlines[2 * 21 + 1] - 150 + (x - 300) / 2; };
  for (int x = 0; x < 600; ++x)
    for (int y = 0; y < hairAt(x); ++y) plane(*mask).row(y)[x] = 0;
  const VImage skin = VBlk2Img(mask.get());
  // The mask has to be set before Entries places the makeup; a video engine would ignore it.
  EXPECT_EQ(KELOFM_SetSegmentParam(engine, &skin), kOk);
  const Entries entries(engine, portrait);
  const auto [x, y] = entries[0].pDstPts[7];
  EXPECT_NEAR(y, hairAt(x), 4);
}

TEST(Placement, AMouthAtTheBorderHasItsCornersOutside) {
  for (const int shift : {0, -1}) {
    Portrait portrait(600, 660);
    const VOUTLINES outlines = portrait.outlines();
    const auto x = [&](int point) -> int32_t& { return outlines.pptOutlines[2 * point]; };
    // Leaves the face alone at shift 0. At -1 it brings landmark 75 to x 5, so with 75 at 200
    // everything moves by -195.
    const int toBorder = shift * (x(75) - 5);
    for (int point = 0; point < kFacePoints; ++point) x(point) += toBorder;
    // Both landmarks now lie to the right of 77. Inside the frame the anchors follow them; at the
    // border they go back to 77 or further left. With 77 at 10, 76 is at 18 and 75 at 15, and the
    // corner must come to 10 or less.
    x(76) = x(77) + 8;
    x(75) = x(77) + 5;
    TestEngine engine;
    engine.wear(kMakeupLipColor, &MakeupParam::iLip);
    const Entries entries(engine, portrait);
    EXPECT_NEAR(entries[1].pDstPts[1][0], shift == 0 ? x(76) : x(77), 1);
    EXPECT_NEAR(entries[1].pDstPts[0][0], shift == 0 ? x(75) : std::min({x(77), x(85), x(86)}), 1);
  }
}

TEST(Placement, WhatIsReplacedKeepsItsPlaceAndLipsComeLast) {
  Portrait portrait(600, 660);
  TestEngine engine;
  DrawnMakeup lips(kMakeupLipColor);
  std::vector<MakeupTemplate> twoPairs = lips.templates();
  twoPairs.insert(twoPairs.end(), lips.templates().begin(), lips.templates().end());
  EXPECT_EQ(KELOFM_UpdateMakeupTemplate(engine, twoPairs.data(), 4), kOk);
  // The second eyeshadow replaces the first but stays ahead of the eyeline that came between them.
  // Lips were given first, as two pairs, and a single pair is expected at the end.
  for (const auto type : {kMakeupEyeshadow, kMakeupEyeline, kMakeupEyeshadow}) ASSERT_EQ(engine.take(type), kOk);
  const MakeupParam param = {.iEyeline = 100, .iEyeshadow = 100, .iLip = 100};
  KELOFM_SetParam(engine, &param, -1);
  EXPECT_EQ(Entries(engine, portrait).types(), (std::vector<int>{kMakeupEyeshadow, kMakeupEyeshadow, kMakeupEyeline,
                                                                 kMakeupEyeline, kMakeupLipColor, kMakeupLipColor}));
}

TEST(Placement, TellsSidesAndOptionsWhereTheyCount) {
  Portrait portrait(600, 660);
  TestEngine engine;
  for (const auto type : {kMakeupEyelight, kMakeupIris, kMakeupEyeline, kMakeupBling})
    ASSERT_EQ(engine.take(type), kOk);
  DrawnMakeup lips(kMakeupLipColor), shadow(kMakeupEyeshadow);
  // Given to lips and eyeshadow alike, the 7 must come out with the lips only.
  std::array<int32_t, MAKEUP_OPTION_LEVELS> options = {7};
  for (DrawnMakeup* makeup : {&lips, &shadow}) {
    for (MakeupTemplate& templ : makeup->templates()) templ.piOptLevel = options.data();
    ASSERT_EQ(KELOFM_UpdateMakeupTemplate(engine, makeup->templates().data(), 2), kOk);
  }
  MakeupParam param;
  std::fill_n(&param.iEyebrow, MAKEUP_LEVELS, 100);
  KELOFM_SetParam(engine, &param, -1);
  const Entries entries(engine, portrait);
  int sides = 0;
  for (const MakeupDeformEntry& entry : entries.entries) {
    // The portrait is 600 wide, so an anchor right of 300 belongs to the eye whose side is 1.
    const bool isInEye = entry.iType == kMakeupEyelight || entry.iType == kMakeupEyelightClip ||
                         entry.iType == kMakeupIris || entry.iType == kMakeupIrisClip;
    // Of lips, it is their luma, which no mask shows.
    EXPECT_EQ(entry.iSide, isInEye && entry.pDstPts[0][0] > 300) << entry.iType;
    sides += entry.iSide;
    EXPECT_EQ(entry.piOptLevel[0], entry.iType == kMakeupLipColor ? 7 : 0) << entry.iType;
  }
  // The two kinds in the eye and their two clips each have one entry on side 1. Without this sum,
  // the loop would also pass if no entries came at all.
  EXPECT_EQ(sides, 4);
}

TEST(Placement, OneTemplateOfAGroupMayBeOff) {
  Portrait portrait(600, 660);
  // Returns, in the order handed out, which entries have a level above 0 once the templates
  // numbered in `off` are disabled.
  const auto seenWithout = [&](MakeupTemplateType type, std::initializer_list<size_t> off) {
    DrawnMakeup makeup(type);
    for (const size_t i : off) makeup.templates()[i].iEnable = 0;
    TestEngine engine;
    EXPECT_EQ(KELOFM_UpdateMakeupTemplate(engine, makeup.templates().data(), TestEngine::size(makeup)), kOk);
    const MakeupParam all = {.iEyebrow = 100, .iLip = 100, .iBling = 100};
    KELOFM_SetParam(engine, &all, -1);
    std::vector<bool> areSeen;
    for (const MakeupDeformEntry& entry : Entries(engine, portrait).entries) {
      EXPECT_EQ(entry.iEnable, entry.iLevel > 0);
      areSeen.push_back(entry.iLevel > 0);
    }
    return areSeen;
  };
  EXPECT_EQ(seenWithout(kMakeupEyebrow, {0}), std::vector({false, true}));
  EXPECT_EQ(seenWithout(kMakeupEyebrow, {1}), std::vector({true, false}));
  // A group with nothing enabled has no entries, while a single disabled template stays listed
  // with level 0, so the others keep their positions.
  EXPECT_EQ(seenWithout(kMakeupEyebrow, {0, 1}), std::vector<bool>());
  EXPECT_EQ(seenWithout(kMakeupBling, {1}), std::vector({true, false, true}));
  EXPECT_EQ(seenWithout(kMakeupLipColor, {}), std::vector({false, true})) << "the second is for a closed mouth";
  EXPECT_EQ(seenWithout(kMakeupLipColor, {1}), std::vector({false, false}));
}

TEST(Placement, TellsOfNewArtworkAsSoonAsSomebodyWearsIt) {
  // The second portrait's face lies around x -900, far outside the frame, so nobody wears the
  // blush there.
  Portrait portrait(600, 660), empty(600, 660, {{{-900, 330}, 300}});
  for (const bool isVideo : {false, true}) {
    TestEngine engine(isVideo);
    engine.wear(kMakeupBlush, &MakeupParam::iBlush);
    EXPECT_TRUE(Entries(engine, empty).entries.empty());
    // The empty frame must not use up the news: the first frame with a wearer still reports it. A
    // photo reports it again the next time, a video doesn't.
    EXPECT_EQ(Entries(engine, portrait)[0].iTemplChanged, 1);
    EXPECT_EQ(Entries(engine, portrait)[0].iTemplChanged, !isVideo) << "a video's renderer has it";
  }
}

TEST(Placement, AVideosCatchLightLiesHigherInTheIris) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const auto y = [&](int point) -> int32_t& { return outlines.pptOutlines[2 * (kLeftIris.first + point) + 1]; };
  // Moves a photo's expected height down by 6 and a video's by only 3.
  y(1) += 6;
  for (const bool isVideo : {false, true}) {
    TestEngine engine(isVideo);
    engine.wear(kMakeupEyelight, &MakeupParam::iEyelight);
    const Entries entries(engine, portrait);
    // The upper of points 0 and 2 counts twice. With them at 250 and 253 and point 1 at 262,
    // `between` is 251: a photo's light lies at 262, a video's at 256.5.
    const double between = (2.0 * std::min(y(0), y(2)) + std::max(y(0), y(2))) / 3;
    EXPECT_NEAR(entries[0].pDstPts[1][1], isVideo ? (y(1) + between) / 2 : y(1), 1);
  }
}

TEST(Placement, AVideosContourHasNoBridgeOfTheNose) {
  Portrait portrait(600, 660);
  for (const bool isVideo : {false, true}) {
    TestEngine engine(isVideo);
    engine.wear(kMakeupFaceshadow, &MakeupParam::iFaceshadow);
    const Entries entries(engine, portrait);
    // Without the bridge, a video's mesh has 4 points and 8 triangles fewer.
    EXPECT_EQ(entries[0].iPtNum, isVideo ? 104 : 108);
    EXPECT_EQ(entries[0].iTriNum, isVideo ? 182 : 190);
  }
}

}  // namespace
}  // namespace kelo
