/*
 * Runs the feature on drawn portraits and measures what it changes in the frame. Most tests
 * compare lift(), the mean change in the dark ring under an eye, between two frames that differ in
 * one respect, such as light, level or a fold. Others count changed pixels to show that a face, or
 * all of the frame, was left alone. Sizes and tolerances belong to the drawn face, so a change to
 * the drawing can move them.
 */
#include "engines/face_beauty/pouches/depouch_feature.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/testing/frame.h"
#include "face_model/standard_face.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::relight;
using testing::TestFrame;

constexpr FaceBeautyParam kDepouch = {.bEnableDepouch = 1, .iDepouchLevel = 100};

void retouch(TestFrame& frame, const FaceBeautyParam& levels) { frame.retouch(kDepouchFeature, levels); }

// The middle of the dark ring that the drawn face has under an eye.
Pixel ringUnder(const Face& face, int pupil) {
  // The width of the right eye serves for both pupils. With an eye 40 pixels wide the ring's
  // middle is 20 rows below the pupil.
  const int eye = face.points[kRightEye.first + 6].x - face.points[kRightEye.first].x;
  return {face.points[pupil].x, face.points[pupil].y + eye / 2};
}

// How much lighter a ring has become.
int lift(TestFrame& frame, int pupil) {
  // Takes the mean of four by four pixels around the middle, so that a single rounded sample
  // doesn't decide a test.
  const auto [x, y] = ringUnder(frame.faces[0], pupil);
  int sum = 0;
  for (int row = y - 2; row < y + 2; ++row)
    for (int column = x - 2; column < x + 2; ++column) sum += frame.change(column, row);
  return sum / 16;
}

TEST(Depouch, lightensTheRingsAndNothingElse) {
  for (const int width : {400, 700, 1500}) {
    SCOPED_TRACE(width);
    Portrait portrait(width, width);
    TestFrame frame(portrait);
    retouch(frame, kDepouch);
    EXPECT_GT(lift(frame, kLeftPupil), 6);
    EXPECT_GT(lift(frame, kRightPupil), 6);
    const auto& points = frame.faces[0].points;
    for (int y = 0; y < width; ++y)
      for (int x = 0; x < width; ++x) {
        const int change = std::abs(frame.change(x, y));
        // Changes are allowed between the pupil and the tip of the nose in height, and between two
        // points of the outline in width, without the columns of the lower nose. Elsewhere not
        // even a change of 1 passes.
        const bool isBelowEyes = y > points[kLeftPupil].y && y < points[kNoseTip].y && x > points[1].x &&
                                 x < points[17].x && (x < points[kLowerNose[0]].x || x > points[kLowerNose[1]].x);
        ASSERT_LE(change, isBelowEyes ? 60 : 0) << x << ", " << y;
        const bool isEye = plane(*portrait.eyes).row(y)[x] == 255;
        ASSERT_LE(change, isEye ? 4 : 60) << "the eye at " << x << ", " << y;
      }
  }
}

TEST(Depouch, growsWithTheLevelOnLightAndDarkSkin) {
  Portrait light(600, 700), dark(600, 700);
  relight(dark, 45, 0, 600);
  // The strip is the middle 30 columns. It tells dark skin in good light from light skin in dim
  // light: fadesInDimLight darkens the whole face about as much, without a strip, and expects
  // hardly any lift.
  relight(dark, 300, 285, 315);  // dark skin shines as brightly as any other
  int least = 1;
  for (const int level : {25, 50, 100}) {
    SCOPED_TRACE(level);
    TestFrame onLight(light), onDark(dark);
    for (TestFrame* frame : {&onLight, &onDark}) retouch(*frame, {.bEnableDepouch = 1, .iDepouchLevel = level});
    EXPECT_GT(lift(onLight, kLeftPupil), least);
    // The repair works on brightened pixels and its change is divided by the same gain afterwards,
    // so darker skin is lifted in proportion: 20 on light skin asks for 9 here, give or take 2.
    EXPECT_NEAR(lift(onDark, kLeftPupil), lift(onLight, kLeftPupil) * 45 / 100, 2);
    least = lift(onLight, kLeftPupil);
  }
}

TEST(Depouch, fadesInDimLight) {
  Portrait portrait(600, 700);
  TestFrame bright(portrait);
  retouch(bright, kDepouch);
  // Dimming lowers the skin and its light together, so it isn't taken for dark skin and made up
  // for. At 50 percent about 0.3 of the bright lift is left, so 10 becomes 3, and at 40 percent
  // nothing, each within 2.
  for (const auto& [percent, share] : {std::pair{50, 0.3}, {40, 0.0}}) {
    SCOPED_TRACE(percent);
    Portrait dimmed(600, 700);
    relight(dimmed, percent, 0, 600);
    TestFrame dim(dimmed);
    retouch(dim, kDepouch);
    EXPECT_NEAR(lift(dim, kLeftPupil), lift(bright, kLeftPupil) * share, 2);
  }
}

// In a photo with less red on one side.
TEST(Depouch, bringsEachRingToTheColourOfTheCheekBelowIt) {
  for (const int side : {0, 300}) {
    Portrait portrait(600, 700);
    for (int y = 0; y < 700; ++y)
      for (int x = side; x < side + 300; ++x) {
        uint8_t& red = plane(*portrait.rgb).row(y)[3 * x];
        red = static_cast<uint8_t>(red * 7 / 10);
      }
    TestFrame frame(portrait);
    retouch(frame, kDepouch);
    for (const int pupil : {kLeftPupil, kRightPupil}) {
      const auto [x, y] = ringUnder(frame.faces[0], pupil);
      for (int i = 0; i < 2; ++i) {
        // Plane 1 has half the rows and holds its two kinds of samples in turn, so the even column
        // and the next one belong to the same pixel. Twenty of its rows lower are 40 rows of the
        // image.
        const int column = (x & ~1) + i, cheek = plane(*frame.before, 1).row(y / 2 + 20)[column];
        EXPECT_NEAR(plane(*frame.image, 1).row(y / 2)[column], cheek, 3) << side << ", " << pupil << ", " << i;
      }
    }
  }
}

TEST(Depouch, lightsNeitherMakeUpNorTheShadedSideOfAFace) {
  Portrait plain(600, 700), madeUp(600, 700), shaded(600, 700);
  TestFrame frame(plain);
  retouch(frame, kDepouch);
  const auto [x, y] = ringUnder(frame.faces[0], kLeftPupil);
  for (int row = y - 20; row < y + 40; ++row)
    for (int column = x - 50; column < x + 50; ++column)
      for (const int channel : {1, 2}) {
        // Taking a quarter from green and blue raises the share of red to either by a third, which
        // is more than a shadow does. isReddish() then cuts the strength to a tenth.
        uint8_t& sample = plane(*madeUp.rgb).row(row)[3 * column + channel];
        sample = static_cast<uint8_t>(sample * 3 / 4);
      }
  // Only the right half of the picture is darkened, so the pouch there lies in shade while the
  // rest of the face keeps its light.
  relight(shaded, 30, 300, 600);
  TestFrame red(madeUp), dark(shaded);
  for (TestFrame* other : {&red, &dark}) retouch(*other, kDepouch);
  EXPECT_LT(lift(red, kLeftPupil), lift(frame, kLeftPupil) / 3);
  EXPECT_LE(lift(dark, kRightPupil), 1);
}

TEST(Depouch, leavesMolesAsDarkAsTheyAre) {
  Portrait portrait(1200, 1400);
  TestFrame frame(portrait);
  const auto [x, y] = ringUnder(frame.faces[0], kLeftPupil);
  constexpr int kRadius = 8, kMole = 90;
  // The mole goes into the frame and into the copy that changes are measured against, or change()
  // would count the drawing of it as retouching.
  for (testing::GuardedImage* image : {&frame.image, &frame.before})
    for (int row = y - kRadius; row <= y + kRadius; ++row)
      for (int column = x - kRadius; column <= x + kRadius; ++column) plane(**image).row(row)[column] = kMole;
  retouch(frame, kDepouch);
  EXPECT_GT(frame.change(x + 4 * kRadius, y), 5);
  // The second place is 32 pixels beside the middle of the mole, in plain skin of the same ring.
  // The mole may be lifted as its surroundings are, but hardly more.
  EXPECT_LE(frame.change(x, y), frame.change(x + 4 * kRadius, y) + 2);
}

// On a face that is lit from one side.
TEST(Depouch, isTheSameHoweverThePhoneIsHeld) {
  constexpr int kSize = 600, kFace = 300;
  const auto portraitAt = [](float roll) { return Portrait(kSize, kSize, {{{kSize / 2, kSize / 2}, kFace, roll}}); };
  const auto changeOf = [](Portrait& portrait) {
    TestFrame frame(portrait);
    retouch(frame, kDepouch);
    double sum = 0;
    for (int y = 0; y < kSize; ++y)
      for (int x = 0; x < kSize; ++x) sum += std::abs(frame.change(x, y));
    return sum;
  };
  Portrait photo = portraitAt(0);
  // Everything from the left pupil to the right edge gets 70 percent of the light, so the two
  // pouches are lit differently and a mistaken direction along the eye would show in the sum.
  relight(photo, 70, TestFrame(photo).faces[0].points[kLeftPupil].x, kSize);
  const double upright = changeOf(photo);
  for (const float roll : {90.0f, 180.0f, 270.0f}) {
    Portrait turned = portraitAt(roll);
    // Turns the photo by a quarter: the pixel at (0, 0) goes to row 599 of column 0. The drawn
    // portrait only provides the face's points for this angle, as its pixels are all replaced.
    // Since photo becomes the turned one below, the angles have to follow each other in steps of
    // 90.
    for (int y = 0; y < kSize; ++y)
      for (int x = 0; x < kSize; ++x)
        std::copy_n(plane(*photo.rgb).row(y) + 3 * x, 3, plane(*turned.rgb).row(kSize - 1 - x) + 3 * y);
    EXPECT_NEAR(changeOf(turned) / upright, 1, 0.1) << roll;
    photo = std::move(turned);
  }
}

TEST(Depouch, keepsTheFoldOfASmile) {
  Portrait portrait(1500, 1500);
  TestFrame plain(portrait), smiling(portrait);
  Face& face = smiling.faces[0];
  const auto [x, y] = ringUnder(face, kLeftPupil);
  const int eye = face.points[kLeftEye.first + 6].x - face.points[kLeftEye.first].x;
  // Five points for each eye, spread over one eye's width: for a width of 40 they lie at -20, -10,
  // 0, 10 and 20 from the middle. The labels give the fold to the left eye alone.
  for (int i = 0; i < 10; ++i) face.folds.points.add({x + (i % 5 - 2) * eye / 4, y});
  face.folds.labels.assign(std::array{1, 0});
  for (TestFrame* frame : {&plain, &smiling}) retouch(*frame, kDepouch);
  // The mask loses 90 percent of its weight between the eye and the fold but keeps it below, so
  // one place is measured on either side of the line.
  const int above = y - eye / 10, below = y + eye / 5;
  EXPECT_GT(plain.change(x, above), 8);
  EXPECT_LE(smiling.change(x, above), plain.change(x, above) / 4);
  EXPECT_GE(smiling.change(x, below), plain.change(x, below) * 3 / 4);
}

TEST(Depouch, staysAwayFromWhatItIsNotMeantFor) {
  // The confidences sit exactly on the limits of isSeen(), which asks for more than 0.4 and 0.5.
  // In the last case the eye has no width to place a mask by.
  Portrait portrait(600, 700);
  const struct {
    const char* what;
    FaceBeautyParam levels;
    void (*change)(Face& face);
  } cases[] = {{"no level", {.bEnableDepouch = 1}, [](Face&) {}},
               {"off", {.iDepouchLevel = 100}, [](Face&) {}},
               {"doubtful face", kDepouch, [](Face& face) { face.confidences[kWholeFace] = 0.4f; }},
               {"hidden eye", kDepouch, [](Face& face) { face.confidences[kRightEyePart] = 0.5f; }},
               {"eyes in one place", kDepouch,
                [](Face& face) { std::fill_n(face.points.begin() + kLeftEye.first, 24, face.points[0]); }}};
  for (const auto& [what, levels, change] : cases) {
    TestFrame frame(portrait);
    change(frame.faces[0]);
    retouch(frame, levels);
    EXPECT_EQ(frame.changes(0, 600), 0) << what;
  }
}

TEST(Depouch, refusesLevelsWithoutAMeaning) {
  Portrait portrait(600, 700);
  for (const int level : {-1, 101}) {
    TestFrame frame(portrait);
    frame.settings.faces[0] = {.bEnableDepouch = 1, .iDepouchLevel = level};
    EXPECT_EQ(frame.run(kDepouchFeature), Status(Cause::kInvalid));
    EXPECT_EQ(frame.changes(0, 600), 0);
  }
}

TEST(Depouch, eachFaceStandsForItself) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  TestFrame own(pair), doubtful(pair);
  // The first face has a level but isn't enabled, so it counts as level 0. In the other frame it
  // is enabled but too doubtful. Either way only the second face, from column 400 on, may change.
  own.settings.faces[0].iDepouchLevel = 100;
  own.settings.faces[1] = kDepouch;
  EXPECT_TRUE(own.run(kDepouchFeature).ok());
  doubtful.faces[0].confidences[kWholeFace] = 0;
  retouch(doubtful, kDepouch);
  for (TestFrame* frame : {&own, &doubtful}) {
    EXPECT_EQ(frame->changes(0, 400), 0);
    EXPECT_GT(frame->changes(400, 800), 100);
  }
}

TEST(Depouch, isTheSameOnAnyNumberOfThreads) {
  // Their rectangles overlap.
  Portrait crowd(500, 400, {{{180, 200}, 220}, {{300, 210}, 220}});
  TestFrame alone(crowd), together(crowd);
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "test", 0);
  together.threads = pool;
  for (TestFrame* frame : {&alone, &together}) retouch(*frame, kDepouch);
  vthreadpool_destroy(pool);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*alone.image, i), plane(*together.image, i)));
}

TEST(Depouch, ofFacesOfEveryKindIsSafe) { testing::expectSafe(kDepouchFeature, kDepouch); }

TEST(Depouch, reportsALackOfMemoryAndLeavesTheFace) {
  Portrait portrait(300, 300);
  testing::expectOldPixelsWithoutMemory(kDepouchFeature, kDepouch, portrait);
}

}  // namespace
}  // namespace kelo
