/*
 * Paints drawn portraits, mostly through the C interface of the makeup engine, and checks where
 * and how strongly the picture changes. Portrait gives the frame, landmarks and masks. TestEngine
 * holds the engine, and its paint() yields one number per pixel, which sum() adds up, whole or
 * under a predicate on the pixel's index. Masks, lip records and other findings are set before the
 * paint or fit that should use them. They stay in the engine between calls, and several tests rely
 * on how long.
 */
#include "kelo/face_makeup.h"

#include <random>

#include "engines/face_makeup/engine.h"
#include "engines/face_makeup/testing/makeup.h"
#include "imagelib/base/face.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/outline/outline_record.h"
#include "testing/failing_memory.h"
#include "testing/failing_threads.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::in;
using testing::Level;
using testing::Portrait;
using testing::sum;
using testing::TestEngine;

// Stops at the last sample of the last row, since a buffer need not have padding after it. Padding
// between rows is part of the result and is compared too.
std::vector<uint8_t> lumaOf(testing::GuardedImage& image) {
  const Plane luma = plane(*image);
  return {luma.data, luma.data + luma.pitch * (luma.height - 1) + luma.width};
}

TEST(FaceMakeup, EachKindLiesWhereItBelongs) {
  Portrait portrait(600, 660);
  struct Case {
    MakeupTemplateType type;
    Level level;
    const OwnedBlock& ground;
    double share;  // of the change that lies there
  };
  const Case cases[] = {
      {kMakeupLipColor, &MakeupParam::iLip, portrait.lips, 0.8},
      {kMakeupIris, &MakeupParam::iIris, portrait.eyes, 0.8},
      {kMakeupEyelight, &MakeupParam::iEyelight, portrait.eyes, 0.8},
      {kMakeupBlush, &MakeupParam::iBlush, portrait.skin, 0.98},
      {kMakeupEyeshadow, &MakeupParam::iEyeshadow, portrait.skin, 0.8},
      {kMakeupFaceshadow, &MakeupParam::iFaceshadow, portrait.skin, 0.9},
      {kMakeupEyebrow, &MakeupParam::iEyebrow, portrait.person, 1},
      {kMakeupEyeline, &MakeupParam::iEyeline, portrait.person, 1},
      {kMakeupEyelash, &MakeupParam::iEyelash, portrait.person, 1},
      {kMakeupBling, &MakeupParam::iBling, portrait.person, 1},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.type);
    TestEngine engine;
    engine.wear(test.type, test.level);
    const VImage skin = VBlk2Img(portrait.skin.get());
    EXPECT_EQ(KELOFM_SetSegmentParam(engine, &skin), kOk);
    const std::vector<int> changes = engine.paint(portrait);
    EXPECT_GT(sum(changes), 500);
    // With a share of 0.8 and a total change of 1000, at least 800 must lie on the ground. A share
    // of 1 allows no change outside the person.
    EXPECT_GE(static_cast<double>(sum(changes, in(test.ground, 128))), test.share * static_cast<double>(sum(changes)));
    // The index runs row by row, so i % 600 is the column. The left half must hold between 0.3 and
    // 0.7 of the change, which fails if one side is left out.
    const auto isOnLeft = [](size_t i) { return i % 600 < 300; };
    EXPECT_NEAR(static_cast<double>(sum(changes, isOnLeft)) / static_cast<double>(sum(changes)), 0.5, 0.2);
  }
}

TEST(FaceMakeup, EachFaceHasItsOwnLevelAndNothingStays) {
  Portrait portrait(900, 400, {{{150, 200}, 180}, {{450, 200}, 180}, {{750, 200}, 180}});
  // Each face has a strip of 300 columns to itself. Pixel 1350 lies in column 450, and 450 / 300
  // gives face 1.
  const auto ofFace = [](size_t face) { return [face](size_t i) { return i % 900 / 300 == face; }; };
  TestEngine engine;
  ASSERT_EQ(engine.take(kMakeupLipColor), kOk);
  engine.wish(&MakeupParam::iLip, 100, 0);
  engine.wish(&MakeupParam::iLip, 0, 1);
  engine.wish(&MakeupParam::iLip, 40, 2);
  const std::vector<int> changes = engine.paint(portrait);
  EXPECT_EQ(sum(changes, ofFace(1)), 0);
  EXPECT_GT(sum(changes, ofFace(2)), 100);
  // Level 100 must change more than one and a half times as much as level 40; the exact ratio of
  // 2.5 isn't asked for.
  EXPECT_GT(sum(changes, ofFace(0)), 3 * sum(changes, ofFace(2)) / 2);

  engine.wish(&MakeupParam::iLip, 0);
  EXPECT_EQ(sum(engine.paint(portrait)), 0);
}

// Somebody is painted first, so that the engine has something to forget. The empty list is refused
// with kNullArgument, yet the refusal must also clear the faces, since the run that follows
// succeeds and leaves the frame as it came.
TEST(FaceMakeup, NobodyKeepsTheMakeupOfWhoHasLeft) {
  Portrait portrait(600, 660);
  for (const bool isVideo : {false, true}) {
    TestEngine engine(isVideo);
    engine.wear(kMakeupLipColor, &MakeupParam::iLip);
    EXPECT_GT(sum(engine.paint(portrait)), 500);
    testing::GuardedImage frame = portrait.nv21();
    const VOUTLINES nobody = {.iOutlineNumOneFace = kFacePoints, .iConfidNum = 10};  // as an empty list gives it
    EXPECT_EQ(KELOFM_PreMakeup(engine, frame.get(), &nobody), kNullArgument);
    EXPECT_EQ(KELOFM_RunMakeup(engine, frame.get(), frame.get()), kOk);
    EXPECT_TRUE(testing::samePicture(*frame, *portrait.nv21()));
  }
}

TEST(FaceMakeup, LipsThatWereSearchedInVainAreHidden) {
  Portrait portrait(900, 400, {{{150, 200}, 180}, {{450, 200}, 180}});
  const VOUTLINES outlines = portrait.outlines();
  const OwnedBlock mask = testing::filledBlock(900, 400, 255);
  // The -1 marks lips that were searched for and not found. The box includes its right and bottom
  // ends, hence 899 and 399 for a picture of 900 by 400.
  MakeupLipSegRecord lips[2] = {{{}, {}, -1}, {VBlk2Img(mask.get()), {0, 0, 899, 399}, 0}};
  for (const bool isVideo : {false, true}) {
    TestEngine engine(isVideo);
    engine.wear(kMakeupLipColor, &MakeupParam::iLip);
    const auto changes = [&] {
      const std::vector<int> all = engine.paint(portrait);
      const auto isLeft = [](size_t i) { return i % 900 < 300; };
      return std::pair(sum(all, isLeft), sum(all) - sum(all, isLeft));
    };
    EXPECT_GT(changes().first, 100);
    EXPECT_EQ(KELOFM_SetLipSegParam_WH(engine, &outlines, lips, 900, 400), kOk);
    const auto [hidden, seen] = changes();
    EXPECT_EQ(hidden, 0);
    EXPECT_GT(seen, 100);
    const MakeupDeformOutput output = engine.output();
    EXPECT_EQ(output.iEntryNum, 4);
    MakeupLipSegRecord nowhere[2] = {lips[0], lips[1]};
    // The width of a box that starts here doesn't fit 32 bits. Such a mask counts as lying
    // nowhere, so the second mouth stays bare too.
    nowhere[1].box.left = INT32_MIN;
    EXPECT_EQ(KELOFM_SetLipSegParam_WH(engine, &outlines, nowhere, 900, 400), kOk);
    EXPECT_EQ(changes(), std::pair(int64_t{0}, int64_t{0}));
    // Nothing of what was found for an earlier frame stays.
    EXPECT_EQ(KELOFM_SetLipSegParam_WH(engine, &outlines, nullptr, 900, 400), kNullArgument);
    EXPECT_EQ(changes(), std::pair(int64_t{0}, int64_t{0}));
    EXPECT_EQ(KELOFM_SetLipSegParam_WH(engine, &outlines, lips, 0, 400), kInvalidValue);
    EXPECT_EQ(changes(), std::pair(int64_t{0}, int64_t{0}));
  }

  // The same rule seen inside the engine. While no face has a mask, lips are painted by their
  // landmarks. Once one face has a mask, the face without one gets level 0. The area of a Face
  // ends before its right and bottom, unlike the box of a record.
  MakeupEngine engine(false, nullptr);
  engine.wishes.fill({.iLip = 100});
  std::vector<Face> faces = facesOf(&outlines);
  EXPECT_TRUE(engine.prepare(*portrait.nv21(), faces, {}).ok());
  EXPECT_GT(engine.levels[0].tintedLips, 0);
  faces[1].lips = {plane(*mask), {0, 0, 900, 400}, 255};
  EXPECT_TRUE(engine.prepare(*portrait.nv21(), faces, {}).ok());
  EXPECT_EQ(engine.levels[0].tintedLips, 0);
  EXPECT_GT(engine.levels[1].tintedLips, 0);
}

TEST(FaceMakeup, KnowsWhoWearsGlassesAndWhoseMouthIsOpen) {
  Portrait portrait(900, 400, {{{150, 200}, 180}, {{450, 200}, 180}});
  const VOUTLINES outlines = portrait.outlines();
  constexpr int kRims = 24;
  // Labels and rims are listed face after face, two labels and kRims points for each. The first
  // face has label 1 on both eyes and its rims at zero.
  int32_t none[4] = {}, labels[] = {1, 1, 1, 2}, rims[2 * kRims][2] = {};  // the second one's right lens is dark
  float confidences[] = {1, 1, 1, 1};
  for (int i = 0; i < kRims; ++i) {
    // Skips the first face's landmarks, then takes one eye of the second face for twelve rim
    // points and the other eye for the rest. For i = 13 the offset in x is -10 + 10 = 0, so the
    // point lies in the column of landmark 52.
    const int32_t* lid = outlines.pptOutlines + 2 * (kFacePoints + (i < kRims / 2 ? 40 : 52));
    rims[kRims + i][0] = lid[0] - 10 + 10 * (i % 12);  // and the rims cross the lids
    rims[kRims + i][1] = (lid[1] + lid[5]) / 2;
  }
  const MakeupLRotRecord folds = {2, 2, none, kRims, rims, 2, confidences};
  const MakeupLRotRecord glasses = {2, 2, labels, kRims, rims, 2, confidences};
  MakeupEngine photo(false, nullptr);
  photo.wishes.fill({.iEyelash = 100, .iEyeshadow = 100});
  EXPECT_EQ(KELOFM_SetLRotParam(&photo, &folds, &glasses), kOk);
  EXPECT_EQ(KELOFM_PreCalcPoints(&photo, 900, 400, &outlines, 0, nullptr), kOk);
  EXPECT_GT(std::ranges::min(photo.levels[0].eyeshadow), 50);
  EXPECT_GT(std::ranges::min(photo.levels[0].lashes), 20);
  EXPECT_GT(photo.levels[1].eyeshadow[0], 50);
  EXPECT_EQ(photo.levels[1].eyeshadow[1], 0);
  EXPECT_EQ(photo.levels[1].lashes[0], 0);
  // The coordinates are zero or more, so neither expression overflows. Rims at the ends of the
  // 32-bit range cross no lid, and the lashes come back.
  for (auto& [x, y] : rims) x = INT32_MAX - x, y = INT32_MIN + y;  // nowhere
  EXPECT_EQ(KELOFM_SetLRotParam(&photo, &folds, &glasses), kOk);
  EXPECT_EQ(KELOFM_PreCalcPoints(&photo, 900, 400, &outlines, 0, nullptr), kOk);
  EXPECT_GT(photo.levels[1].lashes[0], 20);

  MakeupEngine video(true, nullptr);
  // The two mouths are drawn alike, so the status decides: 0.4 counts as open and 0.6 as closed.
  const MakeupLipStatus mouths[] = {{.fClosed = 0.4f}, {.fClosed = 0.6f}};
  EXPECT_EQ(KELOFM_SetLipStatus(&video, &outlines, mouths), kOk);
  video.wishes.fill({.iLip = 100});
  EXPECT_EQ(KELOFM_PreCalcPoints(&video, 900, 400, &outlines, 0, nullptr), kOk);
  ASSERT_EQ(video.faces.size(), 2u);
  EXPECT_TRUE(video.faces[0].fitted.hasOpenMouth);
  EXPECT_FALSE(video.faces[1].fitted.hasOpenMouth);
}

// A finding holds however often the engine paints after it. The first finding that is set after a
// paint starts a new photo and drops the older ones. Even a call that is refused with
// kNullArgument does so, which is why the lips are painted as usual at the end.
TEST(FaceMakeup, WhatWasFoundCountsUntilTheNextPhotosFirstFinding) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const MakeupLipSegRecord none = {{}, {}, -1};
  TestEngine engine;
  engine.wear(kMakeupLipColor, &MakeupParam::iLip);
  const std::vector<int> usual = engine.paint(portrait);
  EXPECT_EQ(KELOFM_SetLipSegParam_WH(engine, &outlines, &none, 600, 660), kOk);
  for (int photo = 0; photo < 2; ++photo) EXPECT_EQ(sum(engine.paint(portrait)), 0);
  EXPECT_EQ(KELOFM_SetSegmentParam(engine, nullptr), kNullArgument);
  EXPECT_EQ(engine.paint(portrait), usual);
}

// Creation reports kInvalidValue and still hands out an engine, so the code alone doesn't tell a
// caller that there is nothing to use. That engine must paint the same picture as one with
// threads, pixel by pixel.
TEST(FaceMakeup, WorksWithoutThreadsOfItsOwn) {
  Portrait portrait(600, 660);
  MakeupEngine* made = nullptr;
  testing::threadsFail = true;
  EXPECT_EQ(KELOFM_CreateMakeupEngine(&made, 0), kInvalidValue);
  testing::threadsFail = false;
  ASSERT_NE(made, nullptr);
  TestEngine alone(made), usual;
  for (TestEngine* engine : {&alone, &usual}) engine->wear(kMakeupBlush, &MakeupParam::iBlush);
  const std::vector<int> changes = alone.paint(portrait);
  EXPECT_GT(sum(changes), 500);
  EXPECT_EQ(changes, usual.paint(portrait));
}

TEST(FaceMakeup, AnOpenMouthKeepsItsTeeth) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const auto x = [&](int point) { return outlines.pptOutlines[2 * point]; };
  const auto y = [&](int point) -> int32_t& { return outlines.pptOutlines[2 * point + 1]; };
  const int middleY = (y(78) + y(84)) / 2;
  // Opens a gap of 14 rows around the middle between landmarks 78 and 84.
  for (const int upper : {88, 89, 90}) y(upper) = middleY - 7;
  for (const int lower : {92, 93, 94}) y(lower) = middleY + 7;
  TestEngine engine;
  engine.wear(kMakeupLipColor, &MakeupParam::iLip);
  const auto isBetweenLips = [&](size_t i) {
    return i % 600 == static_cast<size_t>(x(89)) && std::abs(static_cast<int>(i / 600) - middleY) <= 4;
  };
  // Lips that touch are painted, wherever their landmarks are.
  EXPECT_GT(sum(engine.paint(portrait), isBetweenLips), 50);
  // Puts light grey pixels into the gap, three bytes for each. The landmarks stay where they are,
  // so the different result comes from what the picture shows there.
  for (int row = middleY - 7; row < middleY + 7; ++row)
    std::fill_n(plane(*portrait.rgb).row(row) + 3 * x(88), 3 * (x(90) - x(88)), uint8_t{220});
  const std::vector<int> changes = engine.paint(portrait);
  EXPECT_GT(sum(changes), 500);
  EXPECT_EQ(sum(changes, isBetweenLips), 0);
}

// The lower inner landmarks hang 14 rows under the upper ones although the drawn lips touch, so
// the picture has to tell that the mouth is closed. The answer must not depend on how a format
// stores its chroma.
TEST(FaceMakeup, LipsThatTouchArePaintedAlikeInAllFormats) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  for (const auto& [upper, lower] : {std::pair(88, 94), {89, 93}, {90, 92}})
    outlines.pptOutlines[2 * lower + 1] = outlines.pptOutlines[2 * upper + 1] + 14;
  TestEngine engine;
  engine.wear(kMakeupLipColor, &MakeupParam::iLip);
  std::vector<std::vector<uint8_t>> painted;
  for (const uint32_t format : {kPixelNV21, kPixelNV12, kPixelYV12}) {
    testing::GuardedImage image(format, 600, 660);
    ASSERT_TRUE(convertImage(*portrait.nv21(), *image).ok());
    EXPECT_EQ(KELOFM_PreMakeup(engine, &*image, &outlines), kOk);
    EXPECT_EQ(KELOFM_RunMakeup(engine, &*image, &*image), kOk);
    painted.push_back(lumaOf(image));
    EXPECT_EQ(painted.back(), painted[0]) << format;
  }
}

TEST(FaceMakeup, LooksAtTheLightFirst) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  testing::GuardedImage bright = portrait.nv21(), dim = portrait.nv21();
  for (int y = 0; y < dim->i32Height; ++y)
    for (int x = 0; x < dim->i32Width; ++x) plane(*dim).row(y)[x] /= 4;
  TestEngine engine;
  MakeupParam param = {.iBlush = 100, .iFaceshadow = 100, .iBling = 100, .iLightFaceWhole3D = 60};
  KELOFM_SetParam(engine, &param, 0);
  const auto levels = [&]() -> const MakeupLevelRecord& {
    MakeupLevelOutput output;
    EXPECT_EQ(KELOFM_GetLevelParamOutputArray(engine, &output), kOk);
    EXPECT_EQ(output.iCount, 5);
    return *output.pEntries[0].pLevels;
  };
  // Fits without a picture, so the level shows the light that the engine remembers, not one it
  // measures now.
  const auto fit = [&](int resetsLight) {
    EXPECT_EQ(KELOFM_PreCalcPoints(engine, 600, 660, &outlines, resetsLight, nullptr), kOk);
    return levels().left.iBlush;
  };
  fit(0);
  const int usual = fit(0);
  EXPECT_GE(usual, 98);
  EXPECT_GE(levels().right.iBlush, 98);  // bling
  EXPECT_EQ(levels().right.iWarp3D, 60);

  EXPECT_EQ(KELOFM_PreMakeup(engine, &*dim, &outlines), kOk);
  const int dimmed = levels().left.iBlush;
  EXPECT_LT(dimmed, usual / 2);
  EXPECT_EQ(KELOFM_PreCalcParams(engine, &*dim, &outlines), kOk);
  // Light measured by PreCalcParams lasts through fits that have no picture, until a new photo
  // begins or resetsLight is set.
  EXPECT_EQ(fit(0), dimmed);
  EXPECT_EQ(fit(0), dimmed);
  EXPECT_EQ(KELOFM_SetSegmentParam(engine, nullptr), kNullArgument);  // what somebody finds is the next photo's
  EXPECT_EQ(fit(0), usual);
  EXPECT_EQ(KELOFM_PreCalcParams(engine, &*dim, &outlines), kOk);
  EXPECT_EQ(fit(1), usual);
  EXPECT_EQ(KELOFM_PreMakeup(engine, &*bright, &outlines), kOk);
  EXPECT_GT(levels().left.iBlush, 2 * dimmed);
  VImage withoutChroma = *dim;
  withoutChroma.ppu8Plane[1] = nullptr;
  EXPECT_EQ(KELOFM_PreCalcParams(engine, &withoutChroma, &outlines), kInvalidValue);
}

TEST(FaceMakeup, KnowsWhatLightInThreeDimensionsFallsOn) {
  const struct {
    MakeupTemplateType type;
    MakeupLightFamily family;
    // The first number is for Phong light, the second for PBR light. 0 means no such light, 1
    // light on the eyes and 2 light on the lips.
    std::array<int32_t, 2> kinds;
  } kCases[] = {{kMakeup3DLightEye, kMakeupPhongLight, {1, 0}},
                {kMakeup3DLightPBREye, kMakeupPBRLight, {0, 1}},
                {kMakeup3DLightPBRLip, kMakeupPBRLight, {0, 2}}};
  for (const auto& [type, family, kinds] : kCases) {
    MakeupEngine engine(false, nullptr);
    const MakeupTemplate light = {.iType = type, .iIs3DLight = family, .iIs3D = 1};
    EXPECT_EQ(KELOFM_UpdateMakeupTemplate(&engine, &light, 1), kOk);
    EXPECT_EQ(engine.lightKinds, kinds) << type;
  }
}

TEST(FaceMakeup, GlitterIsWeakerOnlyWhereItsPartIsDoubtful) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  // Half the confidence gives half the level: 100 * 0.5 = 50 for the third entry, the lips. The
  // entries of the eyes keep theirs.
  outlines.pOutConfidence[kLipsPart] = 0.5f;
  TestEngine engine;
  engine.wear(kMakeupBling, &MakeupParam::iBling);
  EXPECT_EQ(KELOFM_PreCalcPoints(engine, 600, 660, &outlines, 0, nullptr), kOk);
  const MakeupDeformOutput output = engine.output();
  ASSERT_GE(output.iEntryNum, 3);
  for (const int eye : {0, 1}) EXPECT_GT(output.pEntries[eye].iLevel, 90);
  EXPECT_NEAR(output.pEntries[2].iLevel, 50, 1) << "on lips";
}

TEST(FaceMakeup, LipsThatTouchArePaintedAsOneWhateverTheirMaskLeavesOut) {
  Portrait portrait(1200, 1320);
  const VOUTLINES outlines = portrait.outlines();
  int32_t* points = outlines.pptOutlines;
  for (const auto& [upper, lower] : {std::pair(88, 94), {89, 93}, {90, 92}})
    points[2 * lower + 1] = points[2 * upper + 1] + 6;
  // Inner landmarks 6 rows apart still count as touching. The change is measured halfway, 3 rows
  // under the upper one.
  const size_t x = points[2 * 89], y = points[2 * 89 + 1] + 3;
  const auto changeBetweenLips = [&] {
    const OwnedBlock mask = testing::filledBlock(1200, 1320, 255);
    // Clears the six rows from the upper landmark to just above the lower one, so the mask has a
    // gap right where the lips meet.
    for (size_t row = y - 3; row < y + 3; ++row) std::fill_n(plane(*mask).row(static_cast<int>(row)), 1200, uint8_t{0});
    const MakeupLipSegRecord lips = {VBlk2Img(mask.get()), {0, 0, 1199, 1319}, 0};
    TestEngine engine;
    engine.wear(kMakeupLipColor, &MakeupParam::iLip);
    EXPECT_EQ(KELOFM_SetLipSegParam(engine, &outlines, &lips), kOk);
    const int change = engine.paint(portrait)[1200 * y + x];
    // Other renderers would show a hole there as a pale line.
    const MakeupDeformEntry& entry = engine.output().pEntries[1];
    const int32_t *upper = entry.pSrcPts[13], *lower = entry.pSrcPts[16];
    const uint8_t* row = plane(*entry.pTemplImg).row((upper[1] + lower[1]) / 2);
    EXPECT_GT(row[4 * upper[0] + 3], 50);
    return change;
  };
  EXPECT_GT(changeBetweenLips(), 5);
  // The inner edges are now 66 rows apart, so the mouth counts as open and the same pixel has to
  // stay bare.
  for (const int lower : {92, 93, 94}) points[2 * lower + 1] += 60;
  EXPECT_EQ(changeBetweenLips(), 0);
}

TEST(FaceMakeup, APreviewLeavesOutAnUpperLipThatIsFoldedOver) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  TestEngine engine(true);
  engine.wear(kMakeupLipColor, &MakeupParam::iLip);
  const auto triangles = [&] {
    EXPECT_EQ(KELOFM_PreCalcPoints(engine, 600, 660, &outlines, 0, nullptr), kOk);
    return engine.output().pEntries[1].iTriNum;
  };
  // These are 22 triangles around the lips, 16 on them and 6 in the gap between them.
  EXPECT_EQ(triangles(), 44);
  // Lifts the inner edge of the upper lip 9 rows above its outer edge at landmark 78. Left are 8
  // triangles on the lower lip and 10 around it.
  for (const int inner : {88, 89, 90}) outlines.pptOutlines[2 * inner + 1] = outlines.pptOutlines[2 * 78 + 1] - 9;
  EXPECT_EQ(triangles(), 18);
}

TEST(FaceMakeup, ContourReachesUpToTheHairline) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const int brows = outlines.pptOutlines[2 * 21 + 1], nose = outlines.pptOutlines[2 * 68 + 1];
  const auto foreheadWith = [&](float hairline) {
    TestEngine engine;
    engine.wear(kMakeupFaceshadow, &MakeupParam::iFaceshadow);
    const OwnedBlock mask = testing::filledBlock(600, 660, 255);
    // The hairline is given in parts of the distance from brows to nose. With brows at row 200,
    // the nose at 300 and 0.7, the mask starts at row 130, and the contour's top must lie within 5
    // rows of it.
    const int end = brows - static_cast<int>(hairline * static_cast<float>(nose - brows));
    for (int row = 0; row < end; ++row) std::fill_n(plane(*mask).row(row), 600, uint8_t{0});
    const VImage skin = VBlk2Img(mask.get());
    EXPECT_EQ(KELOFM_SetSegmentParam(engine, &skin), kOk);
    EXPECT_EQ(KELOFM_PreCalcPoints(engine, 600, 660, &outlines, 0, nullptr), kOk);
    const MakeupDeformOutput output = engine.output();
    constexpr int kMiddle = 7;
    return output.pEntries[0].pDstPts[kMiddle][1] - end;
  };
  for (const float hairline : {0.7f, 1.1f}) EXPECT_NEAR(foreheadWith(hairline), 0, 5);
}

TEST(FaceMakeup, ContourOfAVideoLeavesAHiddenMouthAlone) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  TestEngine engine(true);
  engine.wear(kMakeupFaceshadow, &MakeupParam::iFaceshadow);
  const auto trianglesAfter = [&](int frames) {
    for (int i = 0; i < frames; ++i) KELOFM_PreCalcPoints(engine, 600, 660, &outlines, 0, nullptr);
    return engine.output().pEntries[0].iTriNum;
  };
  const int whole = trianglesAfter(10);
  // The doubt has to last before it counts: two frames change nothing, ten more do, so a short
  // drop in confidence doesn't make the contour flicker. The six triangles that go are those
  // between the lower lip and the chin.
  outlines.pOutConfidence[kLipsPart] = 0.5f;
  EXPECT_EQ(trianglesAfter(2), whole);
  const int rest = trianglesAfter(10);
  EXPECT_EQ(rest, whole - 6);
}

TEST(FaceMakeup, BlushCoversWhatShines) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const auto at = [&](int point, int axis) { return outlines.pptOutlines[2 * point + axis]; };
  const int x = (at(3, 0) + at(66, 0)) / 2, y = (at(48, 1) + at(66, 1)) / 2;
  const auto changeWith = [&](int shine) {
    TestEngine engine;
    engine.wear(kMakeupBlush, &MakeupParam::iBlush);
    const OwnedBlock mask = testing::filledBlock(600, 660, 255);
    // Cuts a square out of the mask, centred on the measured pixel. With shine 0 the loop doesn't
    // run and the mask stays whole. With 12 the hole is 24 by 24, and blush has to cover it at
    // full strength.
    for (int row = y - shine; row < y + shine; ++row)
      std::fill_n(plane(*mask).row(row) + x - shine, 2 * shine, uint8_t{0});
    const VImage skin = VBlk2Img(mask.get());
    EXPECT_EQ(KELOFM_SetSegmentParam(engine, &skin), kOk);
    return engine.paint(portrait)[size_t{600} * y + x];
  };
  EXPECT_GT(changeWith(0), 5);
  EXPECT_EQ(changeWith(12), changeWith(0));
}

TEST(FaceMakeup, AMaskMayShowAllButTheSkin) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const std::vector<Face> faces = facesOf(&outlines);
  const OwnedBlock others = testing::filledBlock(600, 660, 0);
  for (int y = 0; y < 660; ++y)
    std::transform(plane(*portrait.skin).row(y), plane(*portrait.skin).row(y) + 600, plane(*others).row(y),
                   [](uint8_t skin) { return static_cast<uint8_t>(255 - skin); });
  MakeupEngine engine(false, nullptr);
  DrawnMakeup blush(kMakeupBlush);
  ASSERT_TRUE(engine.update(blush.templates()).ok());
  engine.wishes.fill({.iBlush = 100});
  std::vector<std::vector<uint8_t>> painted;
  // The subject is the mask value that stands for skin. The second mask is 255 minus the first, so
  // with subject 0 it says the same thing.
  for (const uint8_t subject : {255, 0}) {
    testing::GuardedImage image = portrait.nv21();
    const Mask skin = {.samples = plane(subject ? *portrait.skin : *others), .subject = subject};
    ASSERT_TRUE(engine.prepare(*image, faces, skin).ok());
    ASSERT_TRUE(engine.paint(*image, *image).ok());
    painted.push_back(lumaOf(image));
  }
  EXPECT_EQ(painted[0], painted[1]);
}

TEST(FaceMakeup, AMaskThatMissesMostOfAFaceDoesNotLimitBlush) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  const auto x = [&](int point) { return outlines.pptOutlines[2 * point]; };
  const auto changesWith = [&](int end) {
    TestEngine engine;
    engine.wear(kMakeupBlush, &MakeupParam::iBlush);
    const OwnedBlock mask = testing::filledBlock(600, 660, 0);
    for (int row = 0; row < 660; ++row) std::fill_n(plane(*mask).row(row), end, uint8_t{255});
    const VImage skin = VBlk2Img(mask.get());
    EXPECT_EQ(KELOFM_SetSegmentParam(engine, &skin), kOk);
    const std::vector<int> changes = engine.paint(portrait);
    EXPECT_EQ(engine.paint(portrait), changes) << "the same photo once more";
    return sum(changes, [&](size_t i) { return static_cast<int>(i % 600) > x(57); });
  };
  const int64_t whole = changesWith(600);
  EXPECT_GT(whole, 1000);
  // A mask that ends a third of the way from landmark 0 to 18 misses too much and is ignored, so
  // the result equals that of a full mask. One that ends at three quarters is believed, and the
  // far side loses most of its blush.
  EXPECT_EQ(changesWith((2 * x(0) + x(18)) / 3), whole);
  EXPECT_LT(changesWith((x(0) + 3 * x(18)) / 4), whole / 4);
}

TEST(FaceMakeup, LipstickFillsTheMaskOfLipsWhoseLandmarksAreOff) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  constexpr int kOff = 5;
  // Lifts the lower outline by five rows, so the landmarks leave out a strip that the mask still
  // shows as lips.
  for (const int point : {82, 83, 84, 85, 86}) outlines.pptOutlines[2 * point + 1] -= kOff;
  const MakeupLipSegRecord lips = {VBlk2Img(portrait.lips.get()), {0, 0, 599, 659}, 0};
  TestEngine engine;
  engine.wear(kMakeupLipColor, &MakeupParam::iLip);
  ASSERT_EQ(KELOFM_SetLipSegParam(engine, &outlines, &lips), kOk);
  const std::vector<int> changes = engine.paint(portrait);
  const auto isOnLips = in(portrait.lips);
  int bare = 0;
  for (size_t i = 0; i < changes.size(); ++i) bare += isOnLips(i) && changes[i] < 5;
  EXPECT_EQ(bare, 0);

  // A mask that ends in the middle of the lips doesn't go on beside its area.
  const OwnedBlock half = testing::filledBlock(10, 10, 255);
  const int end = outlines.pptOutlines[2 * 78];
  // The mask has just 10 by 10 samples, which are stretched over a box from the left edge to
  // landmark 78. The check allows one more column for its end.
  const MakeupLipSegRecord left = {VBlk2Img(half.get()), {0, 0, end, 659}, 0};
  ASSERT_EQ(KELOFM_SetLipSegParam(engine, &outlines, &left), kOk);
  EXPECT_EQ(sum(engine.paint(portrait), [=](size_t i) { return static_cast<int>(i % 600) > end + 1; }), 0);
}

TEST(FaceMakeup, AFaceCutByTheEdgeIsPaintedAsFarAsItIsSeen) {
  // The centres lie 5 or 10 pixels from each edge in turn, so much of a face of size 260 is cut
  // off.
  for (const PointF centre : {PointF{10, 200}, PointF{395, 200}, PointF{200, 5}, PointF{200, 395}}) {
    Portrait portrait(400, 400, {{centre, 260}});
    TestEngine engine;
    for (const auto type : {kMakeupBlush, kMakeupFaceshadow, kMakeupLipColor, kMakeupEyeshadow, kMakeupIris})
      ASSERT_EQ(engine.take(type), kOk);
    MakeupParam param = {.iEyeshadow = 100, .iIris = 100, .iBlush = 100, .iLip = 100, .iFaceshadow = 100};
    KELOFM_SetParam(engine, &param, -1);
    EXPECT_GT(sum(engine.paint(portrait)), 100);
  }
}

TEST(FaceMakeup, SurvivesAnyOutline) {
  Portrait portrait(120, 90, {{{60, 45}, 60}});
  const VOUTLINES outlines = portrait.outlines();
  TestEngine engine;
  for (const auto type : {kMakeupEyebrow, kMakeupEyeshadow, kMakeupEyelight, kMakeupIris, kMakeupBlush, kMakeupLipColor,
                          kMakeupFaceshadow, kMakeupBling})
    ASSERT_EQ(engine.take(type), kOk);
  MakeupParam param;
  // Writes MAKEUP_LEVELS numbers in a row, so the levels have to follow each other in MakeupParam,
  // with iEyebrow as the first.
  std::fill_n(&param.iEyebrow, MAKEUP_LEVELS, 100);
  KELOFM_SetParam(engine, &param, -1);
  std::mt19937 random(5);
  for (int round = 0; round < 60; ++round) {
    // From a few pixels to far beyond the frame.
    std::uniform_int_distribution<int32_t> move(-(2 << round / 2), 2 << round / 2);
    // The reach doubles every second round, from 2 in the first to 2 << 29 in the last, which
    // still fits 32 bits with 45 added.
    for (int i = 0; i < 2 * kFacePoints; ++i) outlines.pptOutlines[i] = 45 + move(random);
    testing::GuardedImage image = portrait.nv21();
    ASSERT_EQ(KELOFM_PreMakeup(engine, &*image, &outlines), kOk);
    ASSERT_EQ(KELOFM_RunMakeup(engine, &*image, &*image), kOk);
    ASSERT_TRUE(image.intact());
  }
}

TEST(FaceMakeup, SaysSoWithoutMemory) {
  Portrait portrait(240, 130, {{{60, 65}, 90}, {{180, 65}, 90}});  // one face may fail alone
  const VOUTLINES outlines = portrait.outlines();
  TestEngine engine;
  engine.wear(kMakeupEyeshadow, &MakeupParam::iEyeshadow);
  const auto paint = [&](testing::GuardedImage& image) {
    const int64_t prepared = KELOFM_PreMakeup(engine, &*image, &outlines);
    return prepared == kOk ? KELOFM_RunMakeup(engine, &*image, &*image) : prepared;
  };
  testing::GuardedImage whole = portrait.nv21();
  ASSERT_EQ(paint(whole), kOk);
  // Each round has a new copy of the frame but the same engine, so a paint that ran out of memory
  // must not spoil a later one. A result of kOk has to come with the whole picture, not with one
  // face missing.
  for (testing::FailingMemory memory(3); memory.nextRound();) {
    testing::GuardedImage image = portrait.nv21();
    const int64_t result = memory.during([&] { return paint(image); });
    // A sort that gets no memory does without.
    if (result == kOk)
      EXPECT_EQ(lumaOf(image), lumaOf(whole));
    else
      EXPECT_EQ(result, kOutOfMemory);
  }
}

}  // namespace
}  // namespace kelo
