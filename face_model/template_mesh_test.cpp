/*
 * Checks the outline helpers that faces pass through and both ways of laying a template. The
 * expected pixels follow from turning a template by a quarter and doubling it, which makes a
 * template's column depend on the picture's row alone.
 */
#include "face_model/template_mesh.h"

#include <gmock/gmock.h>

#include "face_model/face_outline.h"
#include "testing/guarded_image.h"
#include "testing/portrait.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

TEST(FullOutline, closesTheContourOverTheForehead) {
  std::vector<OutlinePoint> face(95);
  for (const int i : {21, 22, 26, 27}) face[i] = {138, 170};
  for (const int i : {31, 32, 36, 37}) face[i] = {272, 170};
  face[0] = {84, 199};
  face[18] = {313, 195};
  face[88] = face[89] = {198, 304};
  const FullOutline full = fullOutline(face);
  // The points after the 95 given ones are those added over the forehead.
  EXPECT_EQ(full[95], (OutlinePoint{212, 36}));
  EXPECT_EQ(full[96], (OutlinePoint{108, 86}));
  EXPECT_EQ(full[97], (OutlinePoint{302, 91}));
}

TEST(OutlineChecks, tellRealFacesFromImpossibleOnes) {
  testing::Portrait portrait(400, 560, {{{200, 280}, 200}, {{200, 280}, 200, 90}, {{200, 280}, 200, -130}});
  const VOUTLINES outlines = portrait.outlines();
  for (int i = 0; i < 3; ++i) {
    SCOPED_TRACE(i);
    // The faces' points lie one after another, 103 each.
    const auto* points = reinterpret_cast<const OutlinePoint*>(outlines.pptOutlines) + 103 * i;
    std::vector<OutlinePoint> face(points, points + 103);
    EXPECT_TRUE(areInside(face, 400, 560));
    EXPECT_TRUE(framesItsFeatures(face));
    const OutlinePoint nose = std::exchange(face[66], face[4]);
    EXPECT_FALSE(framesItsFeatures(face)) << "the nose lies on the jaw";
    // The picture is 400 wide, so this takes the nose past its right border.
    face[66] = {nose.x + 400, nose.y};
    EXPECT_FALSE(areInside(face, 400, 560));
    EXPECT_FALSE(framesItsFeatures(face));
  }
}

// A template with a light left half, laid over faces in several places and turned.
TEST(TemplateMesh, followsTheFace) {
  const std::vector<OutlinePoint> square = {{10, 10}, {90, 10}, {90, 90}, {10, 90}, {50, 50}};
  const TemplateMesh mesh(square);
  // Four corners around a middle make four triangles of three indices.
  EXPECT_EQ(mesh.triangles().size(), 12u);
  OwnedBlock templ = testing::filledBlock(101, 101, 40);
  for (int y = 0; y < 101; ++y) std::fill_n(plane(*templ).row(y), 50, 200);

  OwnedBlock mask = testing::filledBlock(300, 200, 100);
  // The row is 20 + 2 * (column - 10): row 60 shows the template's column 30, which is light, and
  // row 140 its column 70, which is dark.
  const std::vector<OutlinePoint> turned = {{200, 20}, {200, 180}, {40, 180}, {40, 20}, {120, 100}};  // clockwise
  PlacedMask placed;
  ASSERT_TRUE(layTemplate(nullptr, *templ, mesh, turned, 0, placed).ok());
  fuse(placed, Fuse::kMax, plane(*mask));
  EXPECT_EQ(plane(*mask).row(60)[120], 200);   // the template's left is up now
  EXPECT_EQ(plane(*mask).row(140)[120], 100);  // the darker half loses
  // Right of the face, which ends at column 200, the mask keeps its value.
  EXPECT_EQ(plane(*mask).row(60)[250], 100);
  fuse(placed, Fuse::kMin, plane(*mask));
  EXPECT_EQ(plane(*mask).row(140)[120], 40);

  // Partly and wholly outside.
  for (const int shift : {-150, 250, 1000}) {
    std::vector<OutlinePoint> moved = turned;
    for (OutlinePoint& point : moved) point.x += shift;
    ASSERT_TRUE(layTemplate(nullptr, *templ, mesh, moved, 0, placed).ok());
    fuse(placed, Fuse::kReplace, plane(*mask));
  }
  // Moved by -150 the face spans columns -110 to 50, and by 250 it begins at 290, so both places
  // lie in its light half. The last move, wholly outside, may change neither.
  EXPECT_EQ(plane(*mask).row(60)[20], 200);
  EXPECT_EQ(plane(*mask).row(60)[295], 200);
}

// A template of stripes, laid over a larger face that is turned and partly outside.
TEST(TemplateMesh, neverMixesLabels) {
  const TemplateMesh mesh({{0, 0}, {99, 0}, {99, 99}, {0, 99}, {40, 60}});
  testing::GuardedBlock<uint8_t> labels(100, 100), mask(250, 200);
  for (int y = 0; y < 100; ++y)
    for (int x = 0; x < 100; ++x) labels.at(x, y) = x / 10 % 2 ? 7 : 200;
  fillPlane(mask.plane(), 99);
  const std::vector<OutlinePoint> turned = {{198, -99}, {198, 99}, {0, 99}, {0, -99}, {78, -19}};  // clockwise, doubled
  layLabels({}, labels.plane(), mesh, turned, mask.plane());
  EXPECT_TRUE(mask.intact());
  for (int y = 0; y < 200; ++y)
    for (int x = 0; x < 250; ++x) {
      // Row 1 shows column 50, in an odd stripe, so 7. Right of column 198 and below row 99 no
      // triangle lies and the 99 stays.
      const int column = (y + 99) / 2, expected = x > 198 || y > 99 ? 99 : column / 10 % 2 ? 7 : 200;
      // Row 0 falls on column 49.5, between two stripes, where either label would do.
      if (y > 99 || (y + 100) % 20 > 1) {  // not on the edge of a stripe
        ASSERT_EQ(mask.at(x, y), expected) << x << ", " << y;
      }
    }
}

}  // namespace
}  // namespace kelo
