// What the network finds on drawn people.
#include "engines/face_lrot/eye_regions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "engines/face_lrot/testing/drawn_eyes.h"
#include "testing/failing_memory.h"

namespace kelo {
namespace {

using testing::Portrait;

Portrait person(float roll) { return {500, 500, {{{250, 250}, 300, roll}}}; }

// The search has to succeed although the second face has no outline, because one success is
// enough.
Face look(Portrait& portrait) {
  std::vector<Face> faces(2);  // one more, of which nobody knows the outline
  readOutlines(portrait.outlines(), faces);
  testing::GuardedImage frame = portrait.nv21();
  EXPECT_TRUE(findEyeRegions(*frame, faces).ok());
  return faces[0];
}

// How far the points lie from a line on average, in pixels of the patch.
float distance(OutlinePoints points, const Path& line, const EyePlace& place) {
  float sum = 0;
  for (const auto [x, y] : points) {
    // Measured in the frame, to the nearest of the line's points, after the line has been brought
    // there from the patch.
    float nearest = std::numeric_limits<float>::max();
    for (const PointF point : testing::placed(place, line))
      nearest = std::min(nearest, length(point - PointF{static_cast<float>(x), static_cast<float>(y)}));
    sum += nearest;
  }
  // The divisor is the length of one patch pixel in the frame: where it is 4, a mean gap of 6
  // frame pixels gives 1.5.
  return sum / static_cast<float>(points.size()) / length(place({1, 0}) - place({0, 0}));
}

// The turned portraits check that patch and points follow the line between the corners of an eye,
// not the axes of the frame.
TEST(EyeRegions, findsGlassesAndTheirRims) {
  const Path rim = ellipse(testing::kLensMiddle, {testing::kLensWidth, 0}, testing::kLensHeight);
  for (const float roll : {0.0f, 25.0f, -90.0f, 180.0f})
    for (const bool areDark : {false, true}) {
      SCOPED_TRACE(::testing::Message() << "turned by " << roll << (areDark ? ", dark" : ", clear"));
      Portrait portrait = person(roll);
      wearGlasses(portrait, areDark);
      const Face face = look(portrait);
      for (const int eye : {0, 1}) {
        EXPECT_EQ(face.glasses.labels[eye], areDark ? kDarkGlasses : kClearGlasses);
        EXPECT_GT(face.glasses.confidences[eye], 0.5f);
        EXPECT_LT(distance(face.glasses.pointsOf(eye), rim, eyeOf(portrait, 0, eye)), 1.5f);
      }
    }
}

TEST(EyeRegions, findsTheFoldOfASmile) {
  Portrait plain = person(0), smiling = person(0);
  smile(smiling);
  const Face without = look(plain), with = look(smiling);
  for (const int eye : {0, 1}) {
    EXPECT_FALSE(without.folds.isAt(eye));
    EXPECT_FALSE(without.glasses.isAt(eye));
    // The score is held against the same 0.85 in both portraits, from below without a smile and
    // from above with one.
    EXPECT_LT(without.folds.confidences[eye], 0.85f);
    EXPECT_TRUE(with.folds.isAt(eye));
    EXPECT_GT(with.folds.confidences[eye], 0.85f);
    EXPECT_FALSE(with.glasses.isAt(eye));
    EXPECT_LT(distance(with.folds.pointsOf(eye), smoothCurve(testing::kFold, false), eyeOf(smiling, 0, eye)), 1.5f);
  }
}

// The right eye goes through the network mirrored, so this holds only if its points are put back
// in order afterwards.
TEST(EyeRegions, haveTheirPointsFromTheLeftOverTheTopAndBackBelow) {
  Portrait portrait = person(0);
  wearGlasses(portrait);
  const Face face = look(portrait);
  const auto isBefore = [](Pixel a, Pixel b) { return a.x < b.x; };
  for (const int eye : {0, 1}) {
    const OutlinePoints rim = face.glasses.pointsOf(eye), top = rim.first(7), bottom = rim.last(5);
    EXPECT_TRUE(std::ranges::is_sorted(top, isBefore));
    // The lower points run from right to left, hence the reversed iterators.
    EXPECT_TRUE(std::is_sorted(bottom.rbegin(), bottom.rend(), isBefore));
    // The middle of the top against the middle of the bottom; y grows downwards.
    EXPECT_LT(top[3].y, bottom[2].y);
    EXPECT_TRUE(std::ranges::is_sorted(face.folds.pointsOf(eye), isBefore));
  }
}

TEST(EyeRegions, areMissingWithAReason) {
  Portrait portrait = person(0);
  std::vector<Face> faces(1);
  readOutlines(portrait.outlines(), faces);
  testing::GuardedImage frame = portrait.nv21();
  // Each round lets another allocation fail, until one passes without a failure.
  for (testing::FailingMemory memory; memory.nextRound();) {
    faces[0].glasses.labels.assign(std::array{1, 1});  // an older finding
    const Status status = memory.during([&] { return findEyeRegions(*frame, faces); });
    EXPECT_EQ(status, memory.hasFailed() ? Status(Cause::kNoMemory) : Status());
    EXPECT_EQ(faces[0].eyesSearched, status.ok());
    // The older finding must be gone in every round, even the failed ones; where the search
    // succeeds, the portrait wears no glasses.
    EXPECT_FALSE(faces[0].glasses.isAt(0));
  }
}

}  // namespace
}  // namespace kelo
