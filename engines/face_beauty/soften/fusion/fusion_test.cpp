/*
 * Checks that skin retouched elsewhere reaches the right pixels of a frame and that the masks for
 * softening shrink to match. Most tests build a Scene, which makes the frame's masks and a picture
 * of its face, then call fuseFaces directly and compare luma or mask weights with their state
 * before. Others run the whole soften feature, with the faces named in the settings or delivered
 * by a Network, which has an AI-skin engine process the frame first. Log level and the artificial
 * delay outlive a test, so whoever sets them puts them back.
 */
#include "engines/face_beauty/soften/fusion/fusion.h"

#include <gtest/gtest.h>

#include <climits>
#include <thread>

#include "engines/ai_skin/testing/models.h"
#include "engines/face_beauty/soften/masks/skin_masks.h"
#include "engines/face_beauty/soften/soften_feature.h"
#include "engines/face_beauty/soften/testing/cheeks.h"
#include "engines/face_beauty/testing/frame.h"
#include "kelo/ai_skin.h"
#include "standins/zorp/zorp_control.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::leftCheek;
using testing::Portrait;
using testing::rightCheek;
using testing::TestFrame;
using testing::TestModels;

// At work on a frame.
struct Network {
  Network(Portrait& portrait, const VImage& frame, const TestModels& models) {
    const VFACES faces = portrait.faces();
    const VOUTLINES outlines = portrait.outlines();
    const AISkinParam param = {1, 1, 1, {models.path()}, 0};
    EXPECT_EQ(keloAISkinCreateEngine(&engine), 0);
    EXPECT_EQ(keloAISkinSetParam(&faces, &outlines, nullptr, &frame, &param, engine), 0);
    EXPECT_EQ(keloAISkinProcess(&frame, engine), 0);
  }
  // The release takes the pointer's address and nulls the pointer. In the test where a client
  // releases first, this call gets one that is null already.
  ~Network() { keloAISkinReleaseEngine(&engine); }

  // Settings are given the address of this member, not its value, so a Network has to outlive each
  // run that uses it.
  AISkinEngine* engine = nullptr;
};

// Of luma, between two columns and above a row.
int largestChange(TestFrame& test, int left, int right, int bottom = INT_MAX) {
  int largest = 0;
  // Both ends are exclusive. The default bottom is cut to the frame's height here, but `right` is
  // not cut to the width, so callers must keep it within the frame.
  for (int y = 0; y < std::min(test.image->i32Height, bottom); ++y)
    for (int x = left; x < right; ++x) largest = std::max(largest, std::abs(test.change(x, y)));
  return largest;
}

// A frame whose masks stand, and a picture of its face in which everything is `change` brighter.
struct Scene {
  // Members are initialised in the order of their declaration: `test` first, then `beauty`, which
  // comes from it, then `frame`, which is given `beauty`. Reordering them would read what is not
  // yet built.
  explicit Scene(Portrait& portrait, int change)
      : test(portrait),
        beauty(test.get()),
        frame{.beauty = beauty, .param = {.customPyramid = 3}, .masks = {}, .curves = {}},
        picture(kPixelNV21, 500, 500, 0) {
    beauty.mattedPeople = maskOf(*portrait.person);
    frame.param.noiseLut.fill(255);
    frame.param.faceSoftenLevel.fill(60);
    frame.param.faceFullFusionLevel.fill(30);
    // Fusion reads these masks and takes weight from them, so they must stand before a test calls
    // fuseFaces.
    EXPECT_TRUE(makeSkinMasks(frame).ok());
    // Only a view of the frame. Its pixels are copied so that editing the picture leaves the frame
    // alone. The rect is 500 by 500 as well, so picture and frame match pixel for pixel.
    const VImage part = imagePart(*test.image, face.rect.left, face.rect.top, 500, 500);
    copyPlanes(part, *picture);
    for (int y = 0; y < 500; ++y)
      for (int x = 0; x < 500; ++x) {
        uint8_t& luma = plane(*picture).row(y)[x];
        // Neighbours move in opposite directions: with a change of 10, two pixels of 120 become
        // 110 and 130. The mean stays, because an even shift would count as light, which fusion
        // leaves to the frame.
        luma = static_cast<uint8_t>(std::clamp(luma + ((x + y) % 2 ? change : -change), 0, 255));
      }
    // The face shares the picture's pixels, so tests that edit `picture` later change what gets
    // fused.
    face.skin = *picture;
  }

  TestFrame test;
  BeautyFrame beauty;
  SoftenFrame frame;
  RetouchedFace face = {.rect = {50, 100, 550, 600}};
  testing::GuardedImage picture;
};

TEST(Fusion, bringsSkinBackAndLeavesTheRest) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 10);
  const auto& points = scene.test.faces[0].points;
  const Pixel cheek = leftCheek(points), eye = points[kLeftPupil];
  ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
  // The picture differs by 10 here. Most of that must arrive, while the pupil, which is no skin,
  // keeps its exact value.
  EXPECT_GE(std::abs(scene.test.change(cheek.x, cheek.y)), 7);
  EXPECT_EQ(scene.test.change(eye.x, eye.y), 0);
  // The rect starts at row 100, so this is its second row: nothing may be fused so close to the
  // border, or a line would show.
  for (int x = 0; x < 600; ++x) ASSERT_EQ(scene.test.change(x, 101), 0) << "the picture's edge";
}

TEST(Fusion, blemishesThatTheRetouchedFaceLacksAreGone) {
  Portrait portrait(600, 700);
  // Taken before the blemishes are painted into the portrait, so it can serve both as the
  // retouched face and as the expected result.
  testing::GuardedImage clean = portrait.nv21();
  // No reference here: the temporary TestFrame is gone at the end of the statement.
  const auto points = TestFrame(portrait).faces[0].points;
  const Pixel nose = points[kNoseTip], root = points[kNoseRoot], chin = points[kChin];
  // Forehead, both cheeks and chin, placed by landmarks: the first lies half a nose's length above
  // the root of the nose.
  const Pixel blemishes[] = {{root.x, root.y - (nose.y - root.y) / 2},
                             {leftCheek(points).x, nose.y},
                             {rightCheek(points).x, nose.y},
                             {chin.x, (points[kLipBottom].y + chin.y) / 2}};
  constexpr int kRadius = 6;
  for (const auto [x, y] : blemishes)
    for (int dy = -kRadius; dy <= kRadius; ++dy)
      for (int dx = -kRadius; dx <= kRadius; ++dx)
        if (dx * dx + dy * dy <= kRadius * kRadius)
          for (int i = 0; i < 3; ++i) plane(*portrait.rgb).row(y + dy)[3 * (x + dx) + i] /= 2;
  // Built only now, so that frame and masks come from the blemished portrait. The clean part then
  // replaces the picture, at the offset of the scene's rect.
  Scene scene(portrait, 0);
  copyPlanes(imagePart(*clean, 50, 100, 500, 500), *scene.picture);
  ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
  for (const auto [x, y] : blemishes)
    EXPECT_NEAR(plane(*scene.test.image).row(y)[x], plane(*clean).row(y)[x], 4) << x << ", " << y;
}

// A pimple is only partly there in a picture of a quarter of the face's size; the rest of it goes too. Features keep
// all.
TEST(Fusion, whatASmallPictureCannotShowGoesWithItsBlemish) {
  // A spot 9 pixels across shrinks to about 2 in the small picture. The depth must stay below the
  // skin's luma, or the subtraction below would wrap around in a byte.
  constexpr int kScale = 4, kRadius = 4, kDepth = 58;
  Portrait portrait(1200, 1400);
  Scene scene(portrait, 0);
  const auto& points = scene.test.faces[0].points;
  const Pixel pimple = leftCheek(points), mole = rightCheek(points);
  const VRECT rect = {100, 200, 1100, 1200};
  testing::GuardedImage small(kPixelNV21, widthOf(rect) / kScale, heightOf(rect) / kScale, 0);
  OwnedImage clean;
  // Made before the spots are drawn, so the small picture shows neither of them.
  ASSERT_TRUE(makeFacePicture(nullptr, *scene.test.image, rect, small->i32Width, small->i32Height, clean).ok());
  copyPlanes(*clean, *small);
  const Plane luma = plane(*scene.test.image);
  const int skin = luma.row(pimple.y)[pimple.x];
  for (const Pixel spot : {pimple, mole})
    for (int y = -kRadius; y <= kRadius; ++y)
      for (int x = -kRadius; x <= kRadius; ++x)
        if (x * x + y * y <= kRadius * kRadius) luma.row(spot.y + y)[spot.x + x] -= kDepth;
  const int dark = luma.row(mole.y)[mole.x];
  OwnedBlock& spots = scene.test.findings.spots;
  ASSERT_TRUE(spots.create(nullptr, 1200, 1400).ok());
  fillPlane(plane(*spots), 0);
  // Marks what is to stay. Pimple and mole are equally large and dark, so only this box around the
  // mole can explain why one goes and the other remains.
  fillPlane(plane(*spots).part(mole.x - 30, mole.y - 30, 60, 60), 255);
  const Pixel lash = points[kLeftPupil];
  const int eye = luma.row(lash.y)[lash.x];
  const RetouchedFace face = {.rect = rect, .skin = *small};
  ASSERT_TRUE(fuseFaces(scene.frame, {&face, 1}).ok());
  EXPECT_NEAR(luma.row(pimple.y)[pimple.x], skin, 7);
  EXPECT_EQ(luma.row(mole.y)[mole.x], dark) << "what is to stay";
  EXPECT_EQ(luma.row(lash.y)[lash.x], eye);
}

TEST(Fusion, showsNoEdgeAndKeepsSpots) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 10);
  scene.face.rect.left = 300;  // through the middle of the face
  // The rect now starts 250 columns further right, so the picture has to lose its first 250
  // columns to stay in register with the frame.
  scene.face.skin = imagePart(*scene.picture, 250, 0, 250, 500);
  const auto& points = scene.test.faces[0].points;
  const auto [x, y] = rightCheek(points);
  OwnedBlock& spots = scene.test.findings.spots;
  ASSERT_TRUE(spots.create(nullptr, 600, 700).ok());
  fillPlane(plane(*spots), 0);
  fillPlane(plane(*spots).part(x - 10, y - 10, 20, 20), 255);
  ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
  EXPECT_EQ(scene.test.change(x, y), 0);
  // The box of the spot ends 9 rows below its centre, so 20 rows below is plain skin again and
  // takes the change.
  EXPECT_GE(std::abs(scene.test.change(x, y + 20)), 7);
  // Includes columns 300 and 301, the first two of the picture, where a hard edge would jump by
  // 10.
  EXPECT_LE(largestChange(scene.test, 0, 302), 1);
}

TEST(Fusion, theFramesLightStays) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 0);
  for (int y = 0; y < 500; ++y)
    for (int x = 0; x < 500; ++x) plane(*scene.picture).row(y)[x] = plane(*scene.picture).row(y)[x] * 4 / 5;
  ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
  EXPECT_LE(largestChange(scene.test, 0, 600), 2);
}

TEST(Fusion, whatIsFusedIsSoftenedLess) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 0);
  scene.frame.param.faceSoftenLevel.fill(65);  // halfway from the full fusion's 30 to 100
  const Pixel cheek = leftCheek(scene.test.faces[0].points);
  const auto weightOn = [&](const OwnedBlock& mask) {
    const Plane weights = plane(*mask);
    // The masks have a size of their own, so the cheek's position is scaled from the 600 by 700
    // frame to theirs.
    return weights.row(cheek.y * weights.height / 700)[cheek.x * weights.width / 600];
  };
  const int before = weightOn(scene.frame.masks.skin);
  // Without some weight here beforehand, the zero expected after fusion would prove nothing.
  ASSERT_GT(weightOn(scene.frame.masks.spots), 0);
  ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
  // (65 - 30) / (100 - 30) is 0.5, so half of the skin's weight is left for softening.
  EXPECT_NEAR(weightOn(scene.frame.masks.skin), before / 2, 5);
  EXPECT_EQ(weightOn(scene.frame.masks.spots), 0);
}

TEST(Fusion, aForeheadOfTheNetworkLosesHalfAsMuchSoftening) {
  Portrait portrait(600, 700);
  int weights[2];
  for (const bool isOfNetwork : {false, true}) {
    // A new scene for each pass, since fusion has already taken weight from the masks of the last
    // one.
    Scene scene(portrait, 0);
    scene.face.isOfNetwork = isOfNetwork;
    ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
    const auto& points = scene.test.faces[0].points;
    // A point on the forehead: midway between the outer brows, and above them by a third of their
    // distance to the cheek edges.
    const int x = (points[kOuterBrows[0]].x + points[kOuterBrows[1]].x) / 2,
              y = points[kOuterBrows[0]].y - (points[kCheekEdges[0]].y - points[kOuterBrows[0]].y) / 3;
    const Plane skin = plane(*scene.frame.masks.skin);
    weights[isOfNetwork] = skin.row(y * skin.height / 700)[x * skin.width / 600];
  }
  // Compares what was lost from a full 255. If the library's face leaves 109, a loss of 146, the
  // network's should leave about 182, a loss of 73.
  EXPECT_NEAR(255 - weights[1], (255 - weights[0]) / 2, 3);
}

TEST(Fusion, anUnchangedPictureChangesNothing) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 0);
  ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
  EXPECT_EQ(largestChange(scene.test, 0, 600), 0);
}

TEST(Fusion, aNetworkThatChangesNothingGivesThePhotoBackButForItsFinestGrain) {
  const TestModels models(0);
  Portrait portrait(600, 700);
  Scene scene(portrait, 0);
  Network network(portrait, *scene.test.image, models);
  // No faces are passed in this test: fuseRetouchedSkin finds them through the engine that the
  // settings name.
  scene.test.settings.aiSkin = &network.engine;
  ASSERT_TRUE(fuseRetouchedSkin(scene.frame).ok());
  EXPECT_LE(largestChange(scene.test, 0, 600), 6);
}

TEST(Fusion, facesThatOverlapShareTheirChange) {
  Portrait portrait(600, 700);
  Scene alone(portrait, 10), both(portrait, 10);
  ASSERT_TRUE(fuseFaces(alone.frame, {&alone.face, 1}).ok());
  // Two windows on one picture, 100 columns apart, so both cover frame columns 150 to 449 with the
  // same change of 10. Simply added, they would give 20 there; the bound of 11 below rules that
  // out.
  const VImage left = imagePart(*both.picture, 0, 0, 400, 500), right = imagePart(*both.picture, 100, 0, 400, 500);
  const RetouchedFace faces[] = {{.rect = {50, 100, 450, 600}, .skin = left},
                                 {.rect = {150, 100, 550, 600}, .skin = right}};
  ASSERT_TRUE(fuseFaces(both.frame, faces).ok());
  for (int y = 0; y < 700; ++y)
    for (int x = 200; x < 400; ++x) ASSERT_NEAR(both.test.change(x, y), alone.test.change(x, y), 4) << x << ", " << y;
  EXPECT_LE(largestChange(both.test, 0, 600), 11);
}

TEST(Fusion, aFaceThatIsNotToBeSoftenedStaysAsItIs) {
  Portrait portrait(800, 400, {{{200, 200}, 180}, {{600, 200}, 180}});
  TestFrame test(portrait);
  test.people = maskOf(*portrait.person);
  // Only the second face has softening switched on, although both get a retouched picture.
  test.settings.faces[1] = {.bEnableSkinSoften = 1, .iSkinSoftLevel = 30};
  test.settings.retouchedFaces = {.bEnable = 1, .nFace = 2, .rtFaces = {{0, 0, 400, 400}, {400, 0, 800, 400}}};
  testing::GuardedImage pictures = portrait.nv21();
  // Flipping this bit on every other pixel moves luma by 8, up or down depending on its value.
  for (int y = 0; y < 400; ++y)
    for (int x = y % 2; x < 800; x += 2) plane(*pictures).row(y)[x] ^= 8;
  for (int i = 0; i < 2; ++i) {
    test.settings.retouchedFaces.imgGtr[i] = imagePart(*pictures, 400 * i, 0, 400, 400);
    // Ties each picture to a face of the frame by its index.
    test.settings.retouchedFaces.sortID[i] = i;
  }
  ASSERT_TRUE(test.run(kSoftenFeature).ok());
  const auto& points = test.faces[0].points;
  // Half the distance from nose to chin, below the chin: with the nose at 220 and the chin at 260,
  // rows from 280 on are not checked on the left side.
  const int neck = points[kChin].y + (points[kChin].y - points[kNoseTip].y) / 2;
  EXPECT_LE(largestChange(test, 0, 400, neck), 2);
  EXPECT_GE(largestChange(test, 400, 800), 7);
}

TEST(Fusion, picturesOfSomethingElseAreRefused) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 0);
  fillPlane(plane(*scene.picture), 20);
  OwnedBlock skin;
  ASSERT_TRUE(skin.create(nullptr, scene.frame.masks.skin->i32Width, scene.frame.masks.skin->i32Height).ok());
  // A copy from before the call, to show that a refusal leaves the masks as they were, and not
  // only the pixels.
  copyPlane(plane(*scene.frame.masks.skin), plane(*skin));
  EXPECT_EQ(fuseFaces(scene.frame, {&scene.face, 1}), Status(Cause::kMismatch));
  EXPECT_EQ(largestChange(scene.test, 0, 600), 0);
  EXPECT_TRUE(testing::samePixels(plane(*scene.frame.masks.skin), plane(*skin))) << "it is softened as ever";

  FBGtrParam param = {.bEnable = 1, .nFace = 5};
  // Five equal entries, of which the last four are then spoilt in one way each: format, face
  // index, a rect beyond the frame, and a rect 499 wide but 500 high. The first only becomes odd
  // in width and must survive.
  for (int i = 0; i < 5; ++i) param.rtFaces[i] = scene.face.rect, param.imgGtr[i] = *scene.picture;
  param.imgGtr[1].u32PixelArrayFormat = kPixelGray;
  param.sortID[2] = 7;
  param.rtFaces[3].right = 9000;
  param.rtFaces[4].left = 51;
  --param.imgGtr[0].i32Width;
  const testing::LogCapture log;
  // The expected lines appear at this level only, so it is raised just around the call.
  setEngineLogLevel(kLogProgress);
  const std::vector<RetouchedFace> usable = usableFaces(param, *scene.test.image, scene.test.faces);
  setEngineLogLevel(kLogFailures);
  for (const char* line :
       {"id=1, imgGtr is null or format is not NV21", "id=2, sortID=7", "AIRect[3] OutOfImg", "AIRect[4] error!"})
    EXPECT_EQ(log.count(line), 1) << line;
  ASSERT_EQ(usable.size(), 1u);
  EXPECT_EQ(usable[0].skin.i32Width, 498);
  // Of 499 columns 498 are used, and the rect shrinks along: 500 * 498 / 499 is 498 in whole
  // numbers, and 50 + 498 is 548.
  EXPECT_EQ(usable[0].rect.right, 548) << "the last column of an odd picture is left out, with what it shows";
}

TEST(Fusion, theSmallestPictureAndPlaceAreSafe) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 0);
  for (const int size : {2, 3, 11}) {
    // The place is 2 by 2 pixels, while the pictures are as large, odd, or much larger. Their
    // offset of 250, 200 is the place's own position within the scene's rect.
    const FBGtrParam param = {
        .nFace = 1, .rtFaces = {{300, 300, 302, 302}}, .imgGtr = {imagePart(*scene.picture, 250, 200, size, size)}};
    const std::vector<RetouchedFace> usable = usableFaces(param, *scene.test.image, scene.test.faces);
    ASSERT_EQ(usable.size(), 1u);
    EXPECT_TRUE(fuseFaces(scene.frame, usable).ok()) << size;
  }
}

TEST(Fusion, theNetworksSkinComesBack) {
  const TestModels models;
  Portrait portrait(700, 760);
  TestFrame test(portrait);
  test.people = maskOf(*portrait.person);
  test.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 60});
  Network network(portrait, *test.image, models);
  test.settings.aiSkin = &network.engine;
  // A library that is enabled but has no face does not count as a second source, so the network's
  // skin is still taken.
  test.settings.retouchedFaces.bEnable = 1;  // but without a face
  {
    const testing::LogCapture log;
    setEngineLogLevel(kLogProgress);
    EXPECT_TRUE(test.run(kSoftenFeature).ok());
    setEngineLogLevel(kLogFailures);
    for (const char* line : {"SkinSoften:  Start!", "VGetCurrentMask", "AISkin enable", "AIFusion: End!",
                             "yuvSoften_MThread", "SkinSoften: End!"})
      EXPECT_EQ(log.count(line), 1) << line;
  }

  TestFrame without(portrait);
  without.people = maskOf(*portrait.person);
  without.settings.faces = test.settings.faces;
  EXPECT_TRUE(without.run(kSoftenFeature).ok());
  int differing = 0;
  for (int y = 0; y < 760; ++y)
    for (int x = 0; x < 700; ++x) differing += plane(*test.image).row(y)[x] != plane(*without.image).row(y)[x];
  // About 4 % of the 532000 pixels. The other run softens with the same settings but has no
  // engine, so the difference comes from the network.
  EXPECT_GT(differing, 20000);
}

TEST(Fusion, ofTwoSourcesAtOnceNoneIsTaken) {
  const TestModels models;
  Portrait portrait(400, 440);
  TestFrame both(portrait), none(portrait);
  testing::GuardedImage picture = portrait.nv21();
  for (int y = 0; y < 440; ++y)
    for (int x = y % 2; x < 400; x += 2) plane(*picture).row(y)[x] ^= 8;
  Network network(portrait, *both.image, models);
  both.settings.aiSkin = &network.engine;
  // This face covers the whole frame, so both sources have something to offer. The result must
  // then equal that of softening without either.
  both.settings.retouchedFaces = {.bEnable = 1, .nFace = 1, .rtFaces = {{0, 0, 400, 440}}, .imgGtr = {*picture}};
  for (TestFrame* frame : {&both, &none}) {
    frame->people = maskOf(*portrait.person);
    frame->settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 60});
    EXPECT_TRUE(frame->run(kSoftenFeature).ok());
  }
  EXPECT_TRUE(testing::samePixels(plane(*both.image), plane(*none.image)));
}

TEST(Fusion, itsClientMayReleaseTheEngineMeanwhile) {
  const TestModels models(0);
  Portrait portrait(300, 330);
  delayZorpAt("zorpSessionRun", 30);
  // The session run is drawn out above, so that these delays let the release fall at different
  // moments of the feature's run.
  for (const int delay : {0, 5, 20, 40, 80}) {
    TestFrame test(portrait);
    test.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 60});
    Network network(portrait, *test.image, models);
    test.settings.aiSkin = &network.engine;
    std::thread client([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(delay));
      keloAISkinReleaseEngine(&network.engine);
    });
    // An expectation that goes on after failure: returning here would destroy a thread not yet
    // joined, which ends the program.
    EXPECT_TRUE(test.run(kSoftenFeature).ok());
    // Must come before the pointer is read and before the Network releases it again, or two
    // threads would use it at once.
    client.join();
    EXPECT_EQ(network.engine, nullptr);
  }
  delayZorpAt("zorpSessionRun", 0);
}

}  // namespace
}  // namespace kelo
