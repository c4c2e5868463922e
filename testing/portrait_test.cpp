/*
 * Draws portraits and checks that their pixels, masks, outlines and face boxes agree with each
 * other. Places come from outlines() in pixels, and colours and masks are then read at those
 * places. Further tests put faces beyond the picture's edge, find the skin again by its chroma,
 * and convert solid colours to NV21.
 */
#include "testing/portrait.h"

#include <gtest/gtest.h>

#include "face_model/standard_face.h"

namespace kelo::testing {
namespace {

struct Pixel {
  int x;
  int y;
};

// Halfway between two points of a face's outline.
Pixel between(const VOUTLINES& outlines, int face, int a, int b) {
  // x and y alternate and the faces follow one another, kFacePoints pairs each. With a equal to b
  // the result is that point itself, which is how the pupils are read below.
  const int32_t* points = outlines.pptOutlines + 2 * kFacePoints * face;
  return {(points[2 * a] + points[2 * b]) / 2, (points[2 * a + 1] + points[2 * b + 1]) / 2};
}

// The place must lie within the picture, since the row is indexed as it stands.
const uint8_t* colour(const Portrait& portrait, Pixel at) { return plane(*portrait.rgb).row(at.y) + 3 * at.x; }
int redness(const uint8_t* rgb) { return rgb[0] - rgb[1]; }

TEST(Portrait, OutlinesLieWhereThePictureShowsThem) {
  const struct {
    const char* name;
    std::vector<FacePlace> faces;
  } kCases[] = {
      {"upright", {{{200, 170}, 150}}},
      {"turned left", {{{200, 150}, 120, 90}}},
      {"upside down", {{{200, 150}, 120, 180}}},
      {"a group", {{{70, 110}, 90, 20}, {{320, 110}, 90, -35}, {{200, 190}, 100}}},
  };
  for (const auto& [name, faces] : kCases) {
    SCOPED_TRACE(name);
    Portrait portrait(400, 300, faces);
    const VOUTLINES outlines = portrait.outlines();
    // Ends the whole test on a mismatch, before the loop reads an outline and a box for each
    // counted face.
    ASSERT_EQ(outlines.iFacesNum, static_cast<int>(faces.size()));
    for (int face = 0; face < outlines.iFacesNum; ++face) {
      const Pixel cheek = between(outlines, face, 4, 66);
      const Pixel lip = between(outlines, face, 84, 92);
      const Pixel forehead = between(outlines, face, 24, 29);
      EXPECT_GT(redness(colour(portrait, lip)), redness(colour(portrait, cheek)) + 20);
      EXPECT_EQ(plane(*portrait.lips).row(lip.y)[lip.x], 255);
      EXPECT_EQ(plane(*portrait.skin).row(cheek.y)[cheek.x], 255);
      EXPECT_EQ(plane(*portrait.skin).row(forehead.y)[forehead.x], 255);
      // Halfway from the iris's edge to the eye's corner lies white, whose green must exceed the
      // pupil's by more than 80.
      for (const auto& [pupil, irisEdge, corner] : {std::array{96, 95, 39}, std::array{99, 100, 57}}) {
        const Pixel centre = between(outlines, face, pupil, pupil);
        const Pixel white = between(outlines, face, irisEdge, corner);
        EXPECT_LT(colour(portrait, centre)[1] + 80, colour(portrait, white)[1]);
        EXPECT_EQ(plane(*portrait.eyes).row(centre.y)[centre.x], 255);
      }
      const VRECT rect = portrait.faces().pRects[face];
      EXPECT_TRUE(rect.left < lip.x && lip.x < rect.right && rect.top < lip.y && lip.y < rect.bottom);
    }
  }
}

TEST(Portrait, AFaceMayLieOutsideThePicture) {
  for (const PointF centre : {PointF{0, 0}, PointF{64, 20}, PointF{-500, 900}}) {
    Portrait portrait(64, 48, {{centre, 60, 10}});
    const VRECT rect = portrait.faces().pRects[0];
    // left may equal right, so a face wholly outside may have an empty box.
    EXPECT_TRUE(0 <= rect.left && rect.left <= rect.right && rect.right <= 64);
  }
}

TEST(Portrait, SkinIsFoundByItsColour) {
  const Portrait portrait(300, 400);
  GuardedImage frame = portrait.nv21();
  const Plane skin = plane(*portrait.skin), chroma = plane(*frame, 1);
  int found = 0, missed = 0, wrong = 0;
  for (int y = 0; y < chroma.height; ++y)
    for (int x = 0; x < chroma.width; x += 2) {
      // Cr comes before Cb, and a pair covers two by two pixels: bytes 6 and 7 of chroma row 5 are
      // compared with the mask at column 6 of row 10.
      const int cr = chroma.row(y)[x], cb = chroma.row(y)[x + 1];
      const bool looksLikeSkin = cb >= 77 && cb <= 127 && cr >= 133 && cr <= 173;
      const int truth = skin.row(2 * y)[x];
      // Mask values between 0 and 255 count nowhere.
      found += looksLikeSkin && truth == 255;
      missed += !looksLikeSkin && truth == 255;
      wrong += looksLikeSkin && truth == 0;
    }
  // Whole-number division: with 1000 found, at most 19 may be missed. Fewer than 50 found gives a
  // limit of 0, so a picture without any skin fails.
  EXPECT_LT(missed, found / 50);
  EXPECT_LT(wrong, found / 20);
}

TEST(Portrait, Nv21HasFullRangeJfifColours) {
  const struct {
    uint8_t rgb[3];
    // Y, Cr, Cb. For blue, Y is 0.114 * 255 = 29, Cr is 128 - 0.081 * 255 = 107, and Cb comes to
    // 255.5 and must stop at 255 instead of wrapping to 0.
    uint8_t yvu[3];
  } kCases[] = {{{255, 255, 255}, {255, 128, 128}}, {{0, 0, 255}, {29, 107, 255}}, {{255, 0, 0}, {76, 255, 85}}};
  Portrait portrait(4, 2, {});
  for (const auto& [rgb, yvu] : kCases) {
    // All pixels get the same colour, so sharing chroma between neighbours can't change it.
    for (int y = 0; y < 2; ++y)
      for (int i = 0; i < 12; ++i) plane(*portrait.rgb).row(y)[i] = rgb[i % 3];
    GuardedImage frame = portrait.nv21();
    EXPECT_EQ(plane(*frame).row(1)[3], yvu[0]);
    EXPECT_EQ(plane(*frame, 1).row(0)[2], yvu[1]);
    EXPECT_EQ(plane(*frame, 1).row(0)[3], yvu[2]);
  }
}

}  // namespace
}  // namespace kelo::testing
