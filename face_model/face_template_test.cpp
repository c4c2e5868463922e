/*
 * Hangs small drawn templates on shifted and turned points and reads the masks at places whose
 * origin on the canvas can be worked out. Covered are the ways to fuse, masks partly or wholly
 * outside, labels laid in bands of rows, and the choice of faces by confidence. At the end each
 * test asks whether the guarded mask is intact.
 */
#include "face_model/face_template.h"

#include <gmock/gmock.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

std::vector<Pixel> asTheyAre(OutlinePoints points) { return {points.begin(), points.end()}; }

// Hangs on the corners of its canvas and one point between them.
FaceTemplate squareTemplate(void (*draw)(Plane canvas)) {
  constexpr Pixel kSquare[] = {{0, 0}, {99, 0}, {99, 99}, {0, 99}, {40, 60}};
  return FaceTemplate({.width = 100, .height = 100, .face = kSquare, .anchors = asTheyAre}, draw);
}
// The same square turned clockwise, doubled and shifted.
std::vector<Pixel> turned(int x, int y) {
  // Canvas place (u, v) goes to (x + 198 - 2v, y + 2u). The inner point (40, 60) thus lands on (x
  // + 78, y + 80), and all triangles share one affine map.
  return {{x + 198, y}, {x + 198, y + 198}, {x, y + 198}, {x, y}, {x + 78, y + 80}};
}

TEST(FaceTemplate, followsTheFace) {
  const FaceTemplate half = squareTemplate([](Plane canvas) {
    fillPlane(canvas, 40);
    fillPlane(canvas.part(0, 0, 50, 100), 200);
  });
  GuardedBlock<uint8_t> mask(300, 200);
  fillPlane(mask.plane(), 100);
  PlacedMask placed;
  // With x = 20, the mask's row 60 shows canvas column 30, which is 200, and row 140 shows column
  // 70, which is 40. The square ends at column 218, so column 250 keeps its value.
  ASSERT_TRUE(half.lay(nullptr, turned(20, 0), placed).ok());
  fuse(placed, Fuse::kMax, mask.plane());
  EXPECT_EQ(mask.at(120, 60), 200) << "the template's left is up now";
  EXPECT_EQ(mask.at(120, 140), 100) << "the darker half loses";
  EXPECT_EQ(mask.at(250, 60), 100);
  fuse(placed, Fuse::kMin, mask.plane());
  EXPECT_EQ(mask.at(120, 140), 40);

  // Partly and wholly outside.
  for (const int x : {-150, 250, 1000}) {
    ASSERT_TRUE(half.lay(nullptr, turned(x, 0), placed).ok());
    fuse(placed, Fuse::kReplace, mask.plane());
  }
  EXPECT_EQ(mask.at(20, 60), 200);
  EXPECT_EQ(mask.at(295, 60), 200);
  // The square now spans columns -150 to 48. Column 295 still holds 200 from the loop above and
  // has to fall to the template's outside value.
  ASSERT_TRUE(half.layInto(nullptr, turned(-150, 0), mask.plane()).ok());
  EXPECT_EQ(mask.at(20, 60), 200);
  EXPECT_EQ(mask.at(295, 60), 0);
  EXPECT_TRUE(mask.intact());
}

TEST(FaceTemplate, neverMixesLabels) {
  const FaceTemplate stripes = squareTemplate([](Plane canvas) {
    for (int x = 0; x < 100; ++x) fillPlane(canvas.part(x, 0, 1, 100), x / 10 % 2 ? 7 : 200);
  });
  GuardedBlock<uint8_t> mask(250, 200);
  fillPlane(mask.plane(), 99);
  // Four bands of 50 rows must together give the same as one pass over all 200.
  for (const int row : {0, 50, 100, 150}) stripes.layLabels(turned(0, -99), mask.plane(), row, row + 50);
  EXPECT_TRUE(mask.intact());
  for (int y = 0; y < 200; ++y)
    for (int x = 0; x < 250; ++x) {
      const int column = (y + 99) / 2, expected = x > 198 || y > 99 ? 99 : column / 10 % 2 ? 7 : 200;
      // Skips two rows at each edge, where rounding decides. Row 20 lies at canvas column 59.5,
      // which rounds to 60, while the whole-number division above gives 59, in the other stripe.
      if (y > 99 || (y + 100) % 20 > 1) {  // not on the edge of a stripe
        ASSERT_EQ(mask.at(x, y), expected) << x << ", " << y;
      }
    }
}

TEST(FaceTemplate, liesOverEveryFaceThatIsCertain) {
  const FaceTemplate nose({.anchors = withForehead}, [](Plane canvas) {
    fillSoftEllipse(canvas, kStandardFace[kNoseTip], {20, 0}, 20);
  });
  std::vector<Face> faces(4);  // the last one without an outline
  for (int i = 0; i < 3; ++i) {
    std::vector<Pixel> points(kStandardOutline.begin(), kStandardOutline.end());
    for (Pixel& point : points) point.x += 400 * i;
    faces[i].setPoints(points);
    // The middle face stays below the limit of 0.5 that layOver passes.
    faces[i].confidences.add(i == 1 ? 0.3f : 0.7f);
  }
  GuardedBlock<uint8_t> mask(600, 140);  // half as wide as the frame, a quarter as high
  const auto layOver = [&](Faces over) {
    fillPlane(mask.plane(), 0);
    return nose.layOver(nullptr, over, 1200, 560, Fuse::kMax, mask.plane(), 0.5f);
  };
  // Faces 400 apart in the frame are 200 apart in the mask, so the unsure one would show at x +
  // 200.
  const int x = kStandardOutline[kNoseTip].x / 2, y = kStandardOutline[kNoseTip].y / 4;
  ASSERT_TRUE(layOver(faces).ok());
  EXPECT_GT(mask.at(x, y), 200);
  EXPECT_EQ(mask.at(x + 200, y), 0);
  EXPECT_GT(mask.at(x + 400, y), 200);
  EXPECT_EQ(layOver(Faces(faces).subspan(1, 1)), Cause::kInvalid);
  EXPECT_EQ(layOver(Faces(faces).subspan(3)), Cause::kInvalid);
  EXPECT_TRUE(mask.intact());
}

}  // namespace
}  // namespace kelo
