/*
 * Draws synthetic portraits, has makeSkinMasks weigh their pixels, and reads the weights back at
 * places taken from the faces' landmarks; two tests at the end call the glasses functions directly
 * on masks filled with 255. A test paints the Portrait first, builds a TestFrame from it, sets the
 * mask of people and the levels, and only then wraps it in Masks, which copies the levels when it
 * is built. Switches in frame.param and the skin colours in beauty are set after that, but before
 * makeSkinMasks. Many tests run twice with one input changed and expect the result to follow it.
 */
#include <gtest/gtest.h>

#include "engines/face_beauty/common/test_frame.h"
#include "engines/face_beauty/soften/masks/glasses_and_hair.h"
#include "engines/face_beauty/soften/masks/skin_masks.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::TestFrame;

// Ties the inputs of a TestFrame to the frame that makeSkinMasks takes. It keeps a pointer to the
// settings, so the TestFrame has to outlive it. Beauty is declared before frame because frame is
// initialised from it, and tests that set a skin colour in beauty later expect frame to see it.
struct Masks {
  explicit Masks(TestFrame& test, int levels = 3)
      : beauty{.image = *test.image,
               .faces = test.faces,
               .settings = &test.settings,
               .skinSegment = test.skin,
               .mattedSkin = test.skin},
        frame{.beauty = beauty, .param = {.customPyramid = levels}, .masks = {}, .curves = {}} {
    // The coarse mask is multiplied by this table over 255, so a table full of 255 leaves its
    // weights as they are.
    frame.param.noiseLut.fill(255);
    // Both start switched on, so that a test can see whether making the masks switches one off.
    frame.param.bUsingDeColorBlock = frame.param.bUsingDeBlackHead = true;
    // The levels are copied once, here. A level changed in the settings after this does not reach
    // frame.param.
    std::ranges::copy(levelsOf(test), frame.param.faceSoftenLevel.begin());
  }
  static std::array<int32_t, FB_MAX_FACES> levelsOf(const TestFrame& test) {
    std::array<int32_t, FB_MAX_FACES> levels;
    std::ranges::transform(test.settings.faces, levels.begin(), &FaceBeautyParam::iSkinSoftLevel);
    return levels;
  }
  // At a pixel of the frame.
  int at(const OwnedBlock& mask, OutlinePoint place) const {
    // Multiplying before dividing keeps the precision: row 450 of a frame with 900 rows is row 225
    // of a mask with 450.
    return plane(*mask).row(place.y * mask->i32Height /
                            frame.image().i32Height)[place.x * mask->i32Width / frame.image().i32Width];
  }

  BeautyFrame beauty;
  SoftenFrame frame;
};

TEST(SkinMasks, coverSkinAndNothingElse) {
  Portrait portrait(800, 900);
  // In the second round test.skin stays unset, so skin has to be found without a mask of people.
  for (const bool segmented : {true, false}) {
    TestFrame test(portrait);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    if (segmented) test.skin = maskOf(*portrait.person);
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const auto& points = test.faces[0].points;
    const OutlinePoint cheek = {points[41].x, points[66].y};
    for (const OwnedBlock* mask : {&masks.frame.masks.mskSkin, &masks.frame.masks.mskSkinL, &masks.frame.masks.mskCF}) {
      EXPECT_GT(masks.at(*mask, cheek), 200) << segmented;
      // Landmark 96 lies on an eye and 81 on the mouth. The limits of 200 and 40 leave room for
      // soft edges between skin and features.
      for (const int feature : {23, 96, 81}) EXPECT_LT(masks.at(*mask, points[feature]), 40) << feature;
      EXPECT_LT(masks.at(*mask, {10, 10}), 10);
    }
    // The switch went in as true, and without a mask of people it has to come out false.
    EXPECT_EQ(masks.frame.param.bUsingDeColorBlock, segmented);
  }
}

// A hand far from the face, and on the face a shadow with stubble. Without a mask of people nobody knows the hand.
TEST(SkinMasks, coverAllThatAMaskHasOfPeople) {
  Portrait portrait(1200, 1200, {{{300, 300}, 260}});
  const auto points = TestFrame(portrait).faces[0].points;
  const OutlinePoint cheek = {points[41].x, points[66].y}, hand = {1100, 1100};
  const Plane pixels = plane(*portrait.rgb);
  // Copied by value, because the loops below paint over the very cheek it is read from.
  const std::array skin = {pixels.row(cheek.y)[3 * cheek.x], pixels.row(cheek.y)[3 * cheek.x + 1],
                           pixels.row(cheek.y)[3 * cheek.x + 2]};
  // The hand is a square of 101 pixels a side, painted in the picture and also marked in the mask
  // of people.
  for (int y = -50; y <= 50; ++y)
    for (int x = -50; x <= 50; ++x) {
      std::ranges::copy(skin, pixels.row(hand.y + y) + 3 * (hand.x + x));
      plane(*portrait.person).row(hand.y + y)[hand.x + x] = 255;
    }
  // Stripes four pixels wide, in turn a fifth and a half as bright as the skin. At x = 0, 20 / 4 =
  // 5 is odd, so a channel of 200 becomes 100; from x = 4 on it becomes 40.
  for (int y = -20; y <= 20; ++y)
    for (int x = -20; x <= 20; ++x)
      for (int i = 0; i < 3; ++i)
        pixels.row(cheek.y + y)[3 * (cheek.x + x) + i] = static_cast<uint8_t>(skin[i] / ((x + 20) / 4 % 2 ? 2 : 5));
  for (const bool segmented : {true, false}) {
    TestFrame test(portrait);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    if (segmented) test.skin = maskOf(*portrait.person);
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const SkinMaskSet& set = masks.frame.masks;
    // With a mask of people, both the hand and the dark cheek count as nearly full skin; without
    // one, neither may get above 240. Clothes stay out either way.
    for (const OwnedBlock* mask : {&set.mskSkin, &set.mskSkinL, &set.mskSkinColor}) {
      EXPECT_EQ(masks.at(*mask, hand) > 240, segmented);
      EXPECT_EQ(masks.at(*mask, cheek) > 240, segmented);
      EXPECT_LT(masks.at(*mask, {300, 1100}), 10) << "clothes";
    }
    EXPECT_LT(masks.at(set.mskDecolor, cheek), 100) << "hair keeps its colour";
  }
}

// As long as softening goes by the faces' distance.
TEST(SkinMasks, aMaskThatMissesPartsOfAFaceIsRepaired) {
  Portrait portrait(800, 900);
  const auto points = TestFrame(portrait).faces[0].points;
  const Plane person = plane(*portrait.person);
  // Leaves of the person only a band of 61 rows around landmark 66, so that the chin is missing
  // from the mask.
  for (int y = 0; y < person.height; ++y)
    if (std::abs(y - points[66].y) > 30) std::fill_n(person.row(y), person.width, uint8_t{0});
  for (const bool adjusts : {false, true}) {
    TestFrame test(portrait);
    test.skin = maskOf(*portrait.person);
    Masks masks(test);
    masks.frame.param.bEnableDistanceAdjust = adjusts;
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    // Halfway between landmark 84 and the chin, which is below the band that was kept.
    const OutlinePoint chin = {points[kChin].x, (points[84].y + points[kChin].y) / 2};
    EXPECT_EQ(masks.at(masks.frame.masks.mskSkin, chin) > 150, adjusts);
  }
}

TEST(SkinMasks, switchesSayWhetherThereAreAnyAndWhetherFacesLimitThem) {
  Portrait portrait(800, 900);
  for (const bool goesByFaces : {true, false}) {
    TestFrame test(portrait);
    Masks masks(test);
    masks.frame.param.bUsingBackgroundMask = goesByFaces;
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    // When faces do not limit the mask, takeSkin skips the face template, and so nothing cuts the
    // lips out of the skin.
    EXPECT_EQ(masks.at(masks.frame.masks.mskSkin, test.faces[0].points[81]) < 40, goesByFaces) << "a lip";
    // Switched off, the call has to end with kNoPixels before it does any work.
    masks.frame.param.bUsingSkinMask = false;
    EXPECT_EQ(makeSkinMasks(masks.frame), Status(Cause::kNoPixels));
  }
}

TEST(SkinMasks, weighFacesByTheirLevels) {
  Portrait pair(1200, 600, {{{300, 300}, 240}, {{900, 300}, 240}});
  TestFrame test(pair);
  test.skin = maskOf(*pair.person);
  test.settings.faces[0].iSkinSoftLevel = 30;
  test.settings.faces[1].iSkinSoftLevel = 60;
  Masks masks(test);
  ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
  const auto cheek = [&](int face) {
    return masks.at(masks.frame.masks.mskSkin, {test.faces[face].points[41].x, test.faces[face].points[66].y});
  };
  // Weights go by the strongest level: 30 of 60 is half, and half of 255 is about 127. The face
  // with level 60 keeps nearly full weight.
  EXPECT_NEAR(cheek(0), 127, 10);
  EXPECT_GT(cheek(1), 230);
}

// Hair of the skin's own hue differs in its light alone. As bright as the skin, it is none: a bald head.
TEST(SkinMasks, fairHairIsNoSkinAndABaldHeadIs) {
  // At 75 percent of the skin's light the head counts as hair, at 100 percent as bald skin.
  for (const auto& [light, isSkin] : {std::pair(75, false), {100, true}}) {
    Portrait portrait(800, 900);
    const Plane pixels = plane(*portrait.rgb), hair = plane(*portrait.hair);
    const auto points = TestFrame(portrait).faces[0].points;
    const OutlinePoint cheek = {points[41].x, points[66].y}, shadow = {points[54].x, points[66].y};
    const uint8_t* skin = pixels.row(cheek.y) + 3 * cheek.x;
    // Worked out before the painting starts. With a light of 75, a channel of 200 becomes 150.
    const std::array colour = {skin[0] * light / 100, skin[1] * light / 100, skin[2] * light / 100};
    constexpr int kShadow = 30;  // pixels to each side
    for (int y = 0; y < 900; ++y)
      for (int x = 0; x < 800; ++x)
        if (hair.row(y)[x] > 128 || std::max(std::abs(x - shadow.x), std::abs(y - shadow.y)) < kShadow)
          std::ranges::copy(colour, pixels.row(y) + 3 * x);
    TestFrame test(portrait);
    test.skin = maskOf(*portrait.person);
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const OwnedBlock& weights = masks.frame.masks.mskSkinColor;
    int64_t sum = 0, count = 0;
    // Every fourth pixel is enough for a mean. Only pixels that are fully hair count, so the soft
    // edge of the hair does not blur the result.
    for (int y = 0; y < 900; y += 4)
      for (int x = 0; x < 800; x += 4)
        if (hair.row(y)[x] == 255) sum += masks.at(weights, {x, y}), ++count;
    // Together the two lines leave no middle ground: the mean has to be above 200 for a bald head
    // and below 30 for hair.
    EXPECT_EQ(sum / count > 200, isSkin);
    EXPECT_EQ(sum / count < 30, !isSkin);
    EXPECT_GT(masks.at(weights, cheek), 200);
    EXPECT_GT(masks.at(weights, shadow), 200) << "on the face, a shadow as dark as the hair is skin";
  }
}

TEST(SkinMasks, necksGoWithTheirFaces) {
  Portrait pair(1200, 600, {{{300, 250}, 200}, {{900, 250}, 200}});
  TestFrame test(pair);
  test.skin = maskOf(*pair.person);
  // Only the second face is given a level; the first is the one whose neck has to stay out of the
  // masks.
  test.settings.faces[1].iSkinSoftLevel = 60;
  Masks masks(test);
  ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
  for (const OwnedBlock* mask :
       {&masks.frame.masks.mskSkin, &masks.frame.masks.mskSkinL, &masks.frame.masks.mskDecolor}) {
    // With a nose root at row 250 and a chin at row 350, a share of 0.2 reads row 370, on the
    // neck, and 0.9 reads row 440, on the clothes.
    const auto below = [&](int face, double share) {  // the chin, in heights of the face
      const OutlinePoint chin = test.faces[face].points[kChin];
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
  const std::span<const uint8_t, 3> cheek(pixels.row(points[66].y) + 3 * points[41].x, 3);
  const HsvSkin skin;
  // Reads the portrait as it is at the time of the call, so the same lambda gives the masks before
  // and after the corners are painted.
  const auto makeMasks = [&] {
    TestFrame test(portrait);
    test.skin = maskOf(*portrait.person);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    Masks masks(test);
    masks.beauty.skinColor = &skin;
    EXPECT_TRUE(makeSkinMasks(masks.frame).ok());
    // A member is not moved by itself on return, hence the std::move. The masks outlive the frame
    // that made them.
    return std::move(masks.frame.masks);
  };
  const SkinMaskSet alone = makeMasks();
  constexpr int kSide = 20;
  // Opposite corners, so that a rectangle around all skin has to span the frame.
  for (const auto [left, top] : {OutlinePoint{0, 0}, {800 - kSide, 900 - kSide}})
    for (int y = top; y < top + kSide; ++y)
      for (int x = left; x < left + kSide; ++x) {
        std::ranges::copy(cheek, pixels.row(y) + 3 * x);
        person.row(y)[x] = 150;
      }
  const SkinMaskSet among = makeMasks();
  // Shows that the corners were really found. Otherwise the comparison below could pass without
  // the worked area ever having grown.
  EXPECT_GT(plane(*among.mskSkinColor).row(3)[3], 0) << "skin in a corner";
  for (const OwnedBlock SkinMaskSet::*mask :
       {&SkinMaskSet::mskSkin, &SkinMaskSet::mskSkinL, &SkinMaskSet::mskCF, &SkinMaskSet::mskCFInside,
        &SkinMaskSet::mskSkinColor, &SkinMaskSet::mskSkinColorL, &SkinMaskSet::mskDecolor}) {
    const ConstPlane before = plane(*(alone.*mask)), after = plane(*(among.*mask));
    // Leaves out the top and bottom eighth, where the corners differ on purpose. Of 900 rows it
    // compares 112 to 786, over their full width.
    for (int y = before.height / 8; y < before.height * 7 / 8; ++y)
      ASSERT_TRUE(std::equal(before.row(y), before.row(y) + before.width, after.row(y))) << y;
  }
}

// It would keep its old colour in the middle of a new one.
TEST(SkinMasks, aShiningNoseGetsTheColourOfItsFace) {
  Portrait portrait(800, 900);
  const OutlinePoint tip = TestFrame(portrait).faces[0].points[kNoseTip];
  constexpr int kRadius = 14;
  for (int y = -kRadius; y <= kRadius; ++y)
    for (int x = -kRadius; x <= kRadius; ++x)
      if (x * x + y * y <= kRadius * kRadius) {
        constexpr std::array<uint8_t, 3> kOrange = {255, 170, 70};
        std::ranges::copy(kOrange, plane(*portrait.rgb).row(tip.y + y) + 3 * (tip.x + x));
      }
  TestFrame test(portrait);
  test.skin = maskOf(*portrait.person);
  const LabSkin skin;
  Masks masks(test);
  // Only the pointer is kept, which is why skin is declared before masks and lives longer.
  masks.beauty.skinColorLab = &skin;
  ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
  // The highlight belongs to the face for recolouring, yet is not skin for softening, so the two
  // masks have to disagree here.
  EXPECT_GT(masks.at(masks.frame.masks.mskSkinColor, tip), 200);
  EXPECT_LT(masks.at(masks.frame.masks.mskSkin, tip), 50) << "only its colour changes";
}

// Beside nose, mouth and eyes, where faces have their shadows.
TEST(SkinMasks, shadowsAreBrightenedInFull) {
  Portrait portrait(800, 900);
  // 0.59 is just below the 0.6 that makeBrightenMask asks of the nose; below it the mask stays
  // blank.
  for (const float certainty : {0.59f, 1.0f}) {
    TestFrame test(portrait);
    test.skin = maskOf(*portrait.person);
    test.faces[0].confidences[kNosePart] = certainty;
    const LabSkin skin;
    Masks masks(test);
    masks.beauty.skinColorLab = &skin;
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    const auto& points = test.faces[0].points;
    const auto beside = [&](float share) {  // the nose, in widths of the face
      // The spots have a radius of a tenth of this width. A share of 0.05 is meant to fall inside
      // one, and 0.17 beyond its softened edge.
      const int distance = static_cast<int>(share * length(placeOf(points[17]) - placeOf(points[1])));
      return masks.at(masks.frame.masks.mskBrighten, {points[66].x - distance, points[66].y});
    };
    EXPECT_EQ(beside(0) > 250, certainty == 1);
    EXPECT_EQ(beside(0.05f) > 250, certainty == 1);
    EXPECT_EQ(beside(0.17f), 0);
    for (const int feature : {24, 81})  // a brow's end and a corner of the mouth
      EXPECT_LT(masks.at(masks.frame.masks.mskBrighten, points[feature]), 40) << feature;
  }
}

TEST(SkinMasks, theBrighterTheSkinTheLessItsLightIsCorrected) {
  Portrait portrait(800, 900);
  const auto points = TestFrame(portrait).faces[0].points;
  const OutlinePoint cheek = {points[41].x, points[66].y}, shine = {points[54].x, points[66].y};
  constexpr int kRadius = 20;
  // A grey square of 41 pixels a side with all channels at 240, bright enough for both luma curves
  // to cut its weight to less than half.
  for (int y = -kRadius; y <= kRadius; ++y)
    std::fill_n(plane(*portrait.rgb).row(shine.y + y) + 3 * (shine.x - kRadius), 3 * (2 * kRadius + 1), 240);
  for (const int inLab : {0, 1}) {
    TestFrame test(portrait);
    test.skin = maskOf(*portrait.person);
    test.settings.skinColors[0] = {.bEnabled = 1, .iSkinColorMode = inLab};
    const HsvSkin hsv;
    const LabSkin lab;
    Masks masks(test);
    // One of the two pointers is set, to match the mode in the settings, which chooses the luma
    // curve.
    masks.beauty.skinColor = inLab ? nullptr : &hsv;
    masks.beauty.skinColorLab = inLab ? &lab : nullptr;
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    EXPECT_GT(masks.at(masks.frame.masks.mskSkinColor, shine), 200) << "its colour";
    // Both masks start from the same weights, and only this one is weighed by luma, so bright skin
    // fades here alone.
    EXPECT_LT(masks.at(masks.frame.masks.mskSkinColorL, shine), 100);
    EXPECT_GT(masks.at(masks.frame.masks.mskSkinColorL, cheek), 180);
  }
}

TEST(SkinMasks, aRetouchedFaceBringsItsNeckWithAllSpots) {
  Portrait portrait(800, 900);
  const auto points = TestFrame(portrait).faces[0].points;
  // A fifth of the way from nose root to chin, measured down from the chin: with rows 250 and 350
  // that is row 370, on the neck.
  const OutlinePoint spot = {points[kChin].x, points[kChin].y + (points[kChin].y - points[kNoseRoot].y) / 5};
  // A dark spot of 9 by 9 pixels, small enough to be filled when the skin's tones are grown and
  // shrunk again.
  for (int y = -4; y <= 4; ++y) std::fill_n(plane(*portrait.rgb).row(spot.y + y) + 3 * (spot.x - 4), 3 * 9, 60);
  for (const int isRetouched : {0, 1}) {
    TestFrame test(portrait);
    test.skin = maskOf(*portrait.person);
    test.settings.faces.fill({.iSkinSoftLevel = 100});
    test.settings.retouchedFaces.bEnable = isRetouched;
    Masks masks(test);
    ASSERT_TRUE(makeSkinMasks(masks.frame).ok());
    // Unless the face is retouched, the dark spot leaves a gap in the neck's weight.
    EXPECT_EQ(masks.at(masks.frame.masks.mskFusion, spot) > 200, isRetouched == 1);
    EXPECT_LT(masks.at(masks.frame.masks.mskFusion, points[96]), 40) << "an eye";
  }
}

TEST(SkinMasks, aFarTargetInHsvRecoloursNothingButSkin) {
  Portrait portrait(800, 900);
  const auto weightsFor = [&](const Hsv& target) {
    TestFrame test(portrait);
    test.skin = maskOf(*portrait.person);
    test.settings.skinColors[0] = {.bEnabled = 1, .fTargetH = target.h, .fTargetS = target.s, .fTargetV = target.v};
    const HsvSkin skin = {.color = {0.5f, 0.3f, 0.7f}};
    Masks masks(test);
    masks.beauty.skinColor = &skin;
    EXPECT_TRUE(makeSkinMasks(masks.frame).ok());
    return std::move(masks.frame.masks.mskSkinColor);
  };
  // The near target equals the skin's colour, so nothing is added. The far one is 36 degrees off
  // in hue, past the 30 where the ramp ends, and 30 off in value, a third of the way from 25 to
  // 40, so its weights grow a little.
  const OwnedBlock near = weightsFor({0.5f, 0.3f, 0.7f}), far = weightsFor({0.6f, 0.3f, 1});
  int more = 0;
  for (int y = 0; y < near->i32Height; ++y)
    for (int x = 0; x < near->i32Width; ++x) {
      const int before = plane(*near).row(y)[x], after = plane(*far).row(y)[x];
      // Growth is in proportion, by at most 0.65 of the weight, so a pixel without weight gains
      // none. The 1 allows for rounding.
      ASSERT_LE(after, 2 * before + 1) << x << ", " << y;
      more += after > before;
    }
  // Without this, a target that changed nothing would pass too.
  EXPECT_GT(more, 100);
}

TEST(Glasses, rimsAreCutOutOfMasks) {
  Face face;
  face.glasses.labels.assign(std::array{1, 0});
  // Twelve points for each eye, on ellipses around (60, 50) and (140, 50) with radii of 30 and 20.
  // The first eye's points start at (30, 50), its left end.
  for (int i = 0; i < 24; ++i) {
    const double angle = 2 * M_PI * (i % 12) / 12;
    face.glasses.points.add(
        {static_cast<int>((i < 12 ? 60 : 140) - 30 * std::cos(angle)), static_cast<int>(50 - 20 * std::sin(angle))});
  }
  const OwnedBlock mask = testing::filledBlock(200, 100, 255);
  ASSERT_TRUE(removeGlassByOutline(nullptr, {&face, 1}, 200, 100, plane(*mask)).ok());
  // The outline itself is cut, while the middle of the lens at column 60 stays.
  EXPECT_EQ(plane(*mask).row(50)[30], 0);
  EXPECT_EQ(plane(*mask).row(50)[60], 255) << "behind the glass";
  EXPECT_EQ(plane(*mask).row(50)[170], 255) << "an eye without glass";
  EXPECT_EQ(plane(*mask).row(45)[100], 255) << "no bridge to nowhere";
  // With both eyes behind glass there is a bridge between the lenses. The mask is used again, so
  // the places checked next are ones that still held 255.
  face.glasses.labels[1] = 1;
  ASSERT_TRUE(removeGlassByOutline(nullptr, {&face, 1}, 200, 100, plane(*mask)).ok());
  EXPECT_EQ(plane(*mask).row(45)[100], 0);
  EXPECT_EQ(plane(*mask).row(50)[170], 0);
}

// Of two round glasses only the left one has a dark rim.
TEST(Glasses, skinBehindRimlessOnesIsSoftened) {
  constexpr int kWidth = 480, kHeight = 240, kRadius = 60, kMiddles[] = {140, 340};
  testing::GuardedImage frame(kPixelNV21, kWidth, kHeight);
  // Both planes are flat, so the ring painted below is the only edge in the picture.
  for (int i = 0; i < 2; ++i) fillPlane(plane(*frame, i), 150);
  Face face;
  face.glasses.labels.assign(std::array{1, 1});
  for (const int middle : kMiddles)
    for (int i = 0; i < 12; ++i) {
      const double angle = 2 * M_PI * i / 12;
      face.glasses.points.add({static_cast<int>(middle - kRadius * std::cos(angle)),
                               static_cast<int>(kHeight / 2 - kRadius * std::sin(angle))});
    }
  // The ring is under 4 pixels to each side of the left circle and stays in the left half. The
  // right glass has landmarks but nothing to see.
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth / 2; ++x)
      if (std::abs(std::hypot(x - kMiddles[0], y - kHeight / 2) - kRadius) < 4) plane(*frame).row(y)[x] = 40;
  // A quarter of the frame's size: the row through the middles is 120 in the frame and 30 here.
  const OwnedBlock mask = testing::filledBlock(kWidth / 4, kHeight / 4, 255);
  ASSERT_TRUE(removeGlassByBlur(nullptr, *frame, {&face, 1}, plane(*mask)).ok());
  const uint8_t* row = plane(*mask).row(kHeight / 8);
  // The left rim at x = 80 is column 20 of the mask. The right circle's edges at 280 and 400,
  // where landmarks lie but no rim shows, have to keep their full weight.
  EXPECT_EQ(row[(kMiddles[0] - kRadius) / 4], 0);
  for (const int place : {kMiddles[0], kMiddles[1] - kRadius, kMiddles[1], kMiddles[1] + kRadius})
    EXPECT_EQ(row[place / 4], 255) << place;
}

}  // namespace
}  // namespace kelo
