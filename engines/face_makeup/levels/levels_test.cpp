// What makes makeup weaker, and on which features.
#include "engines/face_makeup/levels/levels.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::Portrait;
using P = MakeupParam;
using Level = int32_t P::*;

// Sliders at 100 make a fitted level read as the percentage that is left.
constexpr MakeupParam kAll = {500, 100, 100, 100, 100, 100, 100, 100, 100, {}, 100, 100, 100, 100, 100, 100};

// Leaves room for one step of rounding, since expectOnly cuts off fractions and the fitted levels
// may round otherwise.
MATCHER(IsNear, "") { return std::abs(std::get<0>(arg) - std::get<1>(arg)) <= 1; }

// A frame with the faces of a portrait, which a test bends before it asks for levels. The
// constructor fills the frame from the picture, and every face gets the same wishes and no word
// about its mouth.
struct Scene {
  explicit Scene(Portrait& portrait, bool isVideo = false) : image(portrait.nv21()) {
    frame = {.image = *image, .isVideo = isVideo, .skin = {}, .lightKinds = {}, .hasLipStatus = true, .faces = {}};
    const VOUTLINES outlines = portrait.outlines();
    for (const Face& face : facesOf(&outlines)) frame.faces.push_back({.face = face, .wishes = kAll, .openMouth = {}});
  }

  Face& face() { return frame.faces[0].face; }
  // Starts with new MakeupLevels at each call, so that no earlier frame has a say. Unless
  // withLight is set, no light is measured and the face alone makes the difference.
  MakeupLevelRecord levels(bool withLight = false) const {
    MakeupLevels levels;
    if (withLight) levels.lookAtLight(frame);
    return levels.fit(frame)[0].levels;
  }
  // Replaces each luma by what the function returns, which has to stay within 0 to 255. The
  // picture keeps the change, so a second call would put its light on top of the first; the tests
  // take a new Scene for each light.
  MakeupLevelRecord levelsInLight(const std::function<int(int luma, int x, int y)>& light) {
    const Plane pixels = plane(*image);
    for (int y = 0; y < pixels.height; ++y)
      for (int x = 0; x < pixels.width; ++x) pixels.row(y)[x] = static_cast<uint8_t>(light(pixels.row(y)[x], x, y));
    return levels(true);
  }

  testing::GuardedImage image;
  MakeupFrame frame;
};

// One expected difference: side 0 is the left one, and a percentage of 0 means that the level is
// gone.
struct Change {
  int side;
  Level level;
  int percent;  // of what there was
};
const std::vector<Change> onBothSides(std::initializer_list<Level> levels, int percent) {
  std::vector<Change> changes;
  for (const Level level : levels) changes.insert(changes.end(), {{0, level, percent}, {1, level, percent}});
  return changes;
}

// Applies the changes to a copy of the levels before and compares all levels of both sides, so
// that a level which changes without being listed fails as well. Two changes of the same level
// multiply: 50 and 50 per cent leave 25.
void expectOnly(const std::vector<Change>& changes, const MakeupLevelRecord& before, const MakeupLevelRecord& after) {
  MakeupLevelRecord expected = before;
  for (const auto& [side, level, percent] : changes) {
    MakeupParam& levels = side == 0 ? expected.left : expected.right;
    levels.*level = levels.*level * percent / 100;
  }
  using Levels = std::array<int32_t, 2 * MAKEUP_LEVELS>;
  // The cast reads both sides as one row of numbers; it compiles only while the record is exactly
  // that large, with nothing but levels in it.
  EXPECT_THAT(std::bit_cast<Levels>(after), ::testing::Pointwise(IsNear(), std::bit_cast<Levels>(expected)));
}

TEST(MakeupLevels, EachReasonWeakensWhatItConcerns) {
  Portrait portrait(600, 660);
  // Lays points 40 to 44 of the upper lid and 46 to 50 of the lower one on the height of corner
  // 39, which leaves an opening of 0.
  const auto closeLeftEye = [](Face& face) {
    for (int i = 1; i < 6; ++i) face.points[39 + i].y = face.points[51 - i].y = face.points[39].y;
  };
  // Puts a rim of 12 points around each eye, with one label per eye. Points 0 to 6 run along the
  // top from 10 pixels before the corner to 50 behind it, and 7 to 11 come back 60 pixels lower. A
  // rimHeight of 40 keeps the top clear of the lid, while 5 lets it run through.
  const auto wears = [](std::vector<int32_t> labels, int rimHeight) {
    return [=](Face& face) {
      face.glasses.labels.assign(labels);
      std::vector<OutlinePoint> rims;
      for (const int corner : {39, 51})
        for (int i = 0; i < 12; ++i)
          rims.push_back({face.points[corner].x - 10 + 10 * std::min(i, 12 - i),
                          face.points[corner].y - rimHeight + (i > 6 ? 60 : 0)});
      face.glasses.points.assign(rims);
    };
  };
  struct Case {
    const char* name;
    std::function<void(Face&)> happens;
    std::vector<Change> changes;
  };
  const Case cases[] = {
      {"closed eye",
       closeLeftEye,
       {{0, &P::iEyelash, 0},
        {0, &P::iEyeline, 30},
        {0, &P::iIris, 0},
        {0, &P::iEyelight, 0},
        {0, &P::iEyeBrighten, 0}}},
      {"lids over most of an iris",
       [](Face& face) {
         // Makes the iris 2.5 times as wide as the eye is open: with an opening of 20 its edges
         // lie 25 to each side of the pupil, and 20 of 50 show. Nothing may change even then.
         const int opening = face.points[48].y - face.points[42].y;
         face.points[kLeftIris.first].x = face.points[kLeftPupil].x - 5 * opening / 4;
         face.points[kLeftIris.first + 2].x = face.points[kLeftPupil].x + 5 * opening / 4;
       },
       {}},
      {"eye seen from its corner, open by 0.21 of twice its wider half",
       [](Face& face) {
         // The mean of the twelve points serves as the middle of the eye. With a half of 30 the
         // lids come to lie 13 pixels apart, which over a width of 60 is about 0.21: more than the
         // 0.15 of a closed eye, yet little enough to halve what lies on the iris.
         float middle = 0;
         for (int i = 39; i < 51; ++i) middle += static_cast<float>(face.points[i].x) / 12;
         const float half = static_cast<float>(face.points[39].x) - middle;
         face.points[48].y = face.points[42].y + static_cast<int>(std::lround(0.42f * std::abs(half)));
       },
       {{0, &P::iIris, 50}, {0, &P::iEyelight, 50}}},
      {"corner of an eye as high as its lid", [](Face& face) { face.points[39].y = face.points[40].y; },
       onBothSides({&P::iEyeline}, 30)},
      {"corner a little lower",
       [](Face& face) { face.points[39].y = face.points[40].y + (face.points[50].y - face.points[40].y) / 4; },
       {}},
      {"dark lens",
       wears({0, 2}, 40),
       {{1, &P::iEyelash, 0},
        {1, &P::iEyelash3D, 0},
        {1, &P::iEyeline, 0},
        {1, &P::iEyeshadow, 0},
        {1, &P::iIris, 0},
        {1, &P::iEyelight, 0},
        {1, &P::iBling, 0},
        {1, &P::iEyeBrighten, 0}}},
      {"clear lenses", wears({1, 1}, 40), {}},
      {"rim across the lid", wears({1, 0}, 5), onBothSides({&P::iEyelash, &P::iEyelash3D, &P::iEyeline}, 0)},
      {"mouth beside the face",
       [](Face& face) { face.points[87].x = 0; },
       {{0, &P::iBlush, 0}, {0, &P::iFaceshadow, 0}}},
      {"doubtful mouth",
       [](Face& face) { face.confidences[kLipsPart] = 0.5f; },
       {{0, &P::iLip, 50}, {1, &P::iLip, 50}, {0, &P::iLightLip3D, 50}, {1, &P::iBlush, 50}}},
  };
  // Measured once on the untouched portrait; each case bends a scene of its own, so that none
  // inherits the changes of another.
  const MakeupLevelRecord before = Scene(portrait).levels();
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    Scene scene(portrait);
    test.happens(scene.face());
    expectOnly(test.changes, before, scene.levels());
  }
}

TEST(MakeupLevels, SmallFacesHaveFewerLinesAndEvenFewerInGroups) {
  const auto lashesOf = [](std::vector<testing::FacePlace> places) {
    Portrait portrait(1200, 800, places);
    return Scene(portrait).levels().left.iEyelash;
  };
  // Both pictures hold the same face at the same size and place, so that only the company of the
  // second one can make the difference.
  const int alone = lashesOf({{{300, 400}, 120}}), inGroup = lashesOf({{{300, 400}, 120}, {{900, 400}, 120}});
  EXPECT_GT(lashesOf({{{300, 400}, 400}}), 90);
  EXPECT_GT(alone, 30);
  EXPECT_LT(alone, 60);
  EXPECT_LT(inGroup, alone / 2);
}

TEST(MakeupLevels, FollowTheLightAndNotTheSkin) {
  Portrait portrait(600, 660);
  // Tells whether a mask of the portrait covers a pixel by more than half.
  const auto in = [](const OwnedBlock& mask, int x, int y) { return plane(*mask).row(y)[x] > 128; };
  const MakeupLevelRecord before = Scene(portrait).levels(true);

  // Dark skin, with eyes and what shines as bright as ever.
  const MakeupLevelRecord dark = Scene(portrait).levelsInLight(
      [&](int luma, int x, int y) { return in(portrait.skin, x, y) && (x + y) % 16 != 0 ? luma * 2 / 5 : luma; });
  // Here the whole picture loses two thirds of its luma, eyes and highlights included, which has
  // to count as bad light, whereas dark skin alone may cost at most 5.
  const MakeupLevelRecord dim = Scene(portrait).levelsInLight([](int luma, int, int) { return luma / 3; });
  for (const Level level : {&P::iBlush, &P::iLip, &P::iEyeline, &P::iFaceshadow}) {
    EXPECT_GE(dark.left.*level, before.left.*level - 5);
    EXPECT_LT(dim.left.*level, before.left.*level * 3 / 4);
  }
  // Eyes that are paler than they should be weaken all but their brightening.
  const MakeupLevelRecord pale = Scene(portrait).levelsInLight(
      [&](int luma, int x, int y) { return in(portrait.eyes, x, y) ? std::clamp(luma, 110, 190) : luma; });
  // Clamping to at least 110 leaves nothing dark in the eyes. The levels are then expected at
  // exactly 50, not merely lower.
  for (const Level level : {&P::iBlush, &P::iLip, &P::iEyeline, &P::iEyeshadow, &P::iEyebrow, &P::iIris})
    EXPECT_EQ(pale.left.*level, 50);
  EXPECT_EQ(pale.left.iEyeBrighten, before.left.iEyeBrighten);
}

TEST(MakeupLevels, OnAHalfTurnedFaceLoseWhatLiesOnTheIrises) {
  Portrait portrait(600, 660);
  Scene scene(portrait);
  const OutlinePoint cheek = scene.face().points[3], nose = scene.face().points[64];
  // Moves the nose to a third of its distance from the cheek: between 100 and 300 it lands at 166.
  // That narrows one half of the face and widens the other.
  scene.face().points[64] = {cheek.x + (nose.x - cheek.x) / 3, cheek.y + (nose.y - cheek.y) / 3};
  const MakeupLevelRecord levels = scene.levels();
  EXPECT_GT(levels.left.iEyelash, 90);
  EXPECT_LT(levels.left.iBlush, 90);
  EXPECT_LT(levels.left.iIris, 50);
}

TEST(MakeupLevels, FollowTheBackgroundAboveTheChin) {
  Portrait portrait(600, 660);
  const int chin = Scene(portrait).face().points[kChin].y;
  const MakeupLevelRecord before = Scene(portrait).levels(true);
  // Paints only the background, on one side of the chin's height, and leaves the person as it was.
  // The same brightness can so be tried above and below.
  const auto levelsWith = [&](bool isAbove, int luma) {
    return Scene(portrait).levelsInLight([&](int old, int x, int y) {
      return plane(*portrait.person).row(y)[x] < 128 && (y < chin) == isAbove ? luma : old;
    });
  };
  const MakeupLevelRecord bright = levelsWith(true, 254);
  EXPECT_NEAR(bright.left.iEyelash, 60, 1);
  // Lips may already be weaker than 78 in the plain portrait, and a bright background must not
  // raise them.
  EXPECT_EQ(bright.left.iLip, std::min(78, before.left.iLip));
  EXPECT_EQ(levelsWith(false, 254).left.iEyelash, before.left.iEyelash);
}

TEST(MakeupLevels, FollowTheLightOnEachSide) {
  Portrait portrait(600, 660);
  // The portrait is 600 wide, so the shadow ends in its middle. Irises go by their own side, while
  // lashes have to stay equal on both.
  const MakeupLevelRecord levels =
      Scene(portrait).levelsInLight([](int luma, int x, int) { return x < 300 ? luma / 3 : luma; });
  EXPECT_LT(levels.left.iIris, levels.right.iIris - 15);
  EXPECT_EQ(levels.left.iEyelash, levels.right.iEyelash);
}

TEST(MakeupLevels, AFaceThatIsCutLosesWhatIsBesideTheFrame) {
  Portrait portrait(600, 660);
  const MakeupLevelRecord before = Scene(portrait).levels();
  Scene scene(portrait);
  // Brings point 57, the outer corner of the right eye, onto the last column of the frame, where
  // the right eye counts as cut.
  const int move = 599 - scene.face().points[57].x;
  for (OutlinePoint& point : scene.face().points) point.x += move;
  const MakeupLevelRecord right = scene.levels();
  EXPECT_EQ(right.right.iEyeshadow, 0);
  EXPECT_EQ(right.left.iEyeshadow, before.left.iEyeshadow);
  // Takes point 57 from 599 to -1, so that the eyes lie beyond the left border.
  for (OutlinePoint& point : scene.face().points) point.x -= 600;
  const MakeupLevelRecord left = scene.levels();
  EXPECT_EQ(left.left.iEyeshadow, 0);
  EXPECT_EQ(left.left.iBlush, 0);
  // Blush goes by the nose below the eyes.
  int nose = 600;
  for (int i = 64; i < 74; ++i) nose = std::min(nose, scene.face().points[i].x);
  for (OutlinePoint& point : scene.face().points) point.x += 45 - nose;  // 2.4 of 32
  EXPECT_NEAR(scene.levels().left.iBlush, 50, 1);
  scene.frame.hasLipStatus = false;
  // At the same place, eyeshadow has to survive for callers without a lip status.
  EXPECT_GT(scene.levels().left.iEyeshadow, 80);
}

TEST(MakeupLevels, LeaveOutAnEyeThatLiesBesideThePerson) {
  Portrait portrait(600, 660);
  const MakeupLevelRecord before = Scene(portrait).levels();
  Scene scene(portrait);
  std::vector<uint8_t> person(60 * 66, 255);
  // A mask at a tenth of the frame's size on which 0 means person. At first it holds only 255, so
  // the person is nowhere.
  scene.frame.people = {.samples = {person.data(), 60, 66, 60}, .subject = 0};
  expectOnly({}, before, scene.levels());  // it can't be seen anywhere
  // The frame's mask points into this vector, so filling columns 30 to 59 puts the person into the
  // right half at once. The left eye now lies outside.
  for (int y = 0; y < 66; ++y) std::fill_n(&person[60 * y + 30], 30, 0);
  const MakeupLevelRecord levels = scene.levels();
  for (const Level level : {&P::iEyebrow, &P::iEyelash, &P::iEyelash3D, &P::iEyeline, &P::iEyeshadow, &P::iEyelight}) {
    EXPECT_EQ(levels.left.*level, 0);
    EXPECT_EQ(levels.right.*level, before.right.*level);
  }
}

TEST(MakeupLevels, ReachLipsThatAreCutByTheFrame) {
  Portrait portrait(600, 660);
  Scene scene(portrait);
  std::vector<uint8_t> mask(20 * 10, 255);
  // The first area sticks out at the left and the bottom, the second at the right and the top, and
  // the third lies wholly outside, where no pixel can be read. All have to give a luma that
  // renderers can use.
  for (const VRECT area : {VRECT{-50, 640, 60, 700}, VRECT{580, -20, 660, 30}, VRECT{700, 700, 800, 800}}) {
    scene.face().lips = {.samples = {mask.data(), 20, 10, 20}, .area = area, .subject = 255};
    MakeupLevels levels;
    levels.lookAtLight(scene.frame);
    const int luma = levels.fit(scene.frame)[0].lipLuma;
    EXPECT_GE(luma, 140);
    EXPECT_LE(luma, 200);
  }
}

TEST(MakeupLevels, HairlineIsWhereTheSkinEnds) {
  Portrait portrait(600, 660);
  Scene scene(portrait);
  const auto at = [&](int a, int b) { return (scene.face().points[a].y + scene.face().points[b].y) / 2; };
  // The same measure as in hairlineScale, but taken from heights alone, which will do as the
  // portrait stands upright.
  const int brows = at(21, 32), nose = at(68, 69) - brows;
  // Masks come in both polarities, so skin is tried as 0 and as 255.
  for (const uint8_t onSkin : {0, 255}) {
    const auto hairlineFor = [&](float height) {
      std::vector<uint8_t> skin(300 * 330, static_cast<uint8_t>(255 - onSkin));
      // Negative heights lead up, and the half is for the mask's scale: with brows at 250 and a
      // nose 100 below, -0.65 gives 185 and so row 92. Skin fills the mask from there down.
      const auto end = static_cast<int>(static_cast<float>(brows) + height * static_cast<float>(nose)) / 2;
      std::fill(skin.begin() + std::ptrdiff_t{300} * end, skin.end(), onSkin);
      scene.frame.skin = {.samples = {skin.data(), 300, 330, 300}, .subject = onSkin};
      return MakeupLevels().fit(scene.frame)[0].hairline;
    };
    EXPECT_FLOAT_EQ(hairlineFor(-0.5f), kUsualHairline);  // hair over the forehead
    EXPECT_NEAR(hairlineFor(-0.65f), 0.65f, 0.03f);
    EXPECT_NEAR(hairlineFor(-1.0f), 1.0f, 0.03f);
  }
}

TEST(MakeupLevels, AMouthIsOpenForCallersWhoLookAtItEarlierThanForOthers) {
  Portrait portrait(600, 660);
  Scene photo(portrait), video(portrait, true);
  MakeupLevels levels;
  // Sets the gap between points 89 and 93 and keeps both lips 20 thick, so that the two measures
  // of a gap differ. With a half of 50, a slight gap of 0.06 is 3 pixels, but only 0.15 of a lip.
  const auto isOpen = [&](Scene& scene, float gap) {  // as a share of half the mouth's width
    auto& points = scene.face().points;
    const auto half = static_cast<float>(std::max(points[78].x - points[75].x, points[81].x - points[78].x));
    constexpr int kFullLip = 20;
    points[93].y = points[89].y + static_cast<int>(std::lround(gap * half));
    points[78].y = points[89].y - kFullLip;
    points[84].y = points[93].y + kFullLip;
    return levels.fit(scene.frame)[0].hasOpenMouth;
  };
  constexpr float kClosed = 0, kSlight = 0.06f, kWide = 0.5f;
  EXPECT_FALSE(isOpen(photo, kClosed));
  EXPECT_TRUE(isOpen(photo, kSlight));
  photo.frame.hasLipStatus = false;
  EXPECT_FALSE(isOpen(photo, kSlight));
  EXPECT_TRUE(isOpen(photo, kWide));

  // Of a video, the caller's word counts, or most of the last five frames.
  video.frame.faces[0].openMouth = false;
  EXPECT_FALSE(isOpen(video, kWide));
  video.frame.faces[0].openMouth = {};
  // Fills the last five frames with a slight gap, which pushes out the wide one from before.
  for (int i = 0; i < 5; ++i) isOpen(video, kSlight);
  const FittedMakeup slight = levels.fit(video.frame)[0];
  EXPECT_TRUE(slight.hasOpenMouth);
  EXPECT_FALSE(slight.isMouthBare) << "the lips' artwork covers a line between them";
  video.frame.hasLipStatus = false;
  // Five closed frames leave nothing of the open ones, so the count below starts from none.
  for (int i = 0; i < 5; ++i) isOpen(video, kClosed);
  EXPECT_FALSE(isOpen(video, kWide));
  EXPECT_FALSE(isOpen(video, kWide));
  // The third wide frame makes three of five, the first majority.
  EXPECT_TRUE(isOpen(video, kWide));
}

TEST(MakeupLevels, AMouthIsHiddenOnceTheFinderHasLostItForAWhile) {
  Portrait portrait(600, 660);
  Scene scene(portrait, true);
  MakeupLevels levels;
  const auto isHidden = [&](float confidence) {
    scene.face().confidences[kLipsPart] = confidence;
    return levels.fit(scene.frame)[0].isMouthHidden;
  };
  for (int i = 0; i < 10; ++i) EXPECT_FALSE(isHidden(1));
  // Six doubtful frames are still forgiven; the seventh in a row hides the mouth.
  for (int i = 0; i < 6; ++i) EXPECT_FALSE(isHidden(0.5f));
  EXPECT_TRUE(isHidden(0.5f));
}

TEST(MakeupLevels, OfAVideoFollowItsLightNowAndThen) {
  Portrait portrait(600, 660);
  Scene scene(portrait, true);
  MakeupLevels levels;
  std::vector<int> blush;
  for (int frame = 0; frame < 4; ++frame) {
    levels.lookAtLight(scene.frame);
    blush.push_back(levels.fit(scene.frame)[0].levels.left.iBlush);
    // Darkens the picture after the first measurement. Frames 1 and 2 still go by the old light,
    // and frame 3 is the first to see the new one.
    if (frame == 0) fillPlane(plane(*scene.image), 40);
  }
  EXPECT_EQ(blush[2], blush[0]);
  EXPECT_LT(blush[3], blush[0]);
}

TEST(MakeupLevels, OfAVideoChangeSmoothly) {
  Portrait portrait(600, 660);
  Scene scene(portrait, true);
  MakeupLevels levels;
  // Every call is one more frame of the video, so calls can't be added, dropped or swapped without
  // shifting the levels that follow.
  const auto blush = [&] { return levels.fit(scene.frame)[0].levels.left.iBlush; };
  const auto play = [&](int frames) {
    for (int i = 0; i < frames; ++i) blush();
  };
  const Face clear = scene.face();
  const int whole = blush();
  play(2);
  // Turned to the side: down by three a frame.
  scene.face().points[64] = scene.face().points[3];
  const int first = blush(), second = blush();
  EXPECT_EQ(first, whole - 3);
  EXPECT_EQ(second, whole - 6);
  // Somebody moves the slider.
  scene.frame.faces[0].wishes.iBlush = 80;
  // A new wish shows in the same frame, with a drop of more than 10 instead of 3, and then holds
  // still.
  const int turned = blush();
  EXPECT_LT(turned, second - 10);
  EXPECT_EQ(blush(), turned);
  // Gone for a moment, and back with its own level at once; then a cut to another picture.
  scene.frame.faces[0].wishes.iBlush = 100;
  play(10);
  const MakeupSubject aside = scene.frame.faces[0];
  // An empty subject has no irises, which ends the history of this face. When it comes back, it
  // has nothing to climb from and starts at its full level.
  scene.frame.faces[0] = {};
  play(1);
  scene.frame.faces[0] = {.face = clear, .wishes = kAll, .openMouth = {}};
  EXPECT_EQ(blush(), whole);
  play(10);
  scene.frame.faces[0] = aside;
  // A jump of 100 pixels between two frames counts as a cut, so the level falls at once; the jump
  // back below restores it just as fast.
  for (OutlinePoint& point : scene.face().points) point.y += 100;
  EXPECT_LT(blush(), whole - 10);
  scene.face() = clear;
  EXPECT_EQ(blush(), whole);
  // The finder loses a part: faster, also on the way back.
  play(10);
  scene.face().confidences[1] = 0.4f;
  // Five times the usual step of 3. On the way back, one frame has to regain more than 5.
  EXPECT_EQ(blush(), whole - 15);
  scene.face().confidences[1] = 1;
  EXPECT_GT(blush(), whole - 10);
}

}  // namespace
}  // namespace kelo
