/*
 * Runs the whole feature on drawn portraits and compares the pixels before and after. A TestFrame
 * holds an untouched image, before, and the one that is worked on; change gives the difference at
 * a pixel. Softened adds blotches and runs at once, while Recoloured measures the skin for a new
 * colour and leaves the run to the test. The tests cover strength by level, limits of the effect,
 * seams between threads, colours, odd faces and lack of memory.
 */
#include "engines/face_beauty/soften/soften_feature.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

#include "engines/face_beauty/soften/band.h"
#include "engines/face_beauty/soften/testing/cheeks.h"
#include "engines/face_beauty/testing/frame.h"
#include "engines/skin_color/hsv/measure.h"
#include "engines/skin_color/lab/measure.h"
#include "imagelib/base/exception_guard.h"
#include "kelo/thread_pool.h"
#include "testing/failing_memory.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::TestFrame;

// Soft spots like those of real skin, about `cell` pixels wide.
void addBlotches(const VImage& image, int cell, int strength) {
  // The fixed seed gives equal spots on each call with the same size, cell and strength. So image
  // and before can be treated one after the other and still match.
  std::mt19937 random(1);
  const Plane luma = plane(image);
  // Two more than the whole cells, since a pixel also reads the corner to its right and the one
  // below. With a width of 100 and cells of 12, column 99 lies in cell 8 and reads corner 9 of the
  // 10 there are.
  std::vector<int> spots(static_cast<size_t>(luma.width / cell + 2) * (luma.height / cell + 2));
  // For a strength of 12 this is a remainder from 0 to 24, less 12: from -12 to 12.
  for (int& spot : spots) spot = static_cast<int>(random() % (2 * strength + 1)) - strength;
  const int columns = luma.width / cell + 2;
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) {
      // Blends the four corners around the pixel by distance. The weights add up to cell * cell,
      // which the sum is divided by below: four corners of 5 give 5 anywhere in the cell. With
      // cells of one pixel right and down are 0, so each pixel simply takes its own spot.
      const int *corner = &spots[static_cast<size_t>(y / cell) * columns + x / cell], right = x % cell, down = y % cell;
      const int upper = corner[0] * (cell - right) + corner[1] * right;
      const int lower = corner[columns] * (cell - right) + corner[columns + 1] * right;
      luma.row(y)[x] = static_cast<uint8_t>(luma.row(y)[x] + (upper * (cell - down) + lower * down) / (cell * cell));
    }
}

// A blotchy portrait that has been through the feature once by the time the constructor returns.
// The status is kept for the test to check, and the frame can be changed and run again.
struct Softened {
  explicit Softened(Portrait& portrait, int level, void* pool = nullptr, const AdvancedSoftenParam& advanced = {})
      : frame(portrait) {
    // Both get the same blotches, so that change shows the softening and not the blotches.
    for (auto* image : {&frame.image, &frame.before}) addBlotches(**image, 12, 12);
    frame.people = maskOf(*portrait.person);
    frame.threads = Threads(static_cast<vthreadpool_handle*>(pool));
    frame.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = level});
    frame.settings.advancedSoften = advanced;
    status = frame.run(kSoftenFeature);
  }

  // Of the luma on a cheek, around its mean.
  double unevenness() {
    // The square ends at point 43 on its right and starts at the height of point 65. Its side is
    // half the distance between points 39 and 45, so it grows with the face.
    const Face& face = frame.faces[0];
    const int left = face.points[43].x, top = face.points[65].y, size = (face.points[45].x - face.points[39].x) / 2;
    double sum = 0, squares = 0;
    for (int y = top; y < top + size; ++y)
      for (int x = left - size; x < left; ++x) {
        const double value = plane(*frame.image).row(y)[x];
        sum += value, squares += value * value;
      }
    // Standard deviation as the root of the mean square less the squared mean. Values of 1 and 3
    // have a mean square of 5 and a mean of 2, which gives 1.
    return std::sqrt(squares / (size * size) - sum * sum / (size * size) / (size * size));
  }

  TestFrame frame;
  Status status;
};

TEST(SkinSoften, evensOutSkinTheMoreTheHigherTheLevel) {
  Portrait portrait(1100, 1200);
  // Level 0 leaves the blotches as they are, which makes it the starting point.
  double before = Softened(portrait, 0).unevenness();
  for (const int level : {25, 50, 100}) {
    Softened softened(portrait, level);
    ASSERT_TRUE(softened.status.ok());
    EXPECT_TRUE(softened.frame.image.intact());
    // Each step has to take off more than 3% of what the previous level left, not just of the
    // start.
    EXPECT_LT(softened.unevenness(), 0.97 * before) << level;
    before = softened.unevenness();
  }
}

// Without the finest filters, a higher level weakens some of the others. Real skin is uneven at every scale.
TEST(SkinSoften, neverDoesNoticeablyLessAtAHigherLevel) {
  // By their shorter side these frames have two, three and four pyramid levels.
  for (const int side : {700, 1000, 1500}) {
    Portrait portrait(side, side, {{{side / 2.0f, side / 2.0f}, 400}});
    TestFrame frame(portrait);
    frame.people = maskOf(*portrait.person);
    // Four scales from single pixels to wide patches, added to before alone; the copy in the loop
    // carries them to image ahead of each run.
    for (const int cell : {1, 5, 12, 40}) addBlotches(*frame.before, cell, 6);
    int64_t last = 0;
    for (const int level : {25, 50, 75, 100}) {
      copyPlanes(*frame.before, *frame.image);
      frame.retouch(kSoftenFeature, {.bEnableSkinSoften = 1, .iSkinSoftLevel = level});
      int64_t softened = 0;
      for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) softened += std::abs(frame.change(x, y));
      // Allows up to 5% less than the level before: after a sum of 1000, more than 950 is needed.
      // For the first level last is 0, so some change is required.
      EXPECT_GT(softened, last * 95 / 100) << side << ", " << level;
      last = softened;
    }
  }
}

// Small pictures have no levels to do so on.
TEST(SkinSoften, evensOutColoursInAllButSmallPictures) {
  // The larger picture has three pyramid levels and keeps the colour stage; the smaller has two,
  // where fitToFrame switches it off.
  for (const int side : {700, 1000}) {
    Portrait portrait(side, side, {{{300, 300}, 300}});
    TestFrame frame(portrait);
    frame.people = maskOf(*portrait.person);
    frame.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 100});
    const Plane chroma = plane(*frame.image, 1);
    // Adds a checkerboard of +3 and -3 to the first channel of each chroma pair. A check is 8
    // bytes wide, which is four pairs, and four rows high.
    for (int y = 0; y < chroma.height; ++y)
      for (int x = 0; x < chroma.width; x += 2)
        chroma.row(y)[x] = static_cast<uint8_t>(chroma.row(y)[x] + ((x / 8 + y / 4) % 2 ? 3 : -3));
    const Face& face = frame.faces[0];
    const Pixel cheek = testing::leftCheek(face.points);
    // The even column hits the first channel of a pair, and chroma has half the rows of the luma.
    const int left = cheek.x & ~1, top = cheek.y / 2;
    const auto unevenness = [&] {
      int sum = 0;
      // Rows four apart lie in checks of opposite sign, so on even skin each of the 64 samples
      // starts with a difference of 6, or 384 in all.
      for (int y = top; y < top + 8; ++y)
        for (int x = left; x < left + 16; x += 2) sum += std::abs(chroma.row(y)[x] - chroma.row(y + 4)[x]);
      return sum;
    };
    const int before = unevenness();
    ASSERT_TRUE(frame.run(kSoftenFeature).ok());
    // Checks both directions: at 1000 more than a fifth has to go, at 700 it must not.
    EXPECT_EQ(unevenness() < 0.8 * before, side == 1000);
  }
}

// Hair that lies on the face is softened with it, up to a soft edge.
void expectFeaturesKept(const Portrait& portrait, TestFrame& frame) {
  const VRECT face = boxOf(frame.faces[0].outline().first(kContour.end));
  // A twentieth of the face's width, so 20 pixels for a face of 400.
  const int edge = widthOf(face) / 20;
  for (const OwnedBlock* kept : {&portrait.hair, &portrait.eyes, &portrait.lips}) {
    const Plane feature = plane(**kept);
    for (int y = 0; y < feature.height; ++y)
      for (int x = 0; x < feature.width; ++x) {
        // There is no lower limit, so hair beside and below the chin counts as lying on the face
        // as well.
        const bool isOnFace = x >= face.left - edge && x < face.right + edge && y >= face.top - edge;
        // Soft borders of the masks are skipped; just pixels that belong fully to a feature have
        // to stay.
        if (feature.row(y)[x] < 255 || (kept == &portrait.hair && isOnFace)) continue;
        ASSERT_LE(std::abs(frame.change(x, y)), 3) << x << ", " << y;
      }
  }
}

TEST(SkinSoften, leavesFeaturesAndSurroundingsAlone) {
  Portrait portrait(1100, 1200);
  Softened softened(portrait, 100);
  expectFeaturesKept(portrait, softened.frame);
  // In this corner, far from the face, not even a change of 1 is allowed.
  for (int y = 0; y < 100; ++y)
    for (int x = 0; x < 100; ++x) ASSERT_EQ(softened.frame.change(x, y), 0) << x << ", " << y;
}

// Only large photos have all kinds of filters, and level 1 already softens there.
TEST(SkinSoften, isOffAtLevelZeroWhateverTheReason) {
  // The shorter side gives four pyramid levels. The face is small for the frame, which the case
  // with the distance adjustment relies on: its factor brings level 1 down to 0.
  Portrait portrait(1836, 2448, {{{900, 900}, 160}});
  using Change = std::function<void(TestFrame&)>;
  // Each reason gets a new frame, and its change comes last, so that it can override the level of
  // 1 set before.
  const auto changesAfter = [&](const Change& change) {
    TestFrame frame(portrait);
    frame.people = maskOf(*portrait.person);
    for (const VImage& image : {*frame.image, *frame.before}) addBlotches(image, 12, 12);
    frame.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 1});
    change(frame);
    EXPECT_TRUE(frame.run(kSoftenFeature).ok());
    return frame.changes(0, 1836);
  };
  const std::pair<const char*, Change> reasons[] = {
      {"its level", [](TestFrame& frame) { frame.settings.faces[0].iSkinSoftLevel = 0; }},
      {"no face", [](TestFrame& frame) { frame.faces.clear(); }},
      {"a doubtful face", [](TestFrame& frame) { std::ranges::fill(frame.faces[0].confidences, 0.3f); }},
      {"a small face", [](TestFrame& frame) { frame.settings.advancedSoften.bEnableDistanceAdjust = 1; }},
      {"colours alone, which sharpen nothing either", [](TestFrame& frame) {
         // The colour switch alone still starts the feature. The sharpening asked for must then be
         // dropped, since no face has softening switched on.
         frame.settings.faces.fill({});
         frame.settings.skinColors[0].bEnabled = 1;
         frame.settings.advancedSoften = {.bEnAdvancedOption = 1, .bModifySharpen = 1, .iSharpenLevel = 100};
       }}};
  // Without a reason there has to be some change, or the zeros that follow would prove nothing.
  EXPECT_GT(changesAfter([](TestFrame&) {}), 0);
  for (const auto& [reason, change] : reasons) EXPECT_EQ(changesAfter(change), 0) << reason;
}

// Moves the face by two pixels at a time through eight places, each in a wide frame and in one
// that ends close to the face. The shorter side is 800 in all 16 runs, so the pyramid's depth
// stays the same and differences come from the position.
TEST(SkinSoften, keepsTheLightOfAFaceThatMoves) {
  // Start values beyond any average, so the first run replaces both.
  double darkest = 255, lightest = -255;
  for (int x = 660; x < 676; x += 2)
    for (const int width : {1000, x + 140}) {  // the frame may end beside the face
      Portrait portrait(width, 800, {{{static_cast<float>(x), 400}, 250}});
      TestFrame frame(portrait);
      frame.people = maskOf(*portrait.person);
      frame.retouch(kSoftenFeature, {.bEnableSkinSoften = 1, .iSkinSoftLevel = 100});
      const VRECT face = boxOf(frame.faces[0].outline().first(kContour.end));
      int64_t sum = 0;
      for (int y = face.top; y < face.bottom; ++y)
        for (int column = face.left; column < face.right; ++column) sum += frame.change(column, y);
      // Average change of the luma per pixel in the face's box; lighter and darker pixels cancel
      // out, which leaves the overall light.
      const double change = static_cast<double>(sum) / (widthOf(face) * heightOf(face));
      darkest = std::min(darkest, change), lightest = std::max(lightest, change);
    }
  EXPECT_LT(lightest - darkest, 0.1);
}

TEST(SkinSoften, bandsJoinWithoutSeams) {
  Portrait portrait(1600, 1800);
  // Sharpening and texture join in for the second round, so that seams from those filters would
  // show too.
  constexpr AdvancedSoftenParam kDetails = {.bEnAdvancedOption = 1,
                                            .bModifySharpen = 1,
                                            .iSharpenMode = 1,
                                            .iSharpenLevel = 80,
                                            .bModifyTexture = 1,
                                            .iPressWhiteDotLevel = 100,
                                            .iTextureLevel1 = 100};
  for (const AdvancedSoftenParam& advanced : {AdvancedSoftenParam(), kDetails}) {
    Softened whole(portrait, 100, nullptr, advanced);
    vthreadpool_handle* threads = vthreadpool_create(6, 0, "test", 0);
    // The pool must live until the constructor has run the feature; afterwards just the pixels are
    // read, so it can go.
    Softened bands(portrait, 100, threads, advanced);
    vthreadpool_destroy(threads);
    int differing = 0, largest = 0;
    for (int y = 0; y < 1800; ++y)
      for (int x = 0; x < 1600; ++x) {
        const int difference = std::abs(plane(*whole.frame.image).row(y)[x] - plane(*bands.frame.image).row(y)[x]);
        differing += difference > 1;
        largest = std::max(largest, difference);
      }
    // Rounding may differ a little where bands meet: no pixel by more than 3, and at most 2000 of
    // 2,880,000 by more than 1.
    EXPECT_LE(largest, 3) << "details " << advanced.bEnAdvancedOption;
    EXPECT_LE(differing, 2000);
  }
}

// Its skin is measured, to take another colour.
struct Recoloured : TestFrame {
  // Measures during construction, so changes to the picture afterwards don't affect the measured
  // skin. The frame points into its own hsv or lab member and must therefore stay where it was
  // built.
  Recoloured(Portrait& portrait, const SkinColorParam& target) : TestFrame(portrait) {
    const SkinScene scene = {*image, faces, maskOf(*portrait.skin)};
    const bool inLab = target.iSkinColorMode == 1;
    EXPECT_TRUE((inLab ? measureSkin(scene, {&target, 1}, lab) : measureSkin(scene, target, hsv)).ok());
    // One of the two pointers is set and the other is null, according to the colour mode.
    skinColorLab = inLab ? &lab : nullptr;
    skinColor = inLab ? nullptr : &hsv;
    people = maskOf(*portrait.person);
    settings.skinColors[0] = target;
  }

  HsvSkin hsv;
  LabSkin lab;
};

TEST(SkinSoften, newColoursReachTheSkinAloneAndJoinWithoutSeams) {
  Portrait portrait(1600, 1800);
  vthreadpool_handle* threads = vthreadpool_create(4, 0, "test", 0);
  TestFrame whole(portrait), bands(portrait);
  bands.threads = threads;
  SkinColorParam target = kSkinColorDefaults;
  // Contrast would change the whole frame, and this test is about the skin alone.
  target.iSkinContrastLevel = 0;
  HsvSkin skinColor;
  ASSERT_TRUE(measureSkin({*whole.image, whole.faces, maskOf(*portrait.person)}, target, skinColor).ok());
  // Both frames share one measurement, so a difference between them comes from the threads.
  for (TestFrame* frame : {&whole, &bands}) {
    frame->people = maskOf(*portrait.person);
    frame->skinColor = &skinColor;
    frame->settings.skinColors[0] = target;
    EXPECT_TRUE(frame->run(kSoftenFeature).ok());
  }
  vthreadpool_destroy(threads);
  EXPECT_GT(whole.changes(700, 900), 10000);
  expectFeaturesKept(portrait, whole);
  // Compares all pixels and allows a difference of 1 in the luma.
  for (int y = 0; y < 1800; ++y)
    for (int x = 0; x < 1600; ++x) ASSERT_NEAR(whole.change(x, y), bands.change(x, y), 1) << x << ", " << y;
}

TEST(SkinSoften, newColoursReachThePhotosRightEdge) {
  constexpr int kEdge = 1608, kSkin = 1500;  // no multiple of a coarse pixel, and where a cheek begins
  Portrait portrait(kEdge, 1200, {{{kSkin, 600}, 600}});
  SkinColorParam target = kSkinColorLabDefaults;
  target.fTargetV = 1;
  Recoloured frame(portrait, target);
  // Columns 1498 and 1499 are repeated up to the edge, since each column copies one that was
  // already replaced. The step of two keeps the two chroma channels apart. With even skin there, a
  // difference near the edge can't come from the drawing.
  for (const VImage& image : {*frame.image, *frame.before})
    for (int i = 0; i < 2; ++i)
      for (int y = 0; y < 1200 >> i; ++y)  // even skin from there on
        for (int x = kSkin; x < kEdge; ++x) plane(image, i).row(y)[x] = plane(image, i).row(y)[x - 2];
  frame.retouch(kSoftenFeature, {.bEnableSkinSoften = 1, .iSkinSoftLevel = 100});
  // The mean luma change over the 80 rows from 560 to 639.
  const auto lightOf = [&](int column) {
    int sum = 0;
    for (int y = 560; y < 640; ++y) sum += frame.change(column, y);
    return sum / 80.0;
  };
  EXPECT_GT(lightOf(kEdge - 20), 3);
  // The last column has to become as light as the skin 20 pixels further in, give or take 1.
  EXPECT_NEAR(lightOf(kEdge - 1), lightOf(kEdge - 20), 1);
}

// Also of faces that are small themselves.
TEST(SkinSoften, newColoursReachFacesOfEverySize) {
  for (const float size : {80.0f, 200.0f, 400.0f})
    for (const bool inLab : {false, true}) {
      Portrait portrait(1000, 1000, {{{500, 500}, size}});
      Recoloured frame(portrait, inLab ? kSkinColorLabDefaults : kSkinColorDefaults);
      ASSERT_TRUE(frame.run(kSoftenFeature).ok());
      const Pixel wing = frame.faces[0].points[66];
      // Halfway between point 3 and the nose wing, made even to start at the first channel of a
      // chroma pair.
      const int x = (frame.faces[0].points[3].x + wing.x) / 2 & ~1;  // on the cheek
      const uint8_t *now = plane(*frame.image, 1).row(wing.y / 2) + x,
                    *was = plane(*frame.before, 1).row(wing.y / 2) + x;
      // Adds up both chroma channels, since either of them may carry the new colour.
      EXPECT_GT(std::abs(now[0] - was[0]) + std::abs(now[1] - was[1]), 1) << size << (inLab ? " in Lab" : " in HSV");
    }
}

// Without that, the chroma would move by more than 20.
TEST(SkinSoften, aFarTargetInHsvChangesColoursOnlySoFar) {
  Portrait portrait(1000, 1000);
  Recoloured frame(
      portrait, {.bEnabled = 1, .fTargetH = 0.5f, .fTargetS = 0.1f, .fTargetV = 0.9f, .iLevelH = 100, .iLevelS = 100});
  // Set after the measurement, so that the full strength applies whatever measureSkin chose. The
  // frame points to this very object.
  frame.hsv.tune.levelH = frame.hsv.tune.levelS = 100;
  ASSERT_TRUE(frame.run(kSoftenFeature).ok());
  int largest = 0;
  // Covers the whole chroma plane: 500 rows, with one pair at each even column.
  for (int y = 0; y < 500; ++y)
    for (int x = 0; x < 1000; x += 2) {
      const uint8_t *now = plane(*frame.image, 1).row(y) + x, *was = plane(*frame.before, 1).row(y) + x;
      largest = std::max(largest, std::abs(now[0] - was[0]) + std::abs(now[1] - was[1]));
    }
  // The lower bound makes sure that colours did move, since no change at all would pass the upper
  // one.
  EXPECT_GT(largest, 5);
  EXPECT_LE(largest, 13);
}

// Contrast is up to the whole frame: it needs neither a mask of the people nor a measured skin.
TEST(SkinSoften, aVeilOfStrayLightGoesFromEveryPhoto) {
  Portrait portrait(1000, 1000);
  TestFrame frame(portrait);
  // Squeezes the luma from 0 to 255 into 80 to 255: black becomes 80, 128 becomes 167 and white
  // stays. Both images get it, so change shows what the feature takes away.
  for (const VImage& image : {*frame.image, *frame.before})
    for (int y = 0; y < 1000; ++y)
      for (int x = 0; x < 1000; ++x)
        plane(image).row(y)[x] = static_cast<uint8_t>(80 + plane(image).row(y)[x] * 175 / 255);
  // The people and the skin colour stay unset on purpose; softening isn't asked for either.
  frame.settings.skinColors[0] = {.bEnabled = 1, .iSkinContrastLevel = 100};
  ASSERT_TRUE(frame.run(kSoftenFeature).ok());
  // The dark pupil was lifted most by the veil, so it has to fall clearly.
  EXPECT_LT(frame.change(frame.faces[0].points[kLeftPupil].x, frame.faces[0].points[kLeftPupil].y), -20) << "an eye";
  // The last column must follow its neighbours, which a filter that stops short of the edge would
  // break.
  for (int y = 0; y < 1000; ++y) ASSERT_NEAR(frame.change(999, y), frame.change(997, y), 2) << "at the edge";
  EXPECT_GT(frame.findings.flare, 0);
}

// The drawn neck lies in the face's shadow.
TEST(SkinSoften, theNeckFollowsItsFaceWhenAskedTo) {
  Portrait portrait(1000, 1000);
  // Light from the left, since a face of a single luma counts as veiled.
  for (int y = 0; y < 1000; ++y)
    for (int x = 0; x < 3000; ++x) {
      // A row has three bytes per pixel, so the light falls by 1 every ten pixels, equally in all
      // three channels, down to 99 less at the right edge.
      uint8_t& channel = plane(*portrait.rgb).row(y)[x];
      channel = static_cast<uint8_t>(std::max(channel - x / 30, 0));
    }
  for (const bool inLab : {false, true})
    for (const int follows : {0, 1}) {
      // Built anew for each case, after the portrait was shaded, so the measurement sees the
      // shading.
      Recoloured frame(portrait, {.bEnabled = 1, .iSkinColorMode = inLab});
      frame.settings.skinConsistency = {follows, 100, 100, 100};
      ASSERT_TRUE(frame.run(kSoftenFeature).ok());
      const auto& points = frame.faces[0].points;
      // Below the chin by a fifth of the distance from the nose root: with the root at 400 and the
      // chin at 600, the neck is probed at 640.
      const Pixel chin = points[kChin], neck = {chin.x, chin.y + (chin.y - points[kNoseRoot].y) / 5};
      const Pixel cheek = testing::leftCheek(points);
      // Lighter by more than 10 with the switch on, and not with it off.
      EXPECT_EQ(frame.change(neck.x, neck.y) > 10, follows == 1) << inLab;
      // Even a lightened neck has to stay darker than the cheek was.
      EXPECT_LT(plane(*frame.image).row(neck.y)[neck.x], plane(*frame.before).row(cheek.y)[cheek.x]) << inLab;
      // The cheek must not move at all, so the neck approaches the face and not the other way
      // round.
      EXPECT_EQ(frame.change(cheek.x, cheek.y), 0) << inLab;
    }
}

// On small faces they are left alone: there they may be anything.
TEST(SkinSoften, blackHeadsFadeWhenAskedTo) {
  // The wider portrait has a face large enough for the stage, the narrower one has not.
  for (const int width : {500, 1100}) {
    Portrait portrait(width, width);
    int changes[2];
    for (const bool removes : {false, true}) {
      TestFrame frame(portrait);
      // Beside the nose wing, at a distance that grows with the picture: 27 pixels at 1100, 12 at
      // 500.
      const Pixel wing = frame.faces[0].points[66], place = {wing.x - width / 40, wing.y - width / 40};
      // A dark dot of 4 by 4 pixels, drawn in both images so that change shows how far it fades.
      for (const VImage& image : {*frame.image, *frame.before})
        for (int y = 0; y < 4; ++y)
          for (int x = 0; x < 4; ++x) plane(image).row(place.y + y)[place.x + x] -= 40;
      frame.people = maskOf(*portrait.person);
      frame.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 50});
      frame.findings.removesBlackHeads = removes;
      ASSERT_TRUE(frame.run(kSoftenFeature).ok());
      changes[removes] = frame.change(place.x + 2, place.y + 2);
    }
    // Softening alone may lighten the dot too, so the two runs are compared: the switch has to add
    // more than 8 at 1100, and must not at 500.
    EXPECT_EQ(changes[1] > changes[0] + 8, width == 1100) << width;
  }
}

TEST(SkinSoften, facesOfEveryKindAreSafe) {
  for (Portrait& portrait : testing::facesOfEveryKind()) {
    Softened softened(portrait, 100);
    EXPECT_TRUE(softened.status.ok());
    EXPECT_TRUE(softened.frame.image.intact());
    // Runs again without a mask of the people, on the picture already softened.
    softened.frame.people = {};
    EXPECT_TRUE(softened.frame.run(kSoftenFeature).ok());
  }
}

TEST(SkinSoften, aFaceThatCannotBeUsedLeavesTheOthersTheirs) {
  Portrait portrait(1200, 600, {{{300, 300}, 240}, {{900, 300}, 240}});
  // Ways to ruin the first of two faces: no points, too few of them, low confidence, all points in
  // one place, and glasses at impossible positions. Each must leave the second face its softening.
  const std::function<void(Face&)> spoil[] = {[](Face& face) { face.setPoints({}); },
                                              [](Face& face) { face.setPoints(OutlinePoints(face.points).first(68)); },
                                              [](Face& face) { std::ranges::fill(face.confidences, 0.3f); },
                                              [](Face& face) {
                                                std::ranges::fill(face.points, Pixel{300, 300});
                                              },
                                              [](Face& face) {  // glasses beside the picture
                                                // Two labels and 24 points, twelve for each side.
                                                face.glasses.labels.assign(std::array{1, 0});
                                                for (int i = 0; i < 24; ++i)
                                                  face.glasses.points.add({-100 + i, 100 + i});
                                              },
                                              [](Face& face) {  // and beyond every picture
                                                using Ends = std::numeric_limits<int32_t>;
                                                face.glasses.labels.assign(std::array{1, 1});
                                                for (int i = 0; i < 12; ++i) {
                                                  // The extreme coordinates put differences between
                                                  // points beyond the range of 32 bits.
                                                  face.glasses.points.add({Ends::min(), Ends::max()});
                                                  face.glasses.points.add({Ends::max(), Ends::min()});
                                                }
                                              }};
  for (const auto& spoilFace : spoil) {
    // Level 0 leaves the picture as it is during construction, so the change counted below comes
    // from the run with the spoiled face.
    Softened softened(portrait, 0);
    softened.frame.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 100});
    spoilFace(softened.frame.faces[0]);
    EXPECT_TRUE(softened.frame.run(kSoftenFeature).ok());
    // The columns from 700 to 1100 hold the second face, around 900.
    EXPECT_GT(softened.frame.changes(700, 1100), 5000);
    // With the spoiled face as the only one left, the run still has to succeed.
    softened.frame.faces.resize(1);
    EXPECT_TRUE(softened.frame.run(kSoftenFeature).ok());
  }
}

TEST(SkinSoften, aFaceWithoutItsSwitchKeepsItsSkin) {
  Portrait portrait(1200, 600, {{{300, 300}, 240}, {{900, 300}, 240}});
  Softened softened(portrait, 0);
  const double before = softened.unevenness();
  // Has a level but no switch, so levelOf gives it 0.
  softened.frame.settings.faces[0] = {.iSkinSoftLevel = 100};
  softened.frame.settings.faces[1] = {.bEnableSkinSoften = 1, .iSkinSoftLevel = 100};
  EXPECT_TRUE(softened.frame.run(kSoftenFeature).ok());
  // Exact equality is meant: unchanged pixels give the same sums and so the same double.
  EXPECT_EQ(softened.unevenness(), before);
  EXPECT_GT(softened.frame.changes(700, 1100), 5000);
}

TEST(SkinSoften, isWholeOrFailsWhenMemoryRunsOut) {
  Portrait portrait(200, 240);
  Softened softened(portrait, 100);
  ASSERT_TRUE(softened.status.ok());
  TestFrame& frame = softened.frame;
  Face& face = frame.faces[0];
  // Glasses bring their part of the work into the rounds below. The 24 points go twice around the
  // left pupil on an ellipse of 20 by 14 pixels, one turn of twelve per label.
  face.glasses.labels.assign(std::array{1, 0});
  for (int i = 0; i < 24; ++i) {
    const double angle = 2 * M_PI * (i % 12) / 12;
    face.glasses.points.add({face.points[kLeftPupil].x - static_cast<int>(20 * std::cos(angle)),
                             face.points[kLeftPupil].y - static_cast<int>(14 * std::sin(angle))});
  }
  const auto soften = [&] {
    // A run that failed may have left image half done, so each one starts from the same pixels.
    copyPlanes(*frame.before, *frame.image);
    return guarded([&] { return frame.run(kSoftenFeature); });
  };
  ASSERT_TRUE(soften().ok());
  // Keeps the result of an undisturbed run to compare with.
  testing::GuardedImage whole(kPixelNV21, 200, 240);
  copyPlanes(*frame.image, *whole);
  constexpr int kStep = 5;
  for (testing::FailingMemory memory(kStep); memory.nextRound();) {
    const Status status = memory.during(soften);
    // A run may get by in spite of a failed allocation, but then its luma has to match the
    // undisturbed result. If it fails, the cause must be lack of memory and nothing else.
    EXPECT_TRUE(status.ok() ? testing::samePixels(plane(*frame.image), plane(*whole)) : status == Cause::kNoMemory);
  }
}

}  // namespace
}  // namespace kelo
