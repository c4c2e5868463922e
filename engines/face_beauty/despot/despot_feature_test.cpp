/*
 * Paints marks onto synthetic portraits, retouches them with despot and compares the luma at the
 * centres of the marks. A dark mark that was removed gives a positive change there and a protected
 * one gives none, so removal and protection are read from the same number. A MarkPainter places
 * marks given in coordinates of the standard face, and a TestFrame is made from the portrait for
 * each run once everything is painted, so runs with different settings start from the same marks.
 * Blemished bundles these steps for the tests that count what is left.
 */
#include "engines/face_beauty/despot/despot_feature.h"

#include <gmock/gmock.h>

#include "engines/face_beauty/testing/frame.h"
#include "face_model/standard_face.h"
#include "testing/skin_marks.h"

namespace kelo {
namespace {

using testing::Colour;
using testing::MarkPainter;
using testing::Portrait;
using testing::SkinMark;
using testing::TestFrame;

constexpr FaceBeautyParam kFull = {.bEnableDespot = 1, .iDespotLevel = 100};
// Nevi stay because bDespotDeBlacknevus is 0, while blackheads are still to go. bOptPerformance is
// left at 0, so this asks for the thorough search.
constexpr AdvancedDespotParam kKeepsAll = {.bEnAdvancedOption = 1,
                                           .bDespotProtectMustache = 1,
                                           .bDespotDeBlackhead = 1,
                                           .bDespotDeBlacknevus = 0,
                                           .bDespotProtectfreckle = 1};

constexpr SkinMark kNevi[] = {
    {{150, 130}, 3, {70, 50, 45}, 1}, {{250, 132}, 2, {70, 50, 45}, 1}, {{130, 262}, 2.5f, {70, 50, 45}, 1}};

// A portrait with nevi, freckles and stubble, before and after it got its blemishes.
class Blemished {
 public:
  // The clean frame has to be made after the nevi and before the blemishes. Freckles, stubble and
  // nevi are then in both pictures and cancel out in darkness(), which leaves the blemishes alone
  // to be counted.
  Blemished() : portrait_(900, 1000), painter_(portrait_) {
    painter_.paint(testing::freckles());
    painter_.paint(testing::stubble());
    painter_.paint(kNevi);
    clean_ = std::make_unique<TestFrame>(portrait_);
    painter_.paint(testing::blemishes());
  }

  // Works on a new frame, so one Blemished can be retouched at several levels. The advanced
  // settings are filled in for all faces, which matters because the first face decides how quickly
  // spots are found.
  TestFrame retouched(const FaceBeautyParam& level, const AdvancedDespotParam& advanced) {
    TestFrame frame(portrait_);
    frame.settings.advancedDespot.fill(advanced);
    frame.retouch(kDespotFeature, level);
    return frame;
  }

  // How much darker a mark is than the skin without it.
  int darkness(TestFrame& frame, PointF centre) {
    // The casts cut off the fraction, so the centre is read from the one pixel that contains it,
    // without interpolation.
    const int x = static_cast<int>(centre.x), y = static_cast<int>(centre.y);
    return plane(*clean_->image).row(y)[x] - plane(*frame.image).row(y)[x];
  }
  int blemishesIn(TestFrame& frame) {
    return static_cast<int>(std::ranges::count_if(testing::blemishes(), [&](const SkinMark& mark) {
      // The absolute value makes a repair that came out too light count as a blemish too. A
      // difference of up to 9 either way passes as skin.
      return std::abs(darkness(frame, painter_.centreOf(mark))) > 9;
    }));
  }
  // How much the luma has changed at most, far from all blemishes.
  int changeElsewhere(TestFrame& frame) {
    int largest = 0;
    for (int y = 0; y < frame.image->i32Height; ++y)
      for (int x = 0; x < frame.image->i32Width; ++x) {
        // A pixel that can't raise the maximum is skipped before the search through all marks,
        // which is much dearer than this comparison.
        if (std::abs(frame.change(x, y)) <= largest) continue;
        const PointF pixel = {static_cast<float>(x), static_cast<float>(y)};
        // Ten pixels are added to the half width because a repair also blends into the skin around
        // a mark. The portrait's own spots are given a half width of 10, so pixels less than 20
        // away from them don't count.
        const auto isNear = [&](PointF place, float halfWidth) { return length(place - pixel) < halfWidth + 10; };
        const auto isNearMark = [&](const SkinMark& mark) {
          return isNear(painter_.centreOf(mark), painter_.halfWidthOf(mark));
        };
        const bool isFar = std::ranges::none_of(testing::blemishes(), isNearMark) &&
                           std::ranges::none_of(portrait_.spots, [&](PointF spot) { return isNear(spot, 10); });
        if (isFar) largest = std::abs(frame.change(x, y));
      }
    return largest;
  }

  Portrait& portrait() { return portrait_; }
  const MarkPainter& painter() const { return painter_; }

 private:
  // Has to stay ahead of painter_: members are initialized in the order of their declaration, and
  // painter_ is built from the portrait.
  Portrait portrait_;
  MarkPainter painter_;
  std::unique_ptr<TestFrame> clean_;
};

int changeAt(TestFrame& frame, PointF place) {
  return frame.change(static_cast<int>(place.x), static_cast<int>(place.y));
}

// Counts over the full height, in the columns from left up to but not including right, so two
// neighbouring halves share no column.
int changedPixels(TestFrame& frame, int left, int right) {
  int count = 0;
  for (int y = 0; y < frame.image->i32Height; ++y)
    for (int x = left; x < right; ++x) count += frame.change(x, y) != 0;
  return count;
}

TEST(Despot, removesBlemishesAndNothingElse) {
  Blemished face;
  // With empty advanced settings the built-in switches hold, and those remove nevi. That is why
  // the same nevi must go in one frame and stay in the other.
  TestFrame untouched(face.portrait()), frame = face.retouched(kFull, {}), keeping = face.retouched(kFull, kKeepsAll);
  // Shows that the count sees the blemishes at all; without it, a low count after the retouch
  // would prove nothing.
  EXPECT_EQ(face.blemishesIn(untouched), 30);
  EXPECT_LE(face.blemishesIn(frame), 3);
  // Measured on the frame that keeps nevi. In the other one they are removed as well, and would
  // show up as changes far from all blemishes.
  EXPECT_LE(face.changeElsewhere(keeping), 20);
  // A nevus is a blemish too when nobody wants to keep it.
  for (const SkinMark& nevus : kNevi) {
    EXPECT_EQ(changeAt(keeping, face.painter().centreOf(nevus)), 0) << nevus.centre.x;
    EXPECT_GT(changeAt(frame, face.painter().centreOf(nevus)), 50) << nevus.centre.x;
  }
}

TEST(Despot, endsAtTheFacesRim) {
  Portrait portrait(900, 1000);
  const MarkPainter painter(portrait);
  constexpr PointF kMiddle = {200, 236};
  const auto mark = [](PointF place) { return SkinMark{place, 2, {150, 100, 80}}; };
  std::vector<SkinMark> onFace = {mark({200, 120}), mark({150, 130})}, beside;
  for (const int contour : {2, 4, 13, 15}) {
    // The vector leads from the middle of the face to a point of its contour. Nine tenths of it
    // ends just inside the face, where a mark must go, and the whole of it ends on the rim, where
    // the same mark must stay.
    const PointF outwards = kStandardFace[contour] - kMiddle;
    onFace.push_back(mark(kMiddle + outwards * 0.9f));
    beside.push_back(mark(kMiddle + outwards));
  }
  // These lie below the chin, on skin that doesn't belong to the face.
  for (const PointF neck : {PointF{170, 392}, {200, 400}, {230, 392}}) beside.push_back(mark(neck));
  painter.paint(onFace);
  painter.paint(beside);
  TestFrame frame(portrait);
  frame.retouch(kDespotFeature, kFull);
  for (const SkinMark& spot : onFace)
    EXPECT_GT(changeAt(frame, painter.centreOf(spot)), 10) << spot.centre.x << ", " << spot.centre.y;
  for (const SkinMark& spot : beside)
    EXPECT_EQ(changeAt(frame, painter.centreOf(spot)), 0) << spot.centre.x << ", " << spot.centre.y;
}

TEST(Despot, marksOfGlassesStayWhileTheyAreWorn) {
  Portrait portrait(900, 1000);
  const MarkPainter painter(portrait);
  std::vector<SkinMark> marks;
  // The range's end is exclusive, so end - 1 is its last point. Each mark sits 11 units below one
  // of the two outer points.
  for (const int side : {kNose.first, kNose.end - 1})
    marks.push_back({kStandardFace[side] + PointF{0, 11}, 2, {150, 100, 80}});
  painter.paint(marks);
  // One label is enough to protect both marks: for {1, 0} the sum is 1, so neither mark may change
  // by more than 10. Only {0, 0} lets them go.
  for (const auto& [left, right] : {std::pair(0, 0), {1, 0}, {0, 1}}) {
    TestFrame frame(portrait);
    frame.faces[0].glasses.labels.assign(std::array{left, right});
    frame.retouch(kDespotFeature, kFull);
    for (const SkinMark& mark : marks)
      EXPECT_EQ(changeAt(frame, painter.centreOf(mark)) > 10, left + right == 0) << left << right;
  }
}

TEST(Despot, leavesPaleBlemishesAtLowerLevels) {
  Blemished face;
  // One more than the 30 blemishes of the untouched face, so level 0 may leave all of them. Each
  // further level has to remove at least one more than the level before it.
  int before = 31;
  // With the thorough parameters these levels ask for a contrast of 50, 26, 14 and 2.
  for (const int level : {0, 50, 75, 100}) {
    TestFrame frame = face.retouched({.bEnableDespot = 1, .iDespotLevel = level}, {});
    const int left = face.blemishesIn(frame);
    EXPECT_LT(left, before) << level;
    before = left;
  }
}

TEST(Despot, ofFrecklesOnlyPaleOnesStayWhereTheCallerWantsThem) {
  Portrait portrait(900, 1000);
  const MarkPainter painter(portrait);
  std::vector<SkinMark> pale, dark;
  for (int i = 0; i < 100; ++i) {
    // A grid of ten by ten, 7 units apart. The pale marks span x from 100 to 163 and the dark ones
    // mirror them at 400 - x, from 300 down to 237, so both kinds lie on matching parts of the
    // face.
    const float x = 100 + 7 * static_cast<float>(i % 10), y = 205 + 7 * static_cast<float>(i / 10);
    pale.push_back({{x, y}, 1.4f, {205, 160, 135}, 0.3f});
    dark.push_back({{400 - x, y}, 1.4f, {120, 80, 60}});
  }
  painter.paint(pale);
  painter.paint(dark);
  ptrdiff_t paleGone[2], darkGone[2];
  for (const int protects : {0, 1}) {
    TestFrame frame(portrait);
    // Nevi are to be removed in both rounds, so the freckle switch is the only setting that
    // differs between them.
    frame.settings.advancedDespot.fill(
        {.bEnAdvancedOption = 1, .bDespotDeBlacknevus = 1, .bDespotProtectfreckle = protects});
    frame.retouch(kDespotFeature, kFull);
    const auto isGone = [&](const SkinMark& mark) { return changeAt(frame, painter.centreOf(mark)) > 3; };
    paleGone[protects] = std::ranges::count_if(pale, isGone);
    darkGone[protects] = std::ranges::count_if(dark, isGone);
  }
  // Protection is a matter of degree for pale freckles: some may still go, but fewer than half as
  // many. The dark ones must not notice the switch at all.
  EXPECT_GT(paleGone[0], 2 * paleGone[1]);
  EXPECT_GT(darkGone[0], 75);
  EXPECT_EQ(darkGone[1], darkGone[0]);
}

TEST(Despot, repairsNoMoleThatItKeepsAtAnotherSize) {
  Portrait portrait(900, 1000);
  std::vector<SkinMark> moles;
  for (int i = 0; i < 50; ++i) {
    // Five columns grow in size from 0.8 to 2.4, and ten rows get lighter from 90 to 198, which
    // still fits a uint8_t. Together they cover moles on both sides of the limits for size and
    // contrast.
    const PointF place = {115 + 14 * static_cast<float>(i % 5), 210 + 10 * static_cast<float>(i / 5)};
    const auto light = static_cast<uint8_t>(90 + 12 * (i / 5));
    moles.push_back({place, 0.8f + 0.4f * static_cast<float>(i % 5), {light, light, light}, 1});
  }
  MarkPainter(portrait).paint(moles);
  testing::relight(portrait, 45, 0, 900);
  TestFrame frame(portrait);
  // Switching the advanced options on makes the zeros of the other fields count, so nevi are kept
  // here although the built-in parameters would remove them.
  frame.settings.advancedDespot.fill({.bEnAdvancedOption = 1});
  frame.retouch(kDespotFeature, kFull);
  // The findings mark the pixels of spots that were kept. The face is searched at several sizes,
  // and no repair made at one of them may reach into a mole that was kept at another.
  const Plane kept = plane(*frame.findings.spots);
  int changed = 0;
  for (int y = 0; y < kept.height; ++y)
    for (int x = 0; x < kept.width; ++x) changed += kept.row(y)[x] != 0 && frame.change(x, y) != 0;
  EXPECT_EQ(changed, 0);
}

// bOptPerformance takes full effect only together with bEnAdvancedOption. That in turn makes unset
// switches count as off, so the removal of nevi has to be asked for explicitly.
constexpr AdvancedDespotParam kInAHurry = {.bEnAdvancedOption = 1, .bDespotDeBlacknevus = 1, .bOptPerformance = 1};

TEST(Despot, leavesOnlyLargeDarkBlemishesWhenItHurries) {
  Blemished face;
  TestFrame frame = face.retouched(kFull, kInAHurry);
  // More may stay than the 3 of the thorough search, since the fast parameters ask for a contrast
  // of 10 instead of 2.
  EXPECT_LE(face.blemishesIn(frame), 10);
}

TEST(Despot, isGentleAmidStubbleWhenItHurries) {
  int change[2];
  for (const bool hasStubble : {false, true}) {
    Portrait portrait(900, 1000);
    const MarkPainter painter(portrait);
    const SkinMark pimple = {{150, 323}, 2, {180, 120, 100}};
    if (hasStubble) painter.paint(testing::stubble());
    painter.paint({&pimple, 1});
    TestFrame frame(portrait);
    frame.settings.advancedDespot.fill(kInAHurry);
    frame.retouch(kDespotFeature, kFull);
    // The bool serves as the index: 0 is the pimple on bare skin, 1 the same pimple amid stubble.
    // The second must still be lightened, but by less than half as much.
    change[hasStubble] = changeAt(frame, painter.centreOf(pimple));
  }
  EXPECT_GT(change[1], 0);
  EXPECT_GT(change[0], 2 * change[1]);
}

TEST(Despot, staysOnTheSkin) {
  Portrait portrait(900, 1000);
  OwnedBlock leftHalf = testing::filledBlock(90, 100, 0);
  // The mask is a tenth of the portrait's size, so its 45 filled columns cover x from 0 to 449.
  // Spots from 450 on are off the skin and must keep their exact values.
  for (int y = 0; y < 100; ++y) std::fill_n(plane(*leftHalf).row(y), 45, 255);
  TestFrame frame(portrait);
  frame.settings.faces.fill(kFull);
  frame.people = maskOf(*leftHalf);
  EXPECT_TRUE(frame.run(kDespotFeature).ok());
  for (const PointF spot : portrait.spots)
    if (spot.x < 450)
      EXPECT_GT(changeAt(frame, spot), 25);
    else
      EXPECT_EQ(changeAt(frame, spot), 0);
}

TEST(Despot, liftsBlackheads) {
  Portrait portrait(900, 1000);
  const MarkPainter painter(portrait);
  std::vector<SkinMark> blackheads;
  // Four rows of five tiny marks. Their changes are summed up below, so that a small gain on each
  // still shows when the switch is on.
  for (int i = 0; i < 20; ++i)
    blackheads.push_back({{190.0f + 5 * (i % 5), 216.0f + 6 * (i / 5)}, 0.35f, {120, 80, 66}});
  painter.paint(blackheads);
  int lifted[2] = {};
  for (const int removes : {0, 1}) {
    TestFrame frame(portrait);
    frame.settings.faces.fill(kFull);
    frame.settings.advancedDespot.fill(
        {.bEnAdvancedOption = 1, .bDespotDeBlackhead = removes, .bDespotDeBlacknevus = 1});
    EXPECT_TRUE(frame.run(kDespotFeature).ok());
    for (const SkinMark& mark : blackheads) lifted[removes] += changeAt(frame, painter.centreOf(mark));
  }
  EXPECT_GT(lifted[1], lifted[0]);
}

TEST(Despot, keepsAPaintedMarkBetweenTheBrows) {
  Portrait portrait(900, 1000);
  const MarkPainter painter(portrait);
  const SkinMark mark = {{200, 176}, 3, {200, 90, 80}, 1};
  painter.paint({&mark, 1});
  for (const int keeps : {0, 1}) {
    TestFrame frame(portrait);
    frame.settings.faces.fill(kFull);
    // Nevi are to be removed in both rounds; otherwise the nevus switch could keep the mark and
    // hide what bDespotProtectTilak does.
    frame.settings.advancedDespot.fill(
        {.bEnAdvancedOption = 1, .bDespotProtectTilak = keeps, .bDespotDeBlacknevus = 1});
    EXPECT_TRUE(frame.run(kDespotFeature).ok());
    const int change = changeAt(frame, painter.centreOf(mark));
    if (keeps)
      EXPECT_EQ(change, 0);
    else
      EXPECT_GT(change, 40);
  }
}

// Where faces were retouched elsewhere, despot only tells what that must not have touched.
TEST(Despot, leavesRetouchedFacesButFindsTheirNevi) {
  Portrait portrait(900, 1000);
  const MarkPainter painter(portrait);
  painter.paint(kNevi);
  for (const bool keeps : {false, true}) {
    TestFrame frame(portrait);
    frame.settings.retouchedFaces = {.bEnable = 1, .nFace = 1};
    frame.settings.faces.fill(kFull);
    frame.settings.advancedDespot.fill(keeps ? kKeepsAll : AdvancedDespotParam{});
    EXPECT_TRUE(frame.run(kDespotFeature).ok());
    EXPECT_EQ(changedPixels(frame, 0, 900), 0);
    EXPECT_TRUE(frame.findings.removesBlackHeads);
    // Without anything to keep there is no map. The check has to be an ASSERT, as the lines below
    // read the map's pixels.
    ASSERT_EQ(frame.findings.spots->pu8Data != nullptr, keeps);
    if (!keeps) continue;
    const Plane marks = plane(*frame.findings.spots);
    for (const SkinMark& nevus : kNevi) {
      const Pixel centre = pixelOf(painter.centreOf(nevus));
      EXPECT_EQ(marks.row(centre.y)[centre.x], 255) << nevus.centre.x;
    }
    int64_t marked = 0;
    for (int y = 0; y < marks.height; ++y) marked += std::count(marks.row(y), marks.row(y) + marks.width, 255);
    // Less than one percent of the pixels, which is 9000. A map that marked the whole face would
    // satisfy the checks of the nevi, but not this one.
    EXPECT_LT(marked, 900 * 1000 / 100);
  }
}

TEST(Despot, judgesEachFaceByItself) {
  Portrait pair(1000, 500, {{{250, 250}, 220}, {{750, 250}, 220}});
  const auto changes = [&](auto prepare) {
    TestFrame frame(pair);
    frame.settings.faces.fill(kFull);
    // Runs after the common settings are filled in, so that each case can override them for one
    // face. Face 0 lies left of x = 500 and face 1 right of it.
    prepare(frame);
    EXPECT_TRUE(frame.run(kDespotFeature).ok());
    return std::pair(changedPixels(frame, 0, 500) > 100, changedPixels(frame, 500, 1000) > 100);
  };
  EXPECT_EQ(changes([](TestFrame&) {}), std::pair(true, true));
  EXPECT_EQ(changes([](TestFrame& frame) { frame.settings.faces[0].bEnableDespot = 0; }), std::pair(false, true));
  // This is exactly kDoubtfulFace, so the bound itself already counts as too doubtful to retouch.
  EXPECT_EQ(changes([](TestFrame& frame) { frame.faces[0].confidences.items.fill(0.05f); }), std::pair(false, true));
  EXPECT_EQ(changes([](TestFrame& frame) { frame.faces[1].landmarks = 0; }), std::pair(true, false));
}

TEST(Despot, facesOfEveryKindAreSafe) {
  for (Portrait& portrait : testing::facesOfEveryKind(2))
    for (const int fast : {0, 1}) {
      TestFrame frame(portrait);
      frame.settings.faces.fill(kFull);
      frame.settings.advancedDespot.fill(kKeepsAll);
      // Setting it for the first face is enough, because that face chooses the search for all of
      // them.
      frame.settings.advancedDespot[0].bOptPerformance = fast;
      EXPECT_TRUE(frame.run(kDespotFeature).ok());
      EXPECT_TRUE(frame.image.intact());
    }
}

TEST(Despot, reportsALackOfMemoryAndLeavesTheFace) {
  Portrait portrait(300, 300);
  MarkPainter(portrait).paint(testing::blemishes().first(1));
  testing::expectOldPixelsWithoutMemory(kDespotFeature, kFull, portrait, 23);
}

}  // namespace
}  // namespace kelo
