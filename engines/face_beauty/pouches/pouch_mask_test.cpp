/*
 * Places masks on an enlarged standard face and reads single weights at frame coordinates. The
 * tests look at the shape under a plain eye first, then at what a line of fold or glasses points
 * takes away from it. Each line is compared with the same place on a face without one.
 */
#include "engines/face_beauty/pouches/pouch_mask.h"

#include <gtest/gtest.h>

#include "face_model/standard_face.h"

namespace kelo {
namespace {

constexpr int kScale = 4;
// An eye of the standard face is 37 wide, so 148 pixels here.
constexpr int kEyeWidth = 37 * kScale;

Face standardFace() {
  Face face;
  for (const PointF& point : kStandardFace)
    face.points.add({static_cast<int>(point.x) * kScale, static_cast<int>(point.y) * kScale});
  face.landmarks = kFacePoints;
  face.eyesSearched = true;
  return face;
}

// The mask covers only a part of the frame, so its corner is taken off first. The place asked for
// has to lie within that part.
int weightAt(const Face& face, int eye, int x, int y) {
  PlacedMask placed;
  EXPECT_TRUE(createPouchMask(nullptr, face, eye, placed).ok());
  return plane(*placed.mask).row(y - placed.corner.y)[x - placed.corner.x];
}

// The middle of the lower lid.
Pixel lidOf(const Face& face, int eye) { return face.points[eye == 0 ? 48 : 60]; }

// A line below the eye, from left to right.
void addLine(const Face& face, int eye, int below, EyeRegions& regions, int pointsOfEye, int firstOfLine) {
  // Only this eye is labelled. Its five points are 37 pixels apart, from -74 to 74 around the
  // lid's middle. Glasses have 12 points for each eye and the mask uses the last five, hence a
  // line that begins at 7.
  regions.labels.assign(std::vector<int32_t>{eye == 0, eye == 1});
  std::vector<Pixel> points(2 * static_cast<size_t>(pointsOfEye));
  for (int i = firstOfLine; i < firstOfLine + 5; ++i)
    points[eye * pointsOfEye + i] = {lidOf(face, eye).x + (i - firstOfLine - 2) * kEyeWidth / 4,
                                     lidOf(face, eye).y + below};
  regions.points.assign(points);
}

TEST(PouchMask, hangsBelowTheEyeAndIsStrongestNearTheNose) {
  const Face face = standardFace();
  for (const int eye : {0, 1}) {
    const auto [x, y] = lidOf(face, eye);
    const int toNose = eye == 0 ? kEyeWidth / 3 : -kEyeWidth / 3;
    EXPECT_LT(weightAt(face, eye, x, y), 10);
    EXPECT_GT(weightAt(face, eye, x, y + kEyeWidth / 3), 180);
    EXPECT_GT(weightAt(face, eye, x + toNose, y + kEyeWidth / 3), weightAt(face, eye, x - toNose, y + kEyeWidth / 3));
  }
}

TEST(PouchMask, sparesTheFoldOfASmileAndWhatLiesBelowGlasses) {
  for (const int eye : {0, 1}) {
    SCOPED_TRACE(eye);
    const Face plain = standardFace();
    Face smiling = plain, glasses = plain;
    addLine(plain, eye, kEyeWidth / 3, smiling.folds, 5, 0);
    addLine(plain, eye, kEyeWidth / 3, glasses.glasses, 12, 7);
    const auto [x, y] = lidOf(plain, eye);
    const int above = y + kEyeWidth / 4, below = y + kEyeWidth / 2;
    // The fold takes 90 percent away: a weight of 200 loses 180 and keeps 20, which is below a
    // ninth, 22.
    EXPECT_LE(weightAt(smiling, eye, x, above), weightAt(plain, eye, x, above) / 9);
    EXPECT_EQ(weightAt(smiling, eye, x, below), weightAt(plain, eye, x, below));
    EXPECT_EQ(weightAt(glasses, eye, x, above), weightAt(plain, eye, x, above));
    EXPECT_EQ(weightAt(glasses, eye, x, below), 0);
    EXPECT_EQ(weightAt(smiling, 1 - eye, lidOf(plain, 1 - eye).x, above),
              weightAt(plain, 1 - eye, lidOf(plain, 1 - eye).x, above));
  }
}

TEST(PouchMask, knowsALikelyFold) {
  const Face plain = standardFace();
  const auto [x, y] = lidOf(plain, 0);
  for (const auto& [confidence, isFold] : {std::pair{0.84f, false}, {0.85f, true}}) {
    Face face = plain;
    addLine(plain, 0, kEyeWidth / 3, face.folds, 5, 0);
    // Without its label the fold counts by confidence alone.
    face.folds.labels[0] = 0;
    face.folds.confidences.assign(std::vector{confidence, 0.0f});
    EXPECT_EQ(weightAt(face, 0, x, y + kEyeWidth / 4) < 40, isFold) << confidence;
  }
}

}  // namespace
}  // namespace kelo
