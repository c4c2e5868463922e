/*
 * Runs makeSkinMasks on drawn portraits and reads single pixels of the masks it leaves in the
 * frame. A test paints what it needs into a Portrait, wraps that in a TestFrame with faces and
 * settings, hands over the mask of people if it wants one, and builds Masks from this. Settings
 * come before Masks, whose constructor copies the faces' levels; parameters and skin colours are
 * changed on Masks afterwards, but before the call. Several tests run the same picture twice with
 * one switch turned, and compare the outcome with the switch, so that both the effect and its
 * absence are checked.
 */
#include "engines/face_beauty/soften/masks/skin_masks.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engines/face_beauty/soften/testing/cheeks.h"
#include "engines/face_beauty/testing/frame.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::leftCheek;
using testing::Portrait;
using testing::rightCheek;
using testing::TestFrame;

// Keeps a BeautyFrame together with the SoftenFrame built from it. The order of the two members
// matters: beauty is initialised first because frame takes it in its own initialiser. Tests that
// set a skin colour in beauty later count on frame seeing it.
struct Masks {
  explicit Masks(TestFrame& test, int levels = 3)
      : beauty(test.get()), frame{.beauty = beauty, .param = {.customPyramid = levels}, .masks = {}, .curves = {}} {
    frame.param.noiseLut.fill(255);
    frame.param.bUsingDeColorBlock = frame.param.bUsingDeBlackHead = true;
    // Copied once: a level changed in test.settings after this no longer reaches the frame.
    std::ranges::copy(levelsOf(test), frame.param.faceSoftenLevel.begin());
  }
  static std::array<int32_t, FB_MAX_FACES> levelsOf(const TestFrame& test) {
    std::array<int32_t, FB_MAX_FACES> levels;
    std::ranges::transform(test.settings.faces, levels.begin(), &FaceBeautyParam::iSkinSoftLevel);
    return levels;
  }
  // At a pixel of the frame.
  int at(const OwnedBlock& mask, Pixel place) const {
    // A mask may be smaller than the frame, so the place is scaled by whole-number division,
    // rounding down: row 451 of 902 is row 225 of a mask 451 high. The frame's last row, 901,
    // gives 450, which is still inside.
    return plane(*mask).row(place.y * mask->i32Height /
                            frame.image().i32Height)[place.x * mask->i32Width / frame.image().i32Width];
  }

  BeautyFrame beauty;
  SoftenFrame frame;
};

TEST(SkinMasks, coverSkinAndNothingElse) {
  Portrait portrait(800, 900);
  for (const bool segmented : {true, false}) {
    TestFrame test(portrait);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    if (segmented) test.people = maskOf(*portrait.person);
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const auto& points = test.faces[0].points;
    const Pixel cheek = leftCheek(points);
    for (const OwnedBlock* mask : {&masks.frame.masks.skin, &masks.frame.masks.coarseSkin, &masks.frame.masks.spots}) {
      EXPECT_GT(masks.at(*mask, cheek), 200) << segmented;
      for (const int feature : {23, kLeftPupil, 81}) EXPECT_LT(masks.at(*mask, points[feature]), 40) << feature;
      EXPECT_LT(masks.at(*mask, {10, 10}), 10);
    }
    // Without a mask of people this switch comes back false, though Masks set it to true and the
    // call succeeds.
    EXPECT_EQ(masks.frame.param.bUsingDeColorBlock, segmented);
  }
}

// A hand far from the face, and on the face a shadow with stubble. Without a mask of people nobody knows the hand.
TEST(SkinMasks, coverAllThatAMaskHasOfPeople) {
  Portrait portrait(1200, 1200, {{{300, 300}, 260}});
  const auto points = TestFrame(portrait).faces[0].points;
  const Pixel cheek = leftCheek(points), hand = {1100, 1100};
  const Plane pixels = plane(*portrait.rgb);
  // Taken as values, not as a pointer, because the stripes below are painted over this very pixel.
  const std::array skin = {pixels.row(cheek.y)[3 * cheek.x], pixels.row(cheek.y)[3 * cheek.x + 1],
                           pixels.row(cheek.y)[3 * cheek.x + 2]};
  for (int y = -50; y <= 50; ++y)
    for (int x = -50; x <= 50; ++x) {
      std::ranges::copy(skin, pixels.row(hand.y + y) + 3 * (hand.x + x));
      plane(*portrait.person).row(hand.y + y)[hand.x + x] = 255;
    }
  // Upright stripes four pixels wide, in turn a fifth and half as bright as the skin. At x = -20
  // the stripe is 0 / 4 % 2 = 0, so the colour is divided by 5; the cheek's own pixel, x = 0,
  // gives 20 / 4 = 5, which is odd, and is halved.
  for (int y = -20; y <= 20; ++y)
    for (int x = -20; x <= 20; ++x)
      for (int i = 0; i < 3; ++i)
        pixels.row(cheek.y + y)[3 * (cheek.x + x) + i] = static_cast<uint8_t>(skin[i] / ((x + 20) / 4 % 2 ? 2 : 5));
  for (const bool segmented : {true, false}) {
    TestFrame test(portrait);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    if (segmented) test.people = maskOf(*portrait.person);
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const SkinMaskSet& set = masks.frame.masks;
    for (const OwnedBlock* mask : {&set.skin, &set.coarseSkin, &set.color}) {
      // With the mask of people, hand and shadow count almost in full whatever their colour;
      // without it neither may exceed 240.
      EXPECT_EQ(masks.at(*mask, hand) > 240, segmented);
      EXPECT_EQ(masks.at(*mask, cheek) > 240, segmented);
      EXPECT_LT(masks.at(*mask, {300, 1100}), 10) << "clothes";
    }
    EXPECT_LT(masks.at(set.blotches, cheek), 100) << "hair keeps its colour";
  }
}

// As long as softening goes by the faces' distance.
TEST(SkinMasks, aMaskThatMissesPartsOfAFaceIsRepaired) {
  Portrait portrait(802, 902);  // halves are odd
  const auto points = TestFrame(portrait).faces[0].points;
  const Plane person = plane(*portrait.person);
  // Leaves 61 rows of the person around the cheek and clears the rest, so that other parts of the
  // face, such as the chin, lie in a gap of the mask.
  for (int y = 0; y < person.height; ++y)
    if (std::abs(y - leftCheek(points).y) > 30) std::fill_n(person.row(y), person.width, uint8_t{0});
  for (const bool adjusts : {false, true}) {
    TestFrame test(portrait);
    test.people = maskOf(*portrait.person);
    Masks masks(test);
    masks.frame.param.bEnableDistanceAdjust = adjusts;
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const Pixel chin = {points[kChin].x, (points[84].y + points[kChin].y) / 2};
    EXPECT_EQ(masks.at(masks.frame.masks.skin, chin) > 150, adjusts);
  }
}

TEST(SkinMasks, switchesSayWhetherThereAreAnyAndWhetherFacesLimitThem) {
  Portrait portrait(800, 900);
  for (const bool goesByFaces : {true, false}) {
    TestFrame test(portrait);
    Masks masks(test);
    // When faces limit the masks, their lips are cut out; otherwise the lip has to keep a weight
    // of 40 or more.
    masks.frame.param.bUsingBackgroundMask = goesByFaces;
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    EXPECT_EQ(masks.at(masks.frame.masks.skin, test.faces[0].points[81]) < 40, goesByFaces) << "a lip";
    masks.frame.param.bUsingSkinMask = false;
    EXPECT_EQ(makeSkinMasks(masks.frame), Status(Cause::kNoPixels));
  }
}

TEST(SkinMasks, weighFacesByTheirLevels) {
  Portrait pair(1200, 600, {{{300, 300}, 240}, {{900, 300}, 240}});
  TestFrame test(pair);
  test.people = maskOf(*pair.person);
  // The expected weights are relative to the higher level. 60 gets full weight, and 30 is half of
  // that, about 255 * 30 / 60 = 127.
  test.settings.faces[0].iSkinSoftLevel = 30;
  test.settings.faces[1].iSkinSoftLevel = 60;
  Masks masks(test);
  ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
  const auto cheek = [&](int face) { return masks.at(masks.frame.masks.skin, leftCheek(test.faces[face].points)); };
  EXPECT_NEAR(cheek(0), 127, 10);
  EXPECT_GT(cheek(1), 230);
}

// They would smear, or be taken for spots.
TEST(SkinMasks, leaveOutTheRimsOfGlasses) {
  Portrait portrait(800, 900);
  const auto points = TestFrame(portrait).faces[0].points;
  const double radius = 0.9 * (points[kInnerEyeCorners[0]].x - points[kOuterEyeCorners[0]].x);
  EyeRegions glasses;
  for (const int pupil : {kLeftPupil, kRightPupil}) {
    const auto [middleX, middleY] = points[pupil];
    // Twelve points for each eye, 30 degrees apart. They start at the left of the pupil and go
    // over the top, as y grows downwards: i = 3 is the highest point, 6 the right one and 9 the
    // lowest, which is checked below.
    for (int i = 0; i < 12; ++i)
      glasses.points.add({static_cast<int>(middleX - radius * std::cos(i * std::numbers::pi / 6)),
                          static_cast<int>(middleY - radius * std::sin(i * std::numbers::pi / 6))});
    for (int y = 0; y < 900; ++y)
      for (int x = 0; x < 800; ++x)
        if (std::abs(std::hypot(x - middleX, y - middleY) - radius) < 4)
          for (int i = 0; i < 3; ++i) plane(*portrait.rgb).row(y)[3 * x + i] /= 2;
  }
  // The dark rings are in the picture in both rounds and just the labels differ, so a low weight
  // can't come from the colour alone.
  for (const int isWorn : {0, 1}) {
    TestFrame test(portrait);
    test.people = maskOf(*portrait.person);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    glasses.labels.assign(std::array{isWorn, isWorn});
    test.faces[0].glasses = glasses;
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    for (const OwnedBlock* mask : {&masks.frame.masks.coarseSkin, &masks.frame.masks.spots})
      EXPECT_EQ(masks.at(*mask, glasses.points[9]) < 40, isWorn == 1) << masks.at(*mask, glasses.points[9]);
  }
}

// Hair of the skin's own hue differs in its light alone. As bright as the skin, it is none: a bald head.
TEST(SkinMasks, fairHairIsNoSkinAndABaldHeadIs) {
  // At 75 the three channels shrink by the same share, which keeps hue and saturation but for
  // rounding; at 100 the hair is painted in the cheek's exact colour.
  for (const auto& [light, isSkin] : {std::pair(75, false), {100, true}}) {
    Portrait portrait(800, 900);
    const Plane pixels = plane(*portrait.rgb), hair = plane(*portrait.hair);
    const auto points = TestFrame(portrait).faces[0].points;
    const Pixel cheek = leftCheek(points), shadow = rightCheek(points);
    const uint8_t* skin = pixels.row(cheek.y) + 3 * cheek.x;
    const std::array colour = {skin[0] * light / 100, skin[1] * light / 100, skin[2] * light / 100};
    constexpr int kShadow = 30;  // pixels to each side
    // The same colour goes on the hair and on a square of 59 by 59 pixels on the other cheek, so
    // that the place, not the colour, has to tell the two apart.
    for (int y = 0; y < 900; ++y)
      for (int x = 0; x < 800; ++x)
        if (hair.row(y)[x] > 128 || std::max(std::abs(x - shadow.x), std::abs(y - shadow.y)) < kShadow)
          std::ranges::copy(colour, pixels.row(y) + 3 * x);
    TestFrame test(portrait);
    test.people = maskOf(*portrait.person);
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const OwnedBlock& weights = masks.frame.masks.color;
    int64_t sum = 0, count = 0;
    // Samples every fourth pixel in both directions, and of these just those where the hair is
    // full, since soft edges mix with what lies beside them. The portrait has to have such hair,
    // or count would be 0 in the divisions below.
    for (int y = 0; y < 900; y += 4)
      for (int x = 0; x < 800; x += 4)
        if (hair.row(y)[x] == 255) sum += masks.at(weights, {x, y}), ++count;
    // Two bounds, so that an average between 30 and 200 fails in either round.
    EXPECT_EQ(sum / count > 200, isSkin);
    EXPECT_EQ(sum / count < 30, !isSkin);
    EXPECT_GT(masks.at(weights, cheek), 200);
    EXPECT_GT(masks.at(weights, shadow), 200) << "on the face, a shadow as dark as the hair is skin";
  }
}

TEST(SkinMasks, necksGoWithTheirFaces) {
  Portrait pair(1200, 600, {{{300, 250}, 200}, {{900, 250}, 200}});
  TestFrame test(pair);
  test.people = maskOf(*pair.person);
  test.settings.faces[1].iSkinSoftLevel = 60;
  Masks masks(test);
  ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
  for (const OwnedBlock* mask : {&masks.frame.masks.skin, &masks.frame.masks.coarseSkin, &masks.frame.masks.blotches}) {
    const auto below = [&](int face, double share) {  // the chin, in heights of the face
      const Pixel chin = test.faces[face].points[kChin];
      // With 100 pixels from nose root to chin, a share of 0.2 is 20 pixels below the chin, on the
      // neck, and 0.9 is 90 pixels, on the clothes.
      return masks.at(*mask,
                      {chin.x, chin.y + static_cast<int>(share * (chin.y - test.faces[face].points[kNoseRoot].y))});
    };
    EXPECT_GT(below(1, 0.2), 200);
    EXPECT_LT(below(1, 0.9), 10) << "clothes";
    EXPECT_EQ(below(0, 0.2), 0) << "of a face that keeps its skin";
  }
}

// Masks are worked on only where skin is found; faint skin in two corners makes that the whole frame.
TEST(SkinMasks, faceIsTheSameWhereverElseThereIsSkin) {
  Portrait portrait(800, 900);
  const auto points = TestFrame(portrait).faces[0].points;
  const Plane pixels = plane(*portrait.rgb), person = plane(*portrait.person);
  const std::span<const uint8_t, 3> cheek(pixels.row(leftCheek(points).y) + 3 * leftCheek(points).x, 3);
  const HsvSkin skin;
  // Sees the portrait as it is at the time of the call, so the first call has to come before the
  // corners are painted. Success is expected rather than asserted, as ASSERT needs a function that
  // returns nothing.
  const auto makeMasks = [&] {
    TestFrame test(portrait);
    test.people = maskOf(*portrait.person);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    Masks masks(test);
    masks.beauty.skinColor = &skin;
    EXPECT_TRUE(makeSkinMasks(masks.frame).ok());
    // The masks are a member of a local, which a plain return would copy and not move.
    return std::move(masks.frame.masks);
  };
  const SkinMaskSet alone = makeMasks();
  constexpr int kSide = 20;
  // Opposite corners, so that a box around the skin that is found has to span the whole picture.
  for (const auto [left, top] : {Pixel{0, 0}, {800 - kSide, 900 - kSide}})
    for (int y = top; y < top + kSide; ++y)
      for (int x = left; x < left + kSide; ++x) {
        std::ranges::copy(cheek, pixels.row(y) + 3 * x);
        person.row(y)[x] = 150;
      }
  const SkinMaskSet among = makeMasks();
  // Makes sure the corners did count as skin; else both runs would have worked on the same area
  // and their equality would say nothing.
  EXPECT_GT(plane(*among.color).row(3)[3], 0) << "skin in a corner";
  for (const OwnedBlock SkinMaskSet::*mask :
       {&SkinMaskSet::skin, &SkinMaskSet::coarseSkin, &SkinMaskSet::spots, &SkinMaskSet::spotsInside,
        &SkinMaskSet::color, &SkinMaskSet::colorByLuma, &SkinMaskSet::blotches}) {
    const ConstPlane before = plane(*(alone.*mask)), after = plane(*(among.*mask));
    // Leaves out the top and bottom eighth, where the painted corners lie: of 900 rows, 112 to 786
    // are compared, while the squares take up 0 to 19 and 880 to 899. The rest must match byte for
    // byte over the whole width.
    for (int y = before.height / 8; y < before.height * 7 / 8; ++y)
      ASSERT_TRUE(std::equal(before.row(y), before.row(y) + before.width, after.row(y))) << y;
  }
}

// It would keep its old colour in the middle of a new one.
TEST(SkinMasks, aShiningNoseGetsTheColourOfItsFace) {
  Portrait portrait(800, 900);
  const Pixel tip = TestFrame(portrait).faces[0].points[kNoseTip];
  constexpr int kRadius = 14;
  for (int y = -kRadius; y <= kRadius; ++y)
    for (int x = -kRadius; x <= kRadius; ++x)
      if (x * x + y * y <= kRadius * kRadius) {
        constexpr std::array<uint8_t, 3> kOrange = {255, 170, 70};
        std::ranges::copy(kOrange, plane(*portrait.rgb).row(tip.y + y) + 3 * (tip.x + x));
      }
  TestFrame test(portrait);
  test.people = maskOf(*portrait.person);
  const LabSkin skin;
  Masks masks(test);
  masks.beauty.skinColorLab = &skin;
  ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
  EXPECT_GT(masks.at(masks.frame.masks.color, tip), 200);
  EXPECT_LT(masks.at(masks.frame.masks.skin, tip), 50) << "only its colour changes";
}

// Beside nose, mouth and eyes, where faces have their shadows.
TEST(SkinMasks, shadowsAreBrightenedInFull) {
  Portrait portrait(800, 900);
  for (const float certainty : {0.59f, 1.0f}) {
    TestFrame test(portrait);
    test.people = maskOf(*portrait.person);
    test.faces[0].confidences[kNosePart] = certainty;
    const LabSkin skin;
    Masks masks(test);
    masks.beauty.skinColorLab = &skin;
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const auto& points = test.faces[0].points;
    // Goes left from point 66. In a face 300 pixels wide, 0.05 is 15 pixels, still at full weight
    // if the nose is certain, while 0.17 is 51 pixels and has none.
    const auto beside = [&](float share) {  // the nose, in widths of the face
      const int distance = static_cast<int>(share * length(placeOf(points[17]) - placeOf(points[1])));
      return masks.at(masks.frame.masks.brighten, {points[66].x - distance, points[66].y});
    };
    EXPECT_EQ(beside(0) > 250, certainty == 1);
    EXPECT_EQ(beside(0.05f) > 250, certainty == 1);
    EXPECT_EQ(beside(0.17f), 0);
    for (const int feature : {24, 81})  // a brow's end and a corner of the mouth
      EXPECT_LT(masks.at(masks.frame.masks.brighten, points[feature]), 40) << feature;
  }
}

TEST(SkinMasks, theBrighterTheSkinTheLessItsLightIsCorrected) {
  Portrait portrait(800, 900);
  const auto points = TestFrame(portrait).faces[0].points;
  const Pixel cheek = leftCheek(points), shine = rightCheek(points);
  constexpr int kRadius = 20;
  // A square of 41 by 41 pixels, near white and without a hue. fill_n counts bytes, hence the
  // factor 3 in both start and width.
  for (int y = -kRadius; y <= kRadius; ++y)
    std::fill_n(plane(*portrait.rgb).row(shine.y + y) + 3 * (shine.x - kRadius), 3 * (2 * kRadius + 1), 240);
  for (const int inLab : {0, 1}) {
    TestFrame test(portrait);
    test.people = maskOf(*portrait.person);
    // The mode set here has to agree with the pointers below: skinColor for 0, skinColorLab for 1,
    // and the other one null.
    test.settings.skinColors[0] = {.bEnabled = 1, .iSkinColorMode = inLab};
    const HsvSkin hsv;
    const LabSkin lab;
    Masks masks(test);
    masks.beauty.skinColor = inLab ? nullptr : &hsv;
    masks.beauty.skinColorLab = inLab ? &lab : nullptr;
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    EXPECT_GT(masks.at(masks.frame.masks.color, shine), 200) << "its colour";
    EXPECT_LT(masks.at(masks.frame.masks.colorByLuma, shine), 100);
    EXPECT_GT(masks.at(masks.frame.masks.colorByLuma, cheek), 180);
  }
}

TEST(SkinMasks, aRetouchedFaceBringsItsNeckWithAllSpots) {
  Portrait portrait(800, 900);
  const auto points = TestFrame(portrait).faces[0].points;
  const Pixel spot = {points[kChin].x, points[kChin].y + (points[kChin].y - points[kNoseRoot].y) / 5};
  // Nine by nine dark pixels on the neck, which has to count in full in spite of them once the
  // face is retouched.
  for (int y = -4; y <= 4; ++y) std::fill_n(plane(*portrait.rgb).row(spot.y + y) + 3 * (spot.x - 4), 3 * 9, 60);
  for (const int isRetouched : {0, 1}) {
    TestFrame test(portrait);
    test.people = maskOf(*portrait.person);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    test.settings.retouchedFaces.bEnable = isRetouched;
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    EXPECT_EQ(masks.at(masks.frame.masks.fusion, spot) > 200, isRetouched == 1);
    EXPECT_LT(masks.at(masks.frame.masks.fusion, points[kLeftPupil]), 40) << "an eye";
  }
}

TEST(SkinMasks, aFarTargetInHsvRecoloursNothingButSkin) {
  Portrait portrait(800, 900);
  const auto weightsFor = [&](const Hsv& target) {
    TestFrame test(portrait);
    test.people = maskOf(*portrait.person);
    test.settings.skinColors[0] = {.bEnabled = 1, .fTargetH = target.h, .fTargetS = target.s, .fTargetV = target.v};
    const HsvSkin skin = {.color = {0.5f, 0.3f, 0.7f}};
    Masks masks(test);
    masks.beauty.skinColor = &skin;
    EXPECT_TRUE(makeSkinMasks(masks.frame).ok());
    return std::move(masks.frame.masks.color);
  };
  // The first target equals the skin's own colour, so nothing has to change; the second has
  // another hue and full brightness.
  const OwnedBlock near = weightsFor({0.5f, 0.3f, 0.7f}), far = weightsFor({0.6f, 0.3f, 1});
  int more = 0;
  for (int y = 0; y < near->i32Height; ++y)
    for (int x = 0; x < near->i32Width; ++x) {
      const int before = plane(*near).row(y)[x], after = plane(*far).row(y)[x];
      // A far target may at most double a weight: 100 may become 201, but a pixel at 0 no more
      // than 1, which leaves room for rounding. So what had no weight stays practically without
      // one.
      ASSERT_LE(after, 2 * before + 1) << x << ", " << y;
      more += after > before;
    }
  // Guards against a pass by two equal masks.
  EXPECT_GT(more, 100);
}

}  // namespace
}  // namespace kelo
