/*
 * Runs the eye feature on test portraits and compares the frame before and after: where pixels
 * change, by how much, and which settings, confidences or outlines leave them as they were. Point
 * 101 splits a face into its two eyes, and faces that share a picture each get an equal part of
 * its width.
 */
#include "engines/face_beauty/eyes/eye_feature.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/testing/frame.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::TestFrame;

constexpr FaceBeautyParam kShine = {.bEnableEyeShine = 1, .iEyeShineLevel = 100};
// With eye shine off there is no sharpening or whitening, so what changes comes from the iris
// alone.
constexpr FaceBeautyParam kIris = {.bEnableIrisShine = 1, .iIrisShineLevel = 100};
constexpr FaceBeautyParam kBoth = {.bEnableEyeShine = 1,
                                   .iEyeShineLevel = 100,
                                   .iEyeShineClarity = 100,
                                   .bEnableIrisShine = 1,
                                   .iIrisShineLevel = 100};

// The portrait retouched with the same levels for all of its faces.
TestFrame retouched(Portrait& portrait, const FaceBeautyParam& levels) {
  TestFrame frame(portrait);
  frame.retouch(kEyeFeature, levels);
  return frame;
}

TEST(Eyes, changeAndNothingElseDoes) {
  Portrait portrait(600, 700);
  for (const FaceBeautyParam& levels : {kShine, kIris, kBoth}) {
    SCOPED_TRACE(levels.iEyeShineLevel + levels.iIrisShineLevel);
    TestFrame frame = retouched(portrait, levels);
    const OutlinePoints points = frame.faces[0].outline();
    EXPECT_GT(frame.changes(0, points[101].x), 50);
    EXPECT_GT(frame.changes(points[101].x, 600), 50);
    const int eyeWidth = points[45].x - points[39].x;
    for (int i = 0; i < 2; ++i)
      for (int y = 0; y < plane(*frame.image, i).height; ++y)
        for (int x = 0; x < 600; ++x) {
          if (plane(*frame.image, i).row(y)[x] == plane(*frame.before, i).row(y)[x]) continue;
          // A chroma row stands for two luma rows, so y << 1 brings it to the frame's height.
          // Columns need no scaling, as V and U take turns within the row.
          ASSERT_LT(std::abs((y << i) - points[96].y), eyeWidth) << x << ", " << y;
          ASSERT_GT(x, points[39].x - eyeWidth / 2);
          ASSERT_LT(x, points[57].x + eyeWidth / 2);
        }
  }
}

TEST(Eyes, shineWhitensTheWhite) {
  Portrait portrait(600, 700);
  TestFrame frame = retouched(portrait, kShine);
  const Pixel corner = frame.faces[0].points[39], iris = frame.faces[0].points[95];
  // A third of the way from the edge to the corner: an edge at 120 and a corner at 90 give column
  // 110.
  EXPECT_GT(frame.change((2 * iris.x + corner.x) / 3, iris.y), 5);  // between the iris's edge and the corner
}

TEST(Eyes, stayWhereNothingIsAskedOrSeen) {
  Portrait portrait(600, 700);
  // The switch without levels, clarity without shine, and levels without a switch must each change
  // nothing.
  for (const FaceBeautyParam& levels : {FaceBeautyParam{.bEnableEyeShine = 1},
                                        {.bEnableEyeShine = 1, .iEyeShineClarity = 100},
                                        {.iEyeShineLevel = 100, .iIrisShineLevel = 100}}) {
    TestFrame frame = retouched(portrait, levels);
    EXPECT_EQ(frame.changes(0, 600), 0);
  }
  // The limit is strict, so exactly 0.3 already counts as unseen.
  portrait.outlines().pOutConfidence[5] = 0.3f;  // one eye's is enough
  TestFrame doubtful = retouched(portrait, kBoth);
  EXPECT_EQ(doubtful.changes(0, 600), 0);
}

TEST(Eyes, eachFaceHasItsOwnSwitch) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  TestFrame frame(pair);
  // Full levels, but both switches are 0, as fields left out of the braces are zeroed.
  frame.settings.faces[0] = {.iEyeShineLevel = 100, .iIrisShineLevel = 100};
  frame.settings.faces[1] = kBoth;
  EXPECT_TRUE(frame.run(kEyeFeature).ok());
  EXPECT_EQ(frame.changes(0, 400), 0);
  EXPECT_GT(frame.changes(400, 800), 50);
}

TEST(Eyes, ofTheOthersChangeWhenAFaceHasNoKnownOutline) {
  Portrait pair(800, 400, {{{200, 200}, 160}, {{600, 200}, 160}});
  // The outline is all or nothing: 102 points, one short of 103, leave the face alone just as 0
  // do.
  for (const int points : {0, 68, 90, 102}) {
    TestFrame frame(pair);
    frame.settings.faces.fill(kBoth);
    const std::vector<Pixel> outline(frame.faces[0].points.begin(), frame.faces[0].points.begin() + points);
    frame.faces[0].setPoints(outline);
    EXPECT_TRUE(frame.run(kEyeFeature).ok());
    EXPECT_EQ(frame.changes(0, 400), 0) << points;
    EXPECT_GT(frame.changes(400, 800), 50) << points;
  }
}

TEST(Eyes, facesOfEveryKindAreSafe) {
  for (Portrait& portrait : testing::facesOfEveryKind()) retouched(portrait, kBoth);

  Portrait portrait(600, 700);
  TestFrame withoutIrises(portrait);
  withoutIrises.settings.faces.fill(kBoth);
  // The points from 95 on are the irises. Without them the eye is still sharpened through its open
  // mask.
  withoutIrises.faces[0].landmarks = 95;
  EXPECT_TRUE(withoutIrises.run(kEyeFeature).ok());
  EXPECT_GT(withoutIrises.changes(0, 600), 50);
  TestFrame closed(portrait);
  closed.settings.faces.fill(kBoth);
  // Points 39 to 62 are two eyes of 12 points each; one height for all of them closes both.
  for (int i = 39; i < 63; ++i) closed.faces[0].points[i].y = closed.faces[0].points[39].y;
  EXPECT_TRUE(closed.run(kEyeFeature).ok());
}

// How much luma changed altogether around each eye, of faces that stand evenly beside each other.
std::vector<double> changeOf(TestFrame& frame) {
  std::vector<double> sum(2 * frame.faces.size());
  for (int y = 0; y < frame.image->i32Height; ++y)
    for (int x = 0; x < frame.image->i32Width; ++x) {
      // In a picture 1200 wide with two faces, column 700 gives 1400 / 1200 = 1, the second face,
      // whose eyes have the sums 2 and 3.
      const size_t face = x * frame.faces.size() / frame.image->i32Width;
      sum[2 * face + (x > frame.faces[face].points[101].x)] += std::abs(frame.change(x, y));
    }
  return sum;
}

TEST(Eyes, eachChangesHalfAsMuchWhereItIsHalfCertain) {
  Portrait pair(1200, 700, {{{300, 350}, 300}, {{900, 350}, 300}});
  TestFrame certain = retouched(pair, kShine);
  for (int eye = 0; eye < 4; ++eye) {
    SCOPED_TRACE(eye);
    TestFrame doubtful(pair);
    // A confidence of 0.6 is where the blend is expected to have about half its strength.
    doubtful.faces[eye / 2].confidences[kLeftEyePart + eye % 2] = 0.6f;
    doubtful.retouch(kEyeFeature, kShine);
    std::vector<double> expected = changeOf(certain), found = changeOf(doubtful);
    EXPECT_NEAR(found[eye] / expected[eye], 0.5, 0.1);
    // With the doubtful eye set equal, the comparison demands that the other three changed exactly
    // as before.
    found[eye] = expected[eye];
    EXPECT_EQ(found, expected);
  }
}

TEST(Eyes, gainLessInDarkFaces) {
  Portrait portrait(600, 700), dark(600, 700);
  for (int y = 0; y < 700; ++y)
    for (int x = 0; x < 3 * 600; ++x) plane(*dark.rgb).row(y)[x] /= 4;
  TestFrame bright = retouched(portrait, kIris), dim = retouched(dark, kIris);
  EXPECT_LT(changeOf(dim)[0], changeOf(bright)[0] / 2);
}

TEST(Eyes, gainAsMuchInDarkSkin) {
  Portrait light(600, 700), dark(600, 700);
  // One pixel in 16 keeps its brightness, like a shining spot on skin. The light is taken from
  // light skin, so these spots should keep the iris level up although the rest is dark.
  const auto shines = [](int x, int y) { return (x + y) % 16 == 0; };
  for (int y = 0; y < 700; ++y)
    for (int x = 0; x < 3 * 600; ++x)
      if (plane(*dark.eyes).row(y)[x / 3] == 0 && !shines(x / 3, y)) plane(*dark.rgb).row(y)[x] /= 4;
  TestFrame onLight = retouched(light, kIris), onDark = retouched(dark, kIris);
  EXPECT_GT(changeOf(onDark)[0], changeOf(onLight)[0] * 0.8);
}

TEST(Eyes, clarityIsItsOwnLevel) {
  Portrait portrait(600, 700);
  // At shine 1, a light below 1 truncates the whitening level to 0, so only the clarity differs.
  TestFrame soft = retouched(portrait, {.bEnableEyeShine = 1, .iEyeShineLevel = 1, .iEyeShineClarity = 1});
  TestFrame clear = retouched(portrait, {.bEnableEyeShine = 1, .iEyeShineLevel = 1, .iEyeShineClarity = 100});
  EXPECT_GT(changeOf(clear)[0], 1.5 * changeOf(soft)[0]);
}

TEST(Eyes, reportsALackOfMemoryAndLeavesTheFace) {
  Portrait portrait(300, 300);
  // Holds because copies are laid over only after all eyes have succeeded.
  testing::expectOldPixelsWithoutMemory(kEyeFeature, kBoth, portrait);
}

}  // namespace
}  // namespace kelo
