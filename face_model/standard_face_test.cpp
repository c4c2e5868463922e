/*
 * Pins down the geometry that drawn artwork depends on: how the standard face is stretched, and
 * where the four makeup faces have their box and their first and last points. A point that was
 * moved in those tables fails here.
 */
#include "face_model/standard_face.h"

#include <gtest/gtest.h>

#include "face_model/face_outline.h"

namespace kelo {
namespace {

TEST(StandardFace, fillsABox) {
  // This box is the standard one with its corners doubled, so offset and scale together must
  // double every point.
  const FacePoints doubled = standardFace({178, 334}, {620, 744});
  for (int i = 0; i < kFacePoints; ++i) {
    EXPECT_FLOAT_EQ(doubled[i].x, 2 * kStandardFace[i].x);
    EXPECT_FLOAT_EQ(doubled[i].y, 2 * kStandardFace[i].y);
  }
}

// Artwork relies on these places.
TEST(MakeupFaces, areThoseThatArtworkIsDrawnOn) {
  const struct {
    const MakeupFace& face;
    VRECT box;
    std::array<Pixel, 3> temple, last;
  } cases[] = {
      {kMakeupFace,
       {261, 501, 940, 1121},
       {{{261, 582}, {270, 657}, {280, 733}}},
       {{{777, 607}, {600, 548}, {602, 794}}}},
      {kMakeupFaceSmall,
       {90, 167, 310, 375},
       {{{90, 196}, {93, 216}, {96, 245}}},
       {{{257, 202}, {200, 182}, {200, 266}}}},
      {kMakeupLipFace,
       {266, 465, 924, 1205},
       {{{272, 583}, {266, 674}, {268, 766}}},
       {{{794, 606}, {611, 509}, {607, 781}}}},
      {kMakeupLipFaceSmall,
       {110, 217, 271, 387},
       {{{112, 240}, {111, 260}, {110, 279}}},
       {{{236, 249}, {190, 228}, {191, 290}}}},
  };
  for (const auto& [face, expected, temple, last] : cases) {
    SCOPED_TRACE(expected.left);
    const VRECT box = boxOf(face.outline);
    EXPECT_EQ(std::tie(box.left, box.top, box.right, box.bottom),
              std::tie(expected.left, expected.top, expected.right, expected.bottom));
    EXPECT_TRUE(std::ranges::equal(temple, OutlinePoints(face.outline).first(3)));
    EXPECT_TRUE(std::ranges::equal(last, OutlinePoints(face.outline).last(3)));
    // The last column is width - 1, so a box that reached the width would already lie outside.
    EXPECT_TRUE(box.right < face.width && box.bottom < face.height);
    EXPECT_TRUE(framesItsFeatures(face.outline));
    for (int i = 0; i < kFacePoints; ++i) {
      // The cases hold references, so the address tells which face this is. A tolerance of 0 asks
      // for equal places.
      const bool movesIris = &face == &kMakeupFace && isIris(i);
      EXPECT_NEAR(face.exact[i].x, face.outline[i].x, movesIris ? 2 : 0) << i;
      EXPECT_NEAR(face.exact[i].y, face.outline[i].y, movesIris ? 1 : 0) << i;
    }
  }
  // The tolerance above would let this pupil slip by two pixels unnoticed.
  EXPECT_EQ(kMakeupFace.exact[kLeftPupil].x, 453);
}

}  // namespace
}  // namespace kelo
