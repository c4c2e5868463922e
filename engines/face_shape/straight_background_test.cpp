/*
 * Checks that carry() gives heads their shape while lines beside them stay straight and the mesh
 * neither folds nor leaves the frame. Tests set levels on faces; gridOf() turns these into skull
 * and face deformations and has a fresh grid carry them. The result is compared with what
 * reshape() alone wants at the same places, or measured by bend() and folds().
 */
#include "engines/face_shape/straight_background.h"

#include <gmock/gmock.h>

#include <random>

#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/testing/faces.h"

namespace kelo {
namespace {

using L = ShapeLevels;

WarpGrid gridOf(const std::vector<ShapedFace>& faces, const ShapeFrame& frame = kGridPhoto, float looseness = 0) {
  std::vector<HeadShape> heads;
  const std::vector<Deformation> skulls = raiseSkulls(faces, frame.width, frame.height);
  // Before the push, the size is the index of the face at hand, which pairs each face with its own
  // skull. Both lists must keep the order of the faces.
  for (const Deformation& face : reshape(faces, frame)) heads.push_back({skulls[heads.size()], face, looseness});
  WarpGrid grid(frame.width, frame.height);
  EXPECT_TRUE(carry(heads, {}, grid).ok());
  return grid;
}

// How far the nodes of a moved line lie from the best straight one.
float bend(const WarpGrid& grid, float place, bool upright) {
  const auto along = upright ? &PointF::y : &PointF::x, across = upright ? &PointF::x : &PointF::y;
  const int count = upright ? grid.rows() : grid.columns();
  const int line = static_cast<int>(place / (grid.cell().*across));
  std::vector<PointF> nodes;
  PointF mean;
  for (int i = 0; i < count; ++i) {
    nodes.push_back(grid.to[upright ? i * grid.columns() + line : line * grid.columns() + i]);
    mean = mean + nodes[i] * (1 / static_cast<float>(count));
  }
  // A least-squares fit with the slope product / square, so a line that only shifts or tilts
  // counts as straight. Offsets of 0, 1, 0 at even steps have slope 0 and mean 1/3, which makes a
  // bend of 2/3.
  float product = 0, square = 0, farthest = 0;
  for (const PointF node : nodes) {
    product += (node.*along - mean.*along) * (node.*across - mean.*across);
    square += (node.*along - mean.*along) * (node.*along - mean.*along);
  }
  for (const PointF node : nodes)
    farthest =
        std::max(farthest, std::abs(node.*across - mean.*across - product / square * (node.*along - mean.*along)));
  return farthest;
}

// The product of the signed areas before and after doesn't depend on winding. Asking for "not
// above zero" also counts triangles that collapse to a line, and areas that are NaN.
int folds(const WarpGrid& grid) {
  const auto area = [](const std::vector<PointF>& points, const uint32_t* corners) {
    return doubleArea(points[corners[0]], points[corners[1]], points[corners[2]]);
  };
  int count = 0;
  for (size_t i = 0; i < grid.triangles.size(); i += 3)
    count += !(area(grid.from, &grid.triangles[i]) * area(grid.to, &grid.triangles[i]) > 0);
  return count;
}

TEST(Carry, keepsLinesBesideAHeadStraight) {
  for (const int left : {100, 1600}) {
    for (const auto level : {&L::wholeFaceThin, &L::faceThin, &L::faceCut, &L::smallHead, &L::chinLong}) {
      ShapedFace face = {faceAt({left, 1000}, 800), {}};
      face.levels.*level = 100;
      const WarpGrid grid = gridOf({face});
      const VRECT box = boxOf(face.face.outline());
      EXPECT_LT(bend(grid, static_cast<float>(box.right + 200), true), 1);
      EXPECT_LT(bend(grid, static_cast<float>(box.bottom + 300), false), 1);
      EXPECT_LT(bend(grid, static_cast<float>(box.top - 700), false), 1);
    }
  }
}

TEST(Carry, givesEachHeadItsShape) {
  ShapedFace large = {faceAt({700, 900}, 1000), {.wholeFaceThin = 100}};
  const ShapedFace small = {faceAt({2600, 1500}, 300), {.chinLong = 100}};
  large.levels.mouthShape = 100;
  const std::vector<ShapedFace> faces = {large, small};
  const std::vector<Deformation> shapes = reshape(faces, kGridPhoto);
  for (const float looseness : {0.0f, 1.0f}) {
    const WarpGrid grid = gridOf(faces, kGridPhoto, looseness);
    for (size_t i = 0; i < faces.size(); ++i) {
      PointF shift;  // of the whole head
      // The mean error over the landmarks is the shift. Taking it off below leaves the error in
      // shape alone, so fixed and loose heads can share the limit of 8 pixels.
      for (int k = 0; k < kFacePoints; ++k)
        shift = shift + (grid(shapes[i].from[k]) - shapes[i].to[k]) * (1.0f / kFacePoints);
      EXPECT_LT(length(shift), looseness > 0 ? 30 : 1);
      if (looseness > 0 && i == 0) {
        EXPECT_GT(length(shift), 2);
      }
      for (int k = 0; k < kFacePoints; ++k)
        EXPECT_LT(length(grid(shapes[i].from[k]) - shapes[i].to[k] - shift), 8) << "face " << i << ", point " << k;
    }
  }
}

TEST(Carry, stretchesHairWithTheForehead) {
  const ShapedFace face = {faceAt({1500, 1300}, 900), {.foreHead = 150}};
  const Deformation shape = reshape({&face, 1}, kGridPhoto)[0];
  const WarpGrid grid = gridOf({face});
  const PointF forehead = shape.from[110], way = shape.from[144] - forehead;  // to the inner ring
  for (const float share : {0.0f, 0.25f, 0.5f}) {
    const PointF hair = forehead + way * share;
    EXPECT_NEAR(grid(hair).y, shape(hair).y, 2) << share;
  }
}

// A feature of a few cells doesn't depend on where the nodes happen to lie.
TEST(Carry, enlargesSmallEyesSteadily) {
  for (const int width : {300, 660}) {
    float least = 10, most = 0;
    // Five positions, 8 pixels apart across and 4 down, put the same eye elsewhere in its cells.
    // Landmarks 100 pixels apart that end up 106 apart give a growth of 1.06.
    for (int offset = 0; offset < 40; offset += 8) {
      const Face face = faceAt({1500 + offset, 900 + offset / 2}, width);
      const WarpGrid grid = gridOf({{face, {.eyeBig = 100}}});
      const PointF outer = placeOf(face.points[39]), inner = placeOf(face.points[45]);
      const float growth = (grid(inner).x - grid(outer).x) / (inner.x - outer.x);
      least = std::min(least, growth);
      most = std::max(most, growth);
    }
    EXPECT_GT(least, 1.04f) << width;
    EXPECT_LT(most - least, 0.05f) << width;
  }
}

TEST(Carry, neverFoldsTheFrameNorLeavesIt) {
  std::mt19937 random(5);
  // A plain modulo instead of a standard distribution gives the same cases with every standard
  // library, so a failing round can be repeated.
  const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<uint32_t>(limit)); };
  for (int round = 0; round < 12; ++round) {
    const ShapeFrame frame = {.width = 600 + below(1500), .height = 600 + below(1500), .straightBackground = true};
    std::vector<ShapedFace> faces;
    for (int i = 0; i <= round % 5; ++i) {
      const int width = 60 + below(frame.width / 2);
      // The left temple may lie up to half a face's width outside the frame, so heads also hang
      // over its borders.
      faces.push_back({faceAt({below(frame.width) - width / 2, below(frame.height) - width / 2}, width), {}});
      for (const ShapeFeature& feature : shapeFeatures())
        faces[i].levels.*feature.level = random() % 4 ? 0 : random() % 2 ? 150 : -150;
    }
    const WarpGrid grid = gridOf(faces, frame);
    EXPECT_EQ(folds(grid), 0) << "round " << round;
    for (size_t i = 0; i < grid.from.size(); ++i) {
      const PointF from = grid.from[i], to = grid.to[i];
      const float right = static_cast<float>(frame.width - 1), bottom = static_cast<float>(frame.height - 1);
      // Nodes may slide along the border but not off it, so each side fixes one coordinate. A
      // corner meets both conditions and can't move.
      if (from.x == 0 || from.x == right) {
        ASSERT_EQ(to.x, from.x);
      }
      if (from.y == 0 || from.y == bottom) {
        ASSERT_EQ(to.y, from.y);
      }
      ASSERT_TRUE(to.x >= 0 && to.y >= 0 && to.x <= right && to.y <= bottom) << to.x << ", " << to.y;
    }
  }
}

TEST(Carry, raisesSkullsBelowTheNewFace) {
  ShapedFace face = faceWithSkull(450);
  // The 11 skips the hairline's arc and the 6 picks the middle of the 13 skull points: its angle
  // is 3.14159 * 6 / 12, straight above the eyes.
  const PointF crown = placeOf(face.face.headTop()[11 + 6]), chin = placeOf(face.face.points[kChin]);
  const auto heightOf = [&](const WarpGrid& grid) { return grid(chin).y - grid(crown).y; };
  const float before = chin.y - crown.y, raised = heightOf(gridOf({face}));
  EXPECT_GT(raised, before + 15);
  face.levels.smallHead = 100;
  const Deformation skull = raiseSkulls({&face, 1}, 4000, 3000)[0], shape = reshape({&face, 1}, kGridPhoto)[0];
  const float both = heightOf(gridOf({face}));
  EXPECT_LT(both, raised - 15);
  // The order matters: the skull rises first, and the face's shape then moves the raised crown.
  // The chin is expected to follow the face's shape alone.
  EXPECT_NEAR(both, shape(chin).y - shape(skull(crown)).y, 3);
}

TEST(Carry, doesNothingWithoutHeads) {
  // Its points want to move, but without triangles there is nothing to take samples from, so this
  // head pulls at no node, just like the empty one.
  const Deformation outside = {.from = {{5, 5}, {5, 5}, {6, 6}}, .to = {{9, 9}, {9, 9}, {9, 9}}};
  const std::vector<HeadShape> heads = {{}, {.skull = {}, .face = outside}};
  WarpGrid grid(400, 300);
  ASSERT_TRUE(carry(heads, {}, grid).ok());
  for (size_t i = 0; i < grid.from.size(); ++i) EXPECT_LT(length(grid.to[i] - grid.from[i]), 1e-3f);
}

}  // namespace
}  // namespace kelo
