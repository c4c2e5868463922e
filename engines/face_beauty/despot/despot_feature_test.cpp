#include "engines/face_beauty/despot/despot_feature.h"

#include <gmock/gmock.h>

#include "engines/face_beauty/common/test_frame.h"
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
constexpr AdvancedDespotParam kKeepsAll = {.bEnAdvancedOption = 1,
                                           .bDespotProtectMustache = 1,
                                           .bDespotDeBlackhead = 1,
                                           .bDespotDeBlacknevus = 0,
                                           .bDespotProtectfreckle = 1};

// A portrait with nevi, freckles and stubble, before and after it got its blemishes.
class Blemished {
 public:
  explicit Blemished(bool hasStubble = true) : portrait_(900, 1000), painter_(portrait_) {
    painter_.paint(testing::freckles());
    if (hasStubble) painter_.paint(testing::stubble());
    clean_ = std::make_unique<TestFrame>(portrait_);
    painter_.paint(testing::blemishes());
  }

  TestFrame retouched(const FaceBeautyParam& level, const AdvancedDespotParam& advanced) {
    TestFrame frame(portrait_);
    frame.settings.advancedDespot.fill(advanced);
    frame.retouch(kDespotFeature, level);
    return frame;
  }

  // How much darker a mark is than the skin without it.
  int darkness(TestFrame& frame, PointF centre) {
    const int x = static_cast<int>(centre.x), y = static_cast<int>(centre.y);
    return plane(*clean_->image).row(y)[x] - plane(*frame.image).row(y)[x];
  }
  int blemishesIn(TestFrame& frame) {
    return static_cast<int>(std::ranges::count_if(testing::blemishes(), [&](const SkinMark& mark) {
      return std::abs(darkness(frame, painter_.centreOf(mark))) > 9;
    }));
  }
  // How much the luma has changed at most, far from all blemishes.
  int changeElsewhere(TestFrame& frame) {
    int largest = 0;
    for (int y = 0; y < frame.image->i32Height; ++y)
      for (int x = 0; x < frame.image->i32Width; ++x) {
        if (std::abs(frame.change(x, y)) <= largest) continue;
        const PointF pixel = {static_cast<float>(x), static_cast<float>(y)};
        const bool isFar = std::ranges::none_of(testing::blemishes(), [&](const SkinMark& mark) {
          return length(painter_.centreOf(mark) - pixel) < painter_.halfWidthOf(mark) + 10;
        });
        if (isFar) largest = std::abs(frame.change(x, y));
      }
    return largest;
  }

  Portrait& portrait() { return portrait_; }
  const MarkPainter& painter() const { return painter_; }

 private:
  Portrait portrait_;
  MarkPainter painter_;
  std::unique_ptr<TestFrame> clean_;
};

int changeAt(TestFrame& frame, PointF place) {
  return frame.change(static_cast<int>(place.x), static_cast<int>(place.y));
}

int changedPixels(TestFrame& frame, int left, int right) {
  int count = 0;
  for (int y = 0; y < frame.image->i32Height; ++y)
    for (int x = left; x < right; ++x) count += frame.change(x, y) != 0;
  return count;
}

TEST(Despot, removesBlemishesAndNothingElse) {
  Blemished face;
  TestFrame untouched(face.portrait());
  EXPECT_EQ(face.blemishesIn(untouched), 30);
  TestFrame frame = face.retouched(kFull, kKeepsAll);
  EXPECT_LE(face.blemishesIn(frame), 3);
  EXPECT_LE(face.changeElsewhere(frame), 20);
  // Nevi are blemishes too when nobody wants to keep them.
  TestFrame without = face.retouched(kFull, {});
  EXPECT_LE(face.blemishesIn(without), 3);
  for (int i = 0; i < 5; ++i) {
    EXPECT_NEAR(changeAt(frame, face.portrait().spots[i]), 0, 3) << i;
    EXPECT_GT(changeAt(without, face.portrait().spots[i]), 25) << i;
  }
}

// Or the face looks as if it wore a mask.
TEST(Despot, reachesTheFacesEdgeAndTheNeck) {
  Portrait portrait(900, 1000);
  const MarkPainter painter(portrait);
  std::vector<SkinMark> marks;
  for (const int contour : {2, 4, 13, 15}) {
    constexpr PointF kMiddle = {200, 236};
    marks.push_back({kMiddle + (kStandardFace[contour] - kMiddle) * 0.975f, 2, {150, 100, 80}});
  }
  for (const PointF neck : {PointF{170, 392}, {200, 400}, {230, 392}}) marks.push_back({neck, 2, {150, 100, 80}});
  painter.paint(marks);
  TestFrame frame(portrait);
  frame.settings.faces.fill(kFull);
  EXPECT_TRUE(frame.run(kDespotFeature).ok());
  for (const SkinMark& mark : marks)
    EXPECT_GT(changeAt(frame, painter.centreOf(mark)), 10) << mark.centre.x << ", " << mark.centre.y;
}

TEST(Despot, leavesPaleBlemishesAtLowerLevels) {
  Blemished face;
  int before = 31;
  for (const int level : {0, 50, 75, 100}) {
    TestFrame frame = face.retouched({.bEnableDespot = 1, .iDespotLevel = level}, {});
    const int left = face.blemishesIn(frame);
    EXPECT_LT(left, before) << level;
    before = left;
  }
}

// A face with 300 freckles and a mole.
struct Freckled {
  Freckled() : portrait(900, 1000), painter(portrait) {
    for (int i = 0; i < 300; ++i) {
      const float x = 100 + 7 * static_cast<float>(i % 10), y = 205 + 6 * static_cast<float>(i / 20);
      const bool isDark = i / 10 % 4 < 2;
      freckles.push_back({{i / 10 % 2 ? 400 - x : x, y}, 1.4f, isDark ? Colour{120, 80, 60} : Colour{180, 130, 105}});
    }
    painter.paint(freckles);
    painter.paint({&mole, 1});
  }
  struct Result {
    ptrdiff_t freckles;
    bool mole;
  };
  Result removedAt(int level, const AdvancedDespotParam& advanced) {
    TestFrame frame(portrait);
    frame.settings.faces.fill({.bEnableDespot = 1, .iDespotLevel = level});
    frame.settings.advancedDespot.fill(advanced);
    EXPECT_TRUE(frame.run(kDespotFeature).ok());
    const auto isGone = [&](const SkinMark& mark) { return changeAt(frame, painter.centreOf(mark)) > 10; };
    return {std::ranges::count_if(freckles, isGone), isGone(mole)};
  }

  Portrait portrait;
  const MarkPainter painter;
  std::vector<SkinMark> freckles;
  const SkinMark mole = {{200, 350}, 3, {90, 85, 85}};
};

TEST(Despot, aFreckledFaceKeepsAllFrecklesOrNone) {
  Freckled face;
  EXPECT_LT(face.removedAt(75, {}).freckles, 15);
  EXPECT_GT(face.removedAt(100, {}).freckles, 240);
}

TEST(Despot, ofFrecklesGoesByTheCallersOwnSwitchAtEveryLevel) {
  Freckled face;
  const AdvancedDespotParam removes = {.bEnAdvancedOption = 1, .bDespotDeBlacknevus = 1};
  for (const int level : {95, 99, 100}) {
    const auto [freckles, mole] = face.removedAt(level, removes);
    EXPECT_GT(freckles, 200) << level;
    EXPECT_TRUE(mole) << level;
  }
}

// It leaves large dark spots then, and is careful amid stubble.
TEST(Despot, removesMostBlemishesWhenItHurries) {
  int left[2];
  for (const bool hasStubble : {false, true}) {
    Blemished face(hasStubble);
    TestFrame frame = face.retouched(kFull, {.bEnAdvancedOption = 1, .bOptPerformance = 1});
    left[hasStubble] = face.blemishesIn(frame);
  }
  EXPECT_LE(left[0], 9);
  EXPECT_GT(left[1], left[0]);
}

TEST(Despot, staysOnTheSkin) {
  Portrait portrait(900, 1000);
  OwnedBlock leftHalf = testing::filledBlock(90, 100, 0);
  for (int y = 0; y < 100; ++y) std::fill_n(plane(*leftHalf).row(y), 45, 255);
  TestFrame frame(portrait);
  frame.settings.faces.fill(kFull);
  frame.skin = maskOf(*leftHalf);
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
  for (const bool keeps : {false, true}) {
    TestFrame frame(portrait);
    frame.settings.retouchedFaces = {.bEnable = 1, .nFace = 1};
    frame.settings.faces.fill(kFull);
    frame.settings.advancedDespot.fill(keeps ? kKeepsAll : AdvancedDespotParam{});
    EXPECT_TRUE(frame.run(kDespotFeature).ok());
    EXPECT_EQ(changedPixels(frame, 0, 900), 0);
    EXPECT_TRUE(frame.findings.removesBlackHeads);
    ASSERT_EQ(frame.findings.spots->pu8Data != nullptr, keeps);
    if (!keeps) continue;
    const Plane marks = plane(*frame.findings.spots);
    for (const PointF spot : portrait.spots)
      EXPECT_EQ(marks.row(static_cast<int>(spot.y))[static_cast<int>(spot.x)], 255) << spot.x << ", " << spot.y;
    int64_t marked = 0;
    for (int y = 0; y < marks.height; ++y) marked += std::count(marks.row(y), marks.row(y) + marks.width, 255);
    EXPECT_LT(marked, 900 * 1000 / 100);
  }
}

TEST(Despot, judgesEachFaceByItself) {
  Portrait pair(1000, 500, {{{250, 250}, 220}, {{750, 250}, 220}});
  const auto changes = [&](auto prepare) {
    TestFrame frame(pair);
    frame.settings.faces.fill(kFull);
    prepare(frame);
    EXPECT_TRUE(frame.run(kDespotFeature).ok());
    return std::pair(changedPixels(frame, 0, 500) > 100, changedPixels(frame, 500, 1000) > 100);
  };
  EXPECT_EQ(changes([](TestFrame&) {}), std::pair(true, true));
  EXPECT_EQ(changes([](TestFrame& frame) { frame.settings.faces[0].bEnableDespot = 0; }), std::pair(false, true));
  EXPECT_EQ(changes([](TestFrame& frame) { frame.faces[0].confidences.items.fill(0.05f); }), std::pair(false, true));
  EXPECT_EQ(changes([](TestFrame& frame) { frame.faces[1].landmarks = 0; }), std::pair(true, false));
}

TEST(Despot, facesOfEveryKindAreSafe) {
  for (Portrait& portrait : testing::facesOfEveryKind(2))
    for (const int fast : {0, 1}) {
      TestFrame frame(portrait);
      frame.settings.faces.fill(kFull);
      frame.settings.advancedDespot.fill(kKeepsAll);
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
