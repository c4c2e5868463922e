// What makes makeup weaker, and on which features.
#include "engines/face_makeup/levels/makeup_fitter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::Portrait;

// Blush, like most of the other wishes, starts at 100, and the video test returns to that value
// after moving the slider to 80.
constexpr MakeupParam kAll = {500, 100, 100, 100, 100, 100, 100, 100, 100, {}, 100, 100, 100, 100, 100, 100};

// Pointwise hands over each pair as a tuple. A difference of one is allowed because expectLoss
// rounds down in its integer division, where the fitter may round otherwise.
MATCHER(IsNear, "") { return std::abs(std::get<0>(arg) - std::get<1>(arg)) <= 1; }

// A portrait's picture with a frame around it. The frame looks at the same pixels as the image
// member, so what levelsInLight writes there is what the fitter measures.
struct Scene {
  explicit Scene(Portrait& portrait, bool isVideo = false) : image(portrait.nv21()) {
    frame = {.image = *image, .isVideo = isVideo, .skin = {}, .lightKinds = {}, .hasLipStatus = true, .faces = {}};
    const VOUTLINES outlines = portrait.outlines();
    for (const Face& face : facesOf(&outlines)) frame.faces.push_back({.face = face, .wishes = kAll, .openMouth = {}});
  }

  Face& face() { return frame.faces[0].face; }
  // A new fitter for each call keeps the histories and the light of earlier calls out of the
  // result. Without withLight it stays with its usual light.
  MakeupLevels levels(bool withLight = false) const {
    MakeupFitter fitter;
    if (withLight) fitter.lookAtLight(frame);
    return fitter.fit(frame)[0].levels;
  }
  // Puts each luma value through the function in place and then measures. The picture keeps its
  // new light, so the tests call this on a new Scene each time.
  MakeupLevels levelsInLight(const std::function<int(int luma, int x, int y)>& light) {
    const Plane pixels = plane(*image);
    for (int y = 0; y < pixels.height; ++y)
      for (int x = 0; x < pixels.width; ++x) pixels.row(y)[x] = static_cast<uint8_t>(light(pixels.row(y)[x], x, y));
    return levels(true);
  }

  testing::GuardedImage image;
  MakeupFrame frame;
};

// The loss is in percent of what there was.
void expectLoss(const MakeupLevels& loss, const MakeupLevels& before, const MakeupLevels& after) {
  using All = std::array<int32_t, sizeof(MakeupLevels) / sizeof(int32_t)>;
  // Levels are taken as a plain row of int32_t, so MakeupLevels must hold nothing else. A level of
  // 95 with a loss of 70 becomes 95 * 30 / 100 = 28, rounded down.
  All expected = std::bit_cast<All>(before);
  for (size_t i = 0; i < expected.size(); ++i) expected[i] = expected[i] * (100 - std::bit_cast<All>(loss)[i]) / 100;
  EXPECT_THAT(std::bit_cast<All>(after), ::testing::Pointwise(IsNear(), expected));
}

// Each case changes one thing about a face and names the loss that follows. Since all levels are
// compared, a case also fails when something weakens that it doesn't name.
TEST(MakeupLevels, EachReasonWeakensWhatItConcerns) {
  Portrait portrait(600, 660);
  // Closes the eye by putting the points of both lids at the height of its first point: with i
  // from 1 to 5, one goes up from the start of the range, the other down from its end.
  const auto closeLeftEye = [](Face& face) {
    for (int i = 1; i < 6; ++i)
      face.points[kLeftEye.first + i].y = face.points[kLeftEye.end - i].y = face.points[kLeftEye.first].y;
  };
  // Labels go by eye, left first; in these cases 2 is a dark lens and 1 a clear one. Each lens
  // gets twelve points, from 10 left of the eye's first point to 50 right of it: seven along the
  // top and five along a bottom that is 60 lower. A rimHeight of 40 puts the top well above the
  // eye, one of 5 puts it across the lid.
  const auto wears = [](std::vector<int32_t> labels, int rimHeight) {
    return [=](Face& face) {
      face.glasses.labels.assign(labels);
      std::vector<Pixel> rims;
      for (const int corner : {39, 51})
        for (int i = 0; i < 12; ++i)
          rims.push_back({face.points[corner].x - 10 + 10 * std::min(i, 12 - i),
                          face.points[corner].y - rimHeight + (i > 6 ? 60 : 0)});
      face.glasses.points.assign(rims);
    };
  };
  // A loss that a case leaves out is 0, so empty braces mean that nothing may change. Pairs hold
  // the left eye first.
  struct Case {
    const char* name;
    std::function<void(Face&)> happens;
    MakeupLevels loss;
  };
  const Case cases[] = {
      {"closed eye",
       closeLeftEye,
       {.eyelines = {70, 0}, .lashes = {100, 0}, .eyelights = {100, 0}, .irises = {100, 0}, .brightEyes = {100, 0}}},
      {"lids over most of an iris",
       [](Face& face) {
         // With an opening of 20 the iris reaches 25 to each side of the pupil. It is then 50 wide
         // with 20 of it open, and still nothing may be lost.
         const int opening = face.points[kLowerLids[0]].y - face.points[kUpperLids[0]].y;
         face.points[kLeftIris.first].x = face.points[kLeftPupil].x - 5 * opening / 4;
         face.points[kLeftIris.first + 2].x = face.points[kLeftPupil].x + 5 * opening / 4;
       },
       {}},
      {"eye seen from its corner, open by 0.21 of twice its wider half",
       [](Face& face) {
         // The half is measured from the mean of the eye's twelve points to its outer corner. If
         // it is 50, the lids open by 0.42 * 50 = 21, which is 0.21 of 100.
         float middle = 0;
         for (int i = 39; i < 51; ++i) middle += static_cast<float>(face.points[i].x) / 12;
         const float half = static_cast<float>(face.points[kOuterEyeCorners[0]].x) - middle;
         face.points[kLowerLids[0]].y =
             face.points[kUpperLids[0]].y + static_cast<int>(std::lround(0.42f * std::abs(half)));
       },
       {.eyelights = {50, 0}, .irises = {50, 0}}},
      {"corner of an eye as high as its lid",
       [](Face& face) { face.points[kOuterEyeCorners[0]].y = face.points[40].y; },
       {.eyelines = {70, 70}}},
      {"corner a little lower",
       [](Face& face) {
         // With point 40 at 200 and point 50 at 220, the corner goes to 205. That quarter of the
         // way is enough to keep the eyelines, while a corner level with point 40 costs them 70
         // percent on both eyes.
         face.points[kOuterEyeCorners[0]].y = face.points[40].y + (face.points[50].y - face.points[40].y) / 4;
       },
       {}},
      {"dark lens",
       wears({0, 2}, 40),
       {.eyelines = {0, 100},
        .lashes = {0, 100},
        .eyeshadow = {0, 100},
        .eyelights = {0, 100},
        .irises = {0, 100},
        .glitter = {0, 100},
        .lashes3D = {0, 100},
        .brightEyes = {0, 100}}},
      {"dark lenses that nobody saw",
       [](Face& face) {
         face.glasses.labels.assign({{2, 2}});
         // All points at zero stand for glasses that were not found, so the two labels for dark
         // lenses must not count.
         face.glasses.points.assign(std::array<Pixel, 24>());
       },
       {}},
      {"clear lenses", wears({1, 1}, 40), {}},
      {"rim across the lid", wears({1, 0}, 5), {.eyelines = {100, 100}, .lashes = {100, 100}, .lashes3D = {100, 100}}},
      {"mouth beside the face", [](Face& face) { face.points[kGapCorners[0]].x = 0; }, {.blush = 100, .contour = 100}},
      {"doubtful mouth",
       [](Face& face) { face.confidences[kLipsPart] = 0.5f; },
       {.tintedLips = 50, .coveredLips = 50, .lipGlitter = 50, .lipLight = 50}},
  };
  const MakeupLevels before = Scene(portrait).levels();
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    // A new Scene for each case, since the case changes its face for good.
    Scene scene(portrait);
    test.happens(scene.face());
    expectLoss(test.loss, before, scene.levels());
  }
}

TEST(MakeupLevels, OfLightOnLidsFollowTheirEyes) {
  constexpr int32_t kLids = 1;
  Portrait portrait(600, 660);
  for (const int family : {0, 1}) {
    Scene scene(portrait);
    // Just this family's light is put on the lids. The other keeps the kind that Scene gave it, so
    // the dark lens must not touch it.
    scene.frame.lightKinds[family] = kLids;
    scene.face().glasses.labels.assign({{0, 2}});  // a dark lens on the right
    // One point off zero makes these glasses count; with all points at zero their labels would be
    // ignored.
    scene.face().glasses.points.add({1, 1});
    const MakeupLevels levels = scene.levels();
    const MakeupLevels::Pair light[] = {levels.light, levels.physicalLight};
    EXPECT_GT(light[family][0], 90);
    EXPECT_EQ(light[family][1], 0);
    EXPECT_GT(std::ranges::min(light[1 - family]), 90) << "the other family's lies on the whole face";
  }
}

TEST(MakeupLevels, SmallFacesHaveLessAndEvenFewerLinesInGroups) {
  const auto levelsOf = [](std::vector<testing::FacePlace> places) {
    Portrait portrait(1200, 800, places);
    return Scene(portrait).levels();
  };
  // The first face has the same place and size in both pictures. What the lashes lose beyond that
  // comes from the second face alone.
  const MakeupLevels alone = levelsOf({{{300, 400}, 120}}), inGroup = levelsOf({{{300, 400}, 120}, {{900, 400}, 120}});
  EXPECT_GT(levelsOf({{{300, 400}, 400}}).lashes[0], 90);
  EXPECT_GT(alone.lashes[0], 30);
  EXPECT_LT(alone.lashes[0], 60);
  EXPECT_LT(inGroup.lashes[0], alone.lashes[0] / 2);
  // Lashes suffer more from a small face than these do: at a size of 120 they fall below 60, while
  // these stay near 63.
  for (const int level : {alone.brows[0], alone.eyeshadow[0], alone.blush, alone.contour, alone.tintedLips})
    EXPECT_NEAR(level, 63, 2);
}

TEST(MakeupLevels, FollowTheLightAndNotTheSkin) {
  Portrait portrait(600, 660);
  // The masks are read at the picture's own coordinates, so they must be as large as the picture.
  const auto in = [](const OwnedBlock& mask, int x, int y) { return plane(*mask).row(y)[x] > 128; };
  const MakeupLevels before = Scene(portrait).levels(true);

  // Dark skin, with eyes and what shines as bright as ever.
  const MakeupLevels dark = Scene(portrait).levelsInLight(
      [&](int luma, int x, int y) { return in(portrait.skin, x, y) && (x + y) % 16 != 0 ? luma * 2 / 5 : luma; });
  // Here everything gets darker, eyes and highlights included: 150 becomes 50. That is dim light,
  // and makeup has to follow it, whereas darkened skin alone may cost at most 5.
  const MakeupLevels dim = Scene(portrait).levelsInLight([](int luma, int, int) { return luma / 3; });
  const auto some = [](const MakeupLevels& levels) {
    return std::array{levels.blush, levels.tintedLips, levels.eyelines[0], levels.contour};
  };
  // The expected numbers stand in the order in which some() lists the levels: blush, lips,
  // eyelines, contour.
  for (size_t i = 0; i < some(before).size(); ++i) {
    EXPECT_GE(some(dark)[i], some(before)[i] - 5);
    EXPECT_NEAR(some(dim)[i], (std::array{32, 57, 37, 21}[i]), 2) << i;
  }
  // Eyes that are paler than they should be weaken all but their brightening.
  const MakeupLevels pale = Scene(portrait).levelsInLight(
      [&](int luma, int x, int y) { return in(portrait.eyes, x, y) ? std::clamp(luma, 110, 190) : luma; });
  for (const int level :
       {pale.blush, pale.tintedLips, pale.eyelines[0], pale.eyeshadow[0], pale.brows[0], pale.irises[0]})
    EXPECT_EQ(level, 50);
  EXPECT_EQ(pale.brightEyes, before.brightEyes);
}

TEST(MakeupLevels, OnAHalfTurnedFaceLoseWhatLiesOnTheIrises) {
  Portrait portrait(600, 660);
  Scene scene(portrait);
  const Pixel cheek = scene.face().points[kCheekEdges[0]], nose = scene.face().points[kUpperNose[0]];
  // Moves the nose point to a third of its distance from the cheek's edge: with the cheek at 100
  // and the nose at 250 it lands on 150. One side of the face is then much narrower, as on a
  // turned head.
  scene.face().points[kUpperNose[0]] = {cheek.x + (nose.x - cheek.x) / 3, cheek.y + (nose.y - cheek.y) / 3};
  const MakeupLevels levels = scene.levels();
  EXPECT_GT(levels.lashes[0], 90);
  EXPECT_LT(levels.blush, 90);
  EXPECT_LT(levels.irises[0], 50);
}

TEST(MakeupLevels, FollowTheBackgroundAboveTheChin) {
  Portrait portrait(600, 660);
  const int chin = Scene(portrait).face().points[kChin].y;
  const MakeupLevels before = Scene(portrait).levels(true);
  const auto levelsWith = [&](bool isAbove, int luma) {
    return Scene(portrait).levelsInLight([&](int old, int x, int y) {
      // Changes the background on one side of the chin's height and leaves the person's pixels as
      // they are.
      return plane(*portrait.person).row(y)[x] < 128 && (y < chin) == isAbove ? luma : old;
    });
  };
  const MakeupLevels bright = levelsWith(true, 254);
  // Nearly all of the background above the chin now has the luma 254, which counts as blown out
  // and as one even area, so the scene's share falls to 0.6.
  EXPECT_NEAR(bright.lashes[0], 60, 1);
  // Lips get the softer share, 1.3 * 0.6 = 0.78, unless they were already weaker for another
  // reason.
  EXPECT_EQ(bright.tintedLips, std::min(78, before.tintedLips));
  // Below the chin is where the body is expected, so the same brightness there isn't taken for
  // background.
  EXPECT_EQ(levelsWith(false, 254).lashes[0], before.lashes[0]);
}

TEST(MakeupLevels, FollowTheLightOnEachSide) {
  Portrait portrait(600, 660);
  const MakeupLevels levels =
      Scene(portrait).levelsInLight([](int luma, int x, int) { return x < 300 ? luma / 3 : luma; });
  // Irises go by the light on their own side, while the lashes of both eyes stay alike.
  EXPECT_LT(levels.irises[0], levels.irises[1] - 15);
  EXPECT_EQ(levels.lashes[0], levels.lashes[1]);
}

TEST(MakeupLevels, AFaceThatIsCutLosesWhatIsBesideTheFrame) {
  Portrait portrait(600, 660);
  const MakeupLevels before = Scene(portrait).levels();
  Scene scene(portrait);
  // Brings the outer corner of the right eye to 599, the last column of the picture, so that what
  // lies further out is cut off.
  const int move = 599 - scene.face().points[kOuterEyeCorners[1]].x;
  for (Pixel& point : scene.face().points) point.x += move;
  const MakeupLevels right = scene.levels();
  EXPECT_EQ(right.eyeshadow[1], 0);
  EXPECT_EQ(right.eyeshadow[0], before.eyeshadow[0]);
  // The shifts add up: the corner that was at 599 is now at -1, and what lies left of it is
  // outside too.
  for (Pixel& point : scene.face().points) point.x -= 600;
  const MakeupLevels left = scene.levels();
  EXPECT_EQ(left.eyeshadow[0], 0);
  EXPECT_EQ(left.blush, 0);
  // Blush goes by the nose below the eyes.
  int nose = 600;
  for (int i = 64; i < 74; ++i) nose = std::min(nose, scene.face().points[i].x);
  // If the leftmost of these nose points is at 20, the whole face moves right by 25, and that
  // point ends at 45.
  for (Pixel& point : scene.face().points) point.x += 45 - nose;  // 2.4 of 32
  EXPECT_NEAR(scene.levels().blush, 50, 1);
  // For callers without a lip status the left eyeshadow must stay above 80 with the face in this
  // same place.
  scene.frame.hasLipStatus = false;
  EXPECT_GT(scene.levels().eyeshadow[0], 80);
}

TEST(MakeupLevels, LeaveOutAnEyeThatLiesBesideThePerson) {
  Portrait portrait(600, 660);
  const MakeupLevels before = Scene(portrait).levels();
  Scene scene(portrait);
  // A tenth of the picture's size in each direction. With 255 everywhere and 0 as the subject, no
  // point of either eye is on the person, and such a mask is disregarded.
  std::vector<uint8_t> person(60 * 66, 255);
  scene.frame.people = {.samples = {person.data(), 60, 66, 60}, .subject = 0};
  expectLoss({}, before, scene.levels());  // it can't be seen anywhere
  // The frame points at this vector, so writing to it changes the mask. The right half now shows
  // the person: the right eye lies fully on it and the left one not at all, which makes the mask
  // believable.
  for (int y = 0; y < 66; ++y) std::fill_n(&person[60 * y + 30], 30, 0);
  const MakeupLevels levels = scene.levels();
  for (const auto pair : {&MakeupLevels::brows, &MakeupLevels::lashes, &MakeupLevels::lashes3D, &MakeupLevels::eyelines,
                          &MakeupLevels::eyeshadow, &MakeupLevels::eyelights})
    EXPECT_EQ(levels.*pair, (std::array{0, (before.*pair)[1]}));
}

TEST(MakeupLevels, OfAnEyeNeedThreeQuartersOfItOnThePerson) {
  Portrait portrait(600, 660);
  Scene scene(portrait);
  // Of an eye's twelve points, three beside the person leave 9 / 12 = 0.75, which is just enough.
  // Four leave 8 / 12, and the eye loses its lashes.
  for (const int beside : {3, 4}) {
    std::vector<uint8_t> person(600 * 660, 255);
    for (int i = 0; i < beside; ++i) {
      const auto& [x, y] = scene.face().points[kLeftEye.first + i];
      // The mask is as large as the picture, so each landmark has a sample of its own and can be
      // put beside the person singly.
      person[600 * y + x] = 0;
    }
    scene.frame.people = {.samples = {person.data(), 600, 660, 600}, .subject = 255};
    const MakeupLevels levels = scene.levels();
    EXPECT_EQ(levels.lashes[0] > 0, beside == 3);
    EXPECT_GT(levels.lashes[1], 0);
  }
}

TEST(MakeupLevels, ReachLipsThatAreCutByTheFrame) {
  Portrait portrait(600, 660);
  Scene scene(portrait);
  std::vector<uint8_t> mask(20 * 10, 255);
  // The picture is 600 x 660. The first two areas cross its edges, and the third lies wholly
  // beside it, so even with no lip pixel to measure the luma must stay within the usual range.
  for (const VRECT area : {VRECT{-50, 640, 60, 700}, VRECT{580, -20, 660, 30}, VRECT{700, 700, 800, 800}}) {
    scene.face().lips = {.samples = {mask.data(), 20, 10, 20}, .area = area, .subject = 255};
    MakeupFitter fitter;
    fitter.lookAtLight(scene.frame);
    const int luma = fitter.fit(scene.frame)[0].lipLuma;
    EXPECT_GE(luma, 140);
    EXPECT_LE(luma, 200);
  }
}

TEST(MakeupLevels, HairlineIsWhereTheSkinEnds) {
  Portrait portrait(600, 660);
  Scene scene(portrait);
  const auto& points = scene.face().points;
  const auto heightOf = [&](const int(&sides)[2]) { return (points[sides[0]].y + points[sides[1]].y) / 2; };
  // The unit for hairlines is the height from the brows to the base of the nose. Each is the mean
  // of a left and a right point, which evens out a tilted head.
  const int brows = heightOf(kBrowTops), nose = heightOf(kNoseBase) - brows;
  // Skin may be marked by 0 or by 255, and the result must go by the mask's subject and not by the
  // brighter value.
  for (const uint8_t onSkin : {0, 255}) {
    const auto hairlineFor = [&](float height) {
      std::vector<uint8_t> skin(300 * 330, static_cast<uint8_t>(255 - onSkin));
      // Halved because the mask has half the picture's size. With brows at 260, a nose of 100 and
      // a height of -0.65, skin starts at 195 in the picture and in row 97 of the mask.
      const auto end = static_cast<int>(static_cast<float>(brows) + height * static_cast<float>(nose)) / 2;
      std::fill(skin.begin() + std::ptrdiff_t{300} * end, skin.end(), onSkin);
      scene.frame.skin = {.samples = {skin.data(), 300, 330, 300}, .subject = onSkin};
      return MakeupFitter().fit(scene.frame)[0].hairline;
    };
    EXPECT_FLOAT_EQ(hairlineFor(-0.5f), kUsualHairline);  // hair over the forehead
    EXPECT_NEAR(hairlineFor(-0.65f), 0.65f, 0.03f);
    EXPECT_NEAR(hairlineFor(-1.0f), 1.0f, 0.03f);
  }
}

TEST(MakeupLevels, AMouthIsOpenForCallersWhoLookAtItEarlierThanForOthers) {
  Portrait portrait(600, 660);
  Scene photo(portrait), video(portrait, true);
  MakeupFitter fitter;
  const auto isOpen = [&](Scene& scene, float gap) {  // as a share of half the mouth's width
    auto& points = scene.face().points;
    const auto half = static_cast<float>(
        std::max(points[kLipTop].x - points[kMouthCorners[0]].x, points[kMouthCorners[1]].x - points[kLipTop].x));
    constexpr int kFullLip = 20;
    // With half a mouth of 50, a gap of 0.06 is 3 pixels and one of 0.5 is 25. The lips keep a
    // thickness of 20, so just the gap varies between calls.
    points[kGapBottom].y = points[kGapTop].y + static_cast<int>(std::lround(gap * half));
    points[kLipTop].y = points[kGapTop].y - kFullLip;
    points[kLipBottom].y = points[kGapBottom].y + kFullLip;
    return fitter.fit(scene.frame)[0].hasOpenMouth;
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
  // Fills all five remembered frames with a slightly open mouth, so that the next call doesn't
  // depend on earlier ones.
  for (int i = 0; i < 5; ++i) isOpen(video, kSlight);
  const FittedMakeup slight = fitter.fit(video.frame)[0];
  EXPECT_TRUE(slight.hasOpenMouth);
  EXPECT_FALSE(slight.isMouthBare) << "the lips' artwork covers a line between them";
  video.frame.hasLipStatus = false;
  // Five closed frames push the open ones out of memory. After that one or two wide ones are
  // outvoted, and the third makes it three of five.
  for (int i = 0; i < 5; ++i) isOpen(video, kClosed);
  EXPECT_FALSE(isOpen(video, kWide));
  EXPECT_FALSE(isOpen(video, kWide));
  EXPECT_TRUE(isOpen(video, kWide));
}

TEST(MakeupLevels, AMouthIsHiddenOnceTheFinderHasLostItForAWhile) {
  Portrait portrait(600, 660);
  Scene scene(portrait, true);
  MakeupFitter fitter;
  const auto isHidden = [&](float confidence) {
    scene.face().confidences[kLipsPart] = confidence;
    return fitter.fit(scene.frame)[0].isMouthHidden;
  };
  for (int i = 0; i < 10; ++i) EXPECT_FALSE(isHidden(1));
  // Six doubtful frames in a row change nothing yet; the seventh hides the mouth.
  for (int i = 0; i < 6; ++i) EXPECT_FALSE(isHidden(0.5f));
  EXPECT_TRUE(isHidden(0.5f));
}

TEST(MakeupLevels, OfAVideoFollowItsLightNowAndThen) {
  Portrait portrait(600, 660);
  Scene scene(portrait, true);
  MakeupFitter fitter;
  std::vector<int> blush;
  for (int frame = 0; frame < 4; ++frame) {
    fitter.lookAtLight(scene.frame);
    blush.push_back(fitter.fit(scene.frame)[0].levels.blush);
    // Darkens the picture after the first look. Though lookAtLight is called for each frame, the
    // third one still has the old blush, and the fourth is the first that must show the darkness.
    if (frame == 0) fillPlane(plane(*scene.image), 40);
  }
  EXPECT_EQ(blush[2], blush[0]);
  EXPECT_LT(blush[3], blush[0]);
}

TEST(MakeupLevels, OfAVideoChangeSmoothly) {
  Portrait portrait(600, 660);
  Scene scene(portrait, true);
  MakeupFitter fitter;
  const auto blush = [&] { return fitter.fit(scene.frame)[0].levels.blush; };
  const auto play = [&](int frames) {
    for (int i = 0; i < frames; ++i) blush();
  };
  const Face clear = scene.face();
  const int whole = blush();
  play(2);
  // Turned to the side: down by three a frame.
  scene.face().points[kUpperNose[0]] = scene.face().points[kCheekEdges[0]];
  const int first = blush(), second = blush();
  EXPECT_EQ(first, whole - 3);
  EXPECT_EQ(second, whole - 6);
  // Somebody moves the slider.
  scene.frame.faces[0].wishes.iBlush = 80;
  // A changed wish takes effect in one frame instead of by three a frame, and the level has then
  // arrived: the next frame is equal.
  const int turned = blush();
  EXPECT_LT(turned, second - 10);
  EXPECT_EQ(blush(), turned);
  // Gone for a moment, and back with its own level at once; then a cut to another picture.
  scene.frame.faces[0].wishes.iBlush = 100;
  play(10);
  // Keeps the turned face with its wish of 100, to be put in later as the other picture.
  const MakeupSubject aside = scene.frame.faces[0];
  // One frame without a face is enough to end the smoothing; otherwise the blush would climb back
  // from the turned face's level step by step.
  scene.frame.faces[0] = {};
  play(1);
  scene.frame.faces[0] = {.face = clear, .wishes = kAll, .openMouth = {}};
  EXPECT_EQ(blush(), whole);
  play(10);
  scene.frame.faces[0] = aside;
  // The jump of 100 makes this a different face to the history. The blush falls by more than 10 at
  // once, where a face that stays in place would lose 3.
  for (Pixel& point : scene.face().points) point.y += 100;
  EXPECT_LT(blush(), whole - 10);
  scene.face() = clear;
  EXPECT_EQ(blush(), whole);
  // The finder loses a part: faster, also on the way back.
  play(10);
  scene.face().confidences[1] = 0.4f;
  // Lost confidence takes 15 in a frame, not 3. On the way back more than 5 must return in one
  // frame to get above whole - 10.
  EXPECT_EQ(blush(), whole - 15);
  scene.face().confidences[1] = 1;
  EXPECT_GT(blush(), whole - 10);
}

}  // namespace
}  // namespace kelo
