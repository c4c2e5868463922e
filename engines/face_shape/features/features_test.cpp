// What each feature does to a face, seen from the front and from the side.
#include "engines/face_shape/features/feature.h"

#include <gmock/gmock.h>

#include "engines/face_shape/testing/faces.h"

namespace kelo {
namespace {

using L = ShapeLevels;

// The subtraction gives an index only for a reference into the static table, so a copied feature
// must not be passed.
std::string nameOf(const ShapeFeature& feature) { return "feature " + std::to_string(&feature - &shapeFeatures()[0]); }

TEST(Features, growSteadilyWithTheirLevel) {
  for (const float degrees : {0, 25}) {
    const Face face = turnedFace(degrees);
    for (const ShapeFeature& feature : shapeFeatures()) {
      SCOPED_TRACE(nameOf(feature) + " at " + std::to_string(degrees) + " degrees");
      const Deformation full = reshaped(face, feature.level, kFullLevel, kPhoto);
      Deformation last = reshaped(face, feature.level, 0, kPhoto);
      for (int level = 1; level <= kFullLevel; ++level) {
        const Deformation next = reshaped(face, feature.level, static_cast<float>(level), kPhoto);
        for (int i = 0; i < kShapePoints; ++i) {
          const float step = length(moveOf(next, i)) - length(moveOf(last, i));
          EXPECT_GE(step, -0.02f) << "point " << i << " at level " << level;
          EXPECT_LE(step, 0.02f * length(moveOf(full, i)) + 0.02f) << "point " << i << " at level " << level;
        }
        last = next;
      }
    }
  }
}

TEST(Features, foldNothingOver) {
  for (const float degrees : {-50, -30, -15, 0, 15, 30, 50}) {
    const Face face = turnedFace(degrees);
    ShapedFace everything = {face, {}};
    for (const ShapeFeature& feature : shapeFeatures()) {
      SCOPED_TRACE(nameOf(feature) + " at " + std::to_string(degrees) + " degrees");
      // Levels pile up over the loop, so the check after it sees all features at 100 together.
      everything.levels.*feature.level = 100;
      for (const ShapeFrame& frame : {kPhoto, kVideo})
        for (const float level : {-kFullLevel, kFullLevel})
          EXPECT_EQ(foldedOver(reshaped(face, feature.level, level, frame)), 0);
    }
    EXPECT_EQ(foldedOver(reshape({&everything, 1}, kPhoto)[0]), 0) << "everything at " << degrees << " degrees";
  }
}

// Features of heads that are seen from the side overlap, and so do the triangles between them.
TEST(Features, keepTheOrderOfWhatStandsSideBySide) {
  // Rows of the picture are checked here instead of triangles: from left to right, the x that a
  // place maps to has to grow.
  for (const float degrees : {-60, 45}) {
    const Face face = turnedFace(degrees);
    const VRECT box = boxOf(face.outline());
    for (const ShapeFeature& feature : shapeFeatures()) {
      const Deformation deformation = reshaped(face, feature.level, 100, kGridPhoto);
      int wrong = 0;
      for (int y = box.top; y < box.bottom; y += 20) {
        // Every row starts anew at 0, so its first place has to map to an x above 0.
        float last = 0;
        for (int x = box.left - 100; x < box.right + 100; x += 4) {
          const float now = deformation(placeOf({x, y})).x;
          wrong += now <= last;
          last = now;
        }
      }
      EXPECT_EQ(wrong, 0) << nameOf(feature) << " at " << degrees << " degrees";
    }
  }
}

// Between neighbouring degrees the move of a point may change by less than 5. A feature that takes
// another formula from some angle on therefore has to pass that angle almost without a jump.
TEST(Features, followATurningHeadSmoothly) {
  for (const ShapeFeature& feature : shapeFeatures()) {
    SCOPED_TRACE(nameOf(feature));
    Deformation last = reshaped(turnedFace(-45), feature.level, 100, kVideo);
    for (int degrees = -44; degrees <= 45; ++degrees) {
      const Deformation next = reshaped(turnedFace(static_cast<float>(degrees)), feature.level, 100, kVideo);
      for (int i = 0; i < kShapePoints; ++i)
        EXPECT_LT(length(moveOf(next, i) - moveOf(last, i)), 5) << "point " << i << " at " << degrees << " degrees";
      last = next;
    }
  }
}

TEST(Features, respectWhatAFaceIsLike) {
  Face narrow = standardFace();
  // Ranges leave out their end, so points 3 to 7 come in by 100. cutJaw may then not draw point 5
  // outwards by more than half a pixel.
  movePart(narrow, {3, 8}, {100, 0});
  EXPECT_GE(moveOf(reshaped(narrow, &L::faceCut, 100, kPhoto), 5).x, -0.5f) << "no jaw becomes broader";

  Face browsOnEyes = standardFace();
  // y grows downwards, so this lowers the brows towards the eyes that are about to grow.
  movePart(browsOnEyes, {kLeftBrow.first, kRightBrow.end}, {0, 35});
  EXPECT_EQ(foldedOver(reshaped(browsOnEyes, &L::eyeBig, kFullLevel, kPhoto)), 0);

  Face tightLips = standardFace();
  movePart(tightLips, {88, 91}, {0, 20});
  const Deformation lips = reshaped(tightLips, &L::mouthShape, 100, kPhoto);
  // This looks at where the moves start, not where they end: the upper lip's inner edge must not
  // begin below the lower one's.
  EXPECT_LE(lips.from[89].y, lips.from[93].y);

  Face shortChin = standardFace();
  movePart(shortChin, kMouth, {0, 130});
  EXPECT_EQ(foldedOver(reshaped(shortChin, &L::philtrum, -kFullLevel, kVideo)), 0);
  const Deformation lowered = reshaped(shortChin, &L::philtrum, -100, kGridPhoto);
  // liftMouth limits a lowering to half the room above the chin when the mouth lies this low.
  EXPECT_LT(moveOf(lowered, kLipBottom).y, 0.5f * (lowered.from[kChin].y - lowered.from[kLipBottom].y));

  Face wink = standardFace();
  movePart(wink, {40, 45}, {0, 25});
  const Deformation eyes = reshaped(wink, &L::eyeBig, 100, kPhoto);
  EXPECT_LT(moveOf(eyes, 54).y, 0);
  // Moves upwards are negative, so greater means shorter here: if the standard face's point moves
  // by -10, this one has to stay between -6 and 0.
  EXPECT_GT(moveOf(eyes, 54).y, 0.6f * moveOf(reshaped(standardFace(), &L::eyeBig, 100, kPhoto), 54).y)
      << "the eye that is open wider grows less";
}

// A crooked face: one eye lies lower, and a cheek is broader.
TEST(Features, makeBothSidesOfAFaceAlike) {
  Face crooked = standardFace();
  movePart(crooked, kLeftEye, {0, 5});
  movePart(crooked, {1, 8}, {-30, 0});
  const auto eyesApart = [](const std::vector<PointF>& points) { return points[42].y - points[54].y; };
  // Positive if the left cheek is broader: with the chin at 500 and the cheeks at 200 and 770, it
  // is 1000 - 970 = 30.
  const auto broaderCheek = [](const std::vector<PointF>& points) {
    return 2 * points[kChin].x - points[4].x - points[14].x;
  };
  const Deformation even = reshaped(crooked, &L::symmetric, 100, kPhoto);
  EXPECT_LT(eyesApart(even.to), 0.4f * eyesApart(even.from));
  EXPECT_LT(broaderCheek(even.to), broaderCheek(even.from));
  // The frame ends at the last point of the contour, and a face that reaches the edge like this
  // must keep its cheek where it is.
  const ShapeFrame cutOff = {.width = crooked.points[kContour.end - 1].x, .height = 3000};
  EXPECT_EQ(length(moveOf(reshaped(crooked, &L::symmetric, 100, cutOff), 4)), 0);
  for (const auto level : {&L::symmetric, &L::bigSmallFace})
    EXPECT_EQ(length(moveOf(reshaped(turnedFace(45), level, 100, kPhoto), 4)), 0) << "halves look different from there";
  const Deformation halves = reshaped(crooked, &L::bigSmallFace, 100, kPhoto);
  EXPECT_LT(broaderCheek(halves.to), 0.6f * broaderCheek(halves.from));
  // evenOutHalves moves points only sideways, so the heights of the eyes have to be exactly equal
  // before and after.
  EXPECT_EQ(eyesApart(halves.to), eyesApart(halves.from));
}

}  // namespace
}  // namespace kelo
