/*
 * Checks the fits on drawn portraits, whose true outline is known. Points are pushed away from
 * their places or the picture is painted over, then the outline or the answer is compared with
 * what was drawn. Each check wraps the picture anew through frameOf after drawing.
 */
#include "standins/zapt/feature_fit.h"

#include <gtest/gtest.h>

#include "testing/portrait.h"

namespace kelo::zapt {
namespace {

constexpr float kPixel = 2;  // of the standard face, in the drawn picture

// Only pointers and strides are copied into the frame, so the picture has to outlive the call.
UprightFrame frameOf(const VImage& picture) {
  ZAPTFrame frame = {};
  frame.image = {.format = picture.u32PixelArrayFormat, .width = picture.i32Width, .height = picture.i32Height};
  std::copy_n(picture.ppu8Plane, 4, frame.image.data);
  std::copy_n(picture.pi32Pitch, 4, frame.image.stride);
  return *UprightFrame::of(*UprightView::of(frame), frame.image);
}

// The coordinates come as x and y in turn. Points over the top of the head stay at zero.
OutlinePoints landmarksOf(testing::Portrait& portrait) {
  const VOUTLINES outlines = portrait.outlines();
  OutlinePoints points = {};
  for (int i = 0; i < kFacePoints; ++i)
    points[i] = {static_cast<float>(outlines.pptOutlines[2 * i]), static_cast<float>(outlines.pptOutlines[2 * i + 1])};
  return points;
}

struct Part {
  const char* name;
  PointRange points;
  PointF slip;  // along the face's axes, in pixels of the standard face
};
// Both lips slip inwards, because the upper one is only ever moved outwards.
constexpr Part kParts[] = {{"left brow", kLeftBrow, {0, -6}}, {"right brow", kRightBrow, {0, 7}},
                           {"left iris", kLeftIris, {5, 0}},  {"right iris", kRightIris, {4, -2}},
                           {"upper lip", {76, 81}, {0, 4}},   {"lower lip", {82, 87}, {0, -4}}};

TEST(FeatureFit, PointsThatSlippedReturnHoweverTheHeadIsTilted) {
  for (const float roll : {0.0f, 25.0f, -20.0f}) {
    SCOPED_TRACE(roll);
    testing::Portrait portrait(900, 900, {{{450, 450}, 221 * kPixel, roll}});
    OutlinePoints truth = landmarksOf(portrait);
    // Whole numbers name pixels, whose centres lie half a pixel further.
    for (PointF& point : truth) point = point + PointF{0.5f, 0.5f};
    // One standard pixel along the tilted face, 2 in the picture, so the slips turn with the head.
    const PointF eyes = truth[kRightPupil] - truth[kLeftPupil], right = eyes * (kPixel / length(eyes));
    OutlinePoints slipped = truth;
    for (const auto& [name, points, slip] : kParts)
      for (int i = points.first; i < points.end; ++i)
        slipped[i] = slipped[i] + right * slip.x + PointF{-right.y, right.x} * slip.y;

    OutlinePoints fitted = slipped;
    fitFeatures(frameOf(*portrait.rgb), fitted);
    for (const auto& [name, points, slip] : kParts) {
      float distance = 0;
      for (int i = points.first; i < points.end; ++i) distance += length(fitted[i] - truth[i]);
      // The smallest slip is 4 standard pixels, or 8 in the picture; less than 4 may remain on
      // average.
      EXPECT_LT(distance / static_cast<float>(points.end - points.first), 2 * kPixel) << name;
    }

    fillPlane(plane(*portrait.rgb), 120);
    OutlinePoints blind = slipped;
    fitFeatures(frameOf(*portrait.rgb), blind);
    // Exactly zero, since a part that isn't clear is not written at all, not even with its own
    // rounded place.
    for (int i = 0; i < kFacePoints; ++i) EXPECT_EQ(length(blind[i] - slipped[i]), 0) << i;
  }
}

TEST(FeatureFit, TeethAreNoPartOfTheLowerLip) {
  testing::Portrait portrait(900, 900, {{{450, 450}, 221 * kPixel, 0}});
  OutlinePoints outline = landmarksOf(portrait);
  const int left = static_cast<int>(outline[kGapCorners[0]].x), right = static_cast<int>(outline[kGapCorners[1]].x);
  const int top = static_cast<int>(outline[kGapTop].y - 5 * kPixel), bottom = top + static_cast<int>(10 * kPixel);
  for (int y = top; y < bottom; ++y) std::fill_n(plane(*portrait.rgb).row(y) + 3 * left, 3 * (right - left), 190);
  for (int i = 88; i < 91; ++i) outline[i].y = static_cast<float>(top);
  // The edge starts 8 pixels above the end of the gray teeth. That leaves a gap of 12, or 6
  // standard pixels, just above the 5 from which the inner edge is fitted.
  for (int i = 92; i < 95; ++i) outline[i].y = static_cast<float>(bottom) - 4 * kPixel;
  fitFeatures(frameOf(*portrait.rgb), outline);
  EXPECT_NEAR(outline[kGapBottom].y, bottom, 1.5f * kPixel);
}

// All points coincide, so this runs through the least values that stand in for zero lengths; a NaN
// would fail the comparison.
TEST(FeatureFit, AFaceWithoutExtentStaysAsItIs) {
  const testing::Portrait portrait(300, 330);
  OutlinePoints point = {};
  fitFeatures(frameOf(*portrait.rgb), point);
  for (const PointF p : point) EXPECT_EQ(length(p), 0);
}

TEST(FeatureFit, AFaceThatEndsBesideItsNoseIsHalfAFace) {
  testing::Portrait portrait(900, 900, {{{450, 450}, 221 * kPixel, 0}});
  const OutlinePoints outline = landmarksOf(portrait);
  EXPECT_FALSE(isHalfAFace(frameOf(*portrait.rgb), outline));
  // One gray on both sides of the left contour hides that edge, while the right one still shows.
  for (int y = 0; y < 900; ++y) std::fill_n(plane(*portrait.rgb).row(y), 3 * 400, 200);
  EXPECT_TRUE(isHalfAFace(frameOf(*portrait.rgb), outline));
}

TEST(FeatureFit, TellsWhichEyeHairHidesFromFrecklesEverywhere) {
  testing::Portrait portrait(900, 900, {{{450, 450}, 221 * kPixel, 0}});
  OutlinePoints outline = landmarksOf(portrait);
  const auto drawStrands = [&](int from, int to) {
    for (int y = 200; y < 600; ++y)
      for (int x = from; x < to; ++x)
        if (x / 4 % 2) std::fill_n(plane(*portrait.rgb).row(y) + 3 * x, 3, uint8_t{60});
  };
  using Eyes = std::array<bool, 2>;
  EXPECT_EQ(coveredEyes(frameOf(*portrait.rgb), outline), (Eyes{false, false}));
  drawStrands(450, 900);
  EXPECT_EQ(coveredEyes(frameOf(*portrait.rgb), outline), (Eyes{false, true}));
  drawStrands(0, 450);
  // Strands below both eyes make them equally rough, as freckles would, so neither counts as
  // covered.
  EXPECT_EQ(coveredEyes(frameOf(*portrait.rgb), outline), (Eyes{false, false}));
}

}  // namespace
}  // namespace kelo::zapt
