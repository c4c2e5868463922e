/*
 * Checks the stored head against the program that lays it out, then the facts about its shape that
 * other code relies on. Open edges are counted to show that the triangles join up, with gaps only
 * where the mesh is meant to have them.
 */
#include "face_model/head_mesh.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "face_model/head_layout.h"
#include "face_model/standard_face.h"

namespace kelo {
namespace {

TEST(HeadMesh, isWhatItsProgramMakes) {
  const HeadLayout layout = layOutHead();
  const HeadMesh& head = standardHead();
  EXPECT_EQ(head.head, layout.head);
  EXPECT_EQ(head.face, layout.face);
  EXPECT_EQ(head.landmarks, layout.landmarks);
  ASSERT_EQ(head.onFace.size(), layout.vertices.size());
  // The stored numbers are whole 64ths, and dividing them by 64 is exact in a float, so equality
  // needs no tolerance.
  for (size_t i = 0; i < head.onFace.size(); ++i)
    EXPECT_EQ(head.onFace[i].x * 64, static_cast<float>(layout.vertices[i].x));
}

// Edges with a triangle on one side only.
int openEdges(const std::vector<MeshTriangle>& triangles) {
  // Two neighbours that turn the same way run along their common edge in opposite directions, so
  // its counts cancel to 0. An open edge keeps 1 in its own direction and -1 in the other, and is
  // counted once.
  std::map<std::pair<uint32_t, uint32_t>, int> sides;
  for (const auto& [a, b, c] : triangles)
    for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, a}}) {
      ++sides[{from, to}];
      --sides[{to, from}];
    }
  return static_cast<int>(std::ranges::count_if(sides, [](const auto& edge) { return edge.second == 1; }));
}

TEST(HeadMesh, hasTheShapeThatItsUsersKnow) {
  const HeadMesh& head = standardHead();
  EXPECT_EQ(head.vertices.size(), size_t{HeadMesh::kVertices});
  EXPECT_EQ(head.head.size(), size_t{HeadMesh::kTriangles});
  EXPECT_EQ(head.face.size(), size_t{HeadMesh::kFaceTriangles});
  EXPECT_EQ(openEdges(head.head), HeadMesh::kRim + 86) << "its rim, and those of the eyes and the mouth";
  EXPECT_EQ(openEdges(head.face), 51) << "its outline";
  // A hole with n edges takes n - 2 triangles when no vertex is added, so the three holes with
  // their 86 edges take 52 + 28 = 80.
  EXPECT_EQ(head.eyes.size(), 52u);
  EXPECT_EQ(head.mouth.size(), 28u);
  // One for each of the 86 edges of the rim, and one for each of the 8 changes from a border
  // vertex to the next.
  EXPECT_EQ(head.border.size(), 94u);
  std::vector<MeshTriangle> all = head.head;
  all.insert(all.end(), head.border.begin(), head.border.end());
  // The border closes the rim and brings its own 8 outer edges, while the eyes and the mouth stay
  // open.
  EXPECT_EQ(openEdges(all), HeadMesh::kBorderVertices + 86);
  // Stops before the irises, whose landmarks lie on the lids instead. Landmarks count vertices
  // from 0, unlike the corners of triangles, which start at 1.
  for (int i = 0; i < kLeftIris.first; ++i) {
    const PointF at = head.onFace[head.landmarks[i]], expected = kStandardFace[i];
    EXPECT_LT(std::hypot(at.x - expected.x, at.y - expected.y), 4) << i;
  }
  const Point3 nose = head.vertices[head.landmarks[kNoseTip]], ear = head.vertices[head.landmarks[0]];
  EXPECT_GT(nose.z, ear.z + 40);
  EXPECT_GT(head.normals[head.landmarks[kNoseRoot]].z, 0.7f) << "it looks at the viewer";
}

}  // namespace
}  // namespace kelo
