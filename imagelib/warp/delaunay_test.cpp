/*
 * Tests the exported triangulation through a wrapper that copies the list into vectors. Fixed
 * cases pin down the order of the triangles and the refusal of point sets without area. A larger
 * test compares random sets with independent sums: the triangles must fill the convex hull, use
 * each distinct place and have no point inside their circles.
 */
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <cstdlib>
#include <random>
#include <set>
#include <vector>

#include "kelo/curves.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

struct Triangulation {
  int64_t result;
  std::vector<std::array<int32_t, 3>> triangles;
};

Triangulation triangulate(const std::vector<int32_t>& points) {
  VTRILIST list = {};
  Triangulation found = {VCreateTriDelaunay(nullptr, points.data(), static_cast<int64_t>(points.size() / 2), &list),
                         {}};
  // The list stays null when there is nothing to hand out; the loop then does nothing, and so does
  // free.
  for (int64_t i = 0; list.pi32Tri && i < list.i64TriNum; ++i)
    found.triangles.push_back({list.pi32Tri[3 * i], list.pi32Tri[3 * i + 1], list.pi32Tri[3 * i + 2]});
  std::free(list.pi32Tri);
  return found;
}

TEST(Delaunay, KeepsTheOrderOfInsertion) {
  // All four corners lie on one circle, so either diagonal would be valid. An edge flips for a
  // point strictly inside the circle, which leaves the diagonal 0-2 of the first three points in
  // place.
  EXPECT_THAT(triangulate({0, 0, 10, 0, 10, 10, 0, 10}).triangles,
              ElementsAre(ElementsAre(0, 2, 3), ElementsAre(0, 1, 2)));
}

TEST(Delaunay, RefusesPointsWithoutArea) {
  for (const std::vector<int32_t>& points :
       {std::vector<int32_t>{}, {3, 4}, {0, 0, 0, 0, 0, 0}, {0, 0, 5, 5, 9, 9}, {1, 1, 4, 2, 1, 1}})
    EXPECT_EQ(triangulate(points).result, -2);
}

// Above 0 when a, b, c run counterclockwise with y pointing up. The products are taken in 64 bits.
int64_t doubleArea(const std::vector<int32_t>& p, int a, int b, int c) {
  return int64_t{p[2 * b] - p[2 * a]} * (p[2 * c + 1] - p[2 * a + 1]) -
         int64_t{p[2 * b + 1] - p[2 * a + 1]} * (p[2 * c] - p[2 * a]);
}

// Twice the area of the convex hull, 200 for a square of side 10, and 0 for points on one line.
// Needs two points or more.
int64_t hullArea(const std::vector<int32_t>& p) {
  // Gift wrapping.
  const int count = static_cast<int>(p.size() / 2);
  // The leftmost point, the lowest of several, is sure to be a corner of the hull. Of repeated
  // points the first index wins, here and below, so the walk comes back to exactly this index.
  int start = 0;
  for (int i = 1; i < count; ++i)
    if (std::pair(p[2 * i], p[2 * i + 1]) < std::pair(p[2 * start], p[2 * start + 1])) start = i;
  int64_t area = 0;
  int at = start;
  do {
    int next = at == 0 ? 1 : 0;
    for (int i = 0; i < count; ++i) {
      const int64_t side = doubleArea(p, at, next, i);
      const auto distance = [&](int j) { return std::hypot(p[2 * j] - p[2 * at], p[2 * j + 1] - p[2 * at + 1]); };
      // Moves on to a point right of the current edge, or further along it, so that the whole set
      // ends up on the left.
      if (side < 0 || (side == 0 && distance(i) > distance(next))) next = i;
    }
    // Adds up a fan of triangles around the starting corner.
    area += doubleArea(p, start, at, next);
    at = next;
  } while (at != start);
  return area;
}

std::set<std::pair<int32_t, int32_t>> placesOf(const std::vector<int32_t>& p) {
  std::set<std::pair<int32_t, int32_t>> places;
  for (size_t i = 0; i < p.size(); i += 2) places.insert({p[i], p[i + 1]});
  return places;
}

TEST(Delaunay, CoversTheHullWithEmptyCircles) {
  std::mt19937 random(5);
  std::vector<std::vector<int32_t>> sets = {
      {0, 0, 100, 0, 50, 1, 50, 100},  // a flat triangle on the hull
      {50, 40, 40, 30, 0, 230},        // nearly a line
      {100'000, 0, -100'000, 1, 0, 2, 7, 3},
  };
  // On few places, many points share lines and circles; the others have the sizes of faces, and of photos.
  for (const int range : {4, 8, 300, 4000})
    for (const int count : {4, 11, 24, 45})
      for (int i = 0; i < 60; ++i) {
        std::vector<int32_t> points(2 * count);
        for (int32_t& value : points) value = static_cast<int32_t>(random() % range);
        // Sets without area are refused, as tested above.
        if (hullArea(points)) sets.push_back(points);
      }
  for (const std::vector<int32_t>& p : sets) {
    SCOPED_TRACE(::testing::PrintToString(p));
    const Triangulation found = triangulate(p);
    ASSERT_EQ(found.result, 0);
    int64_t area = 0;
    std::set<std::pair<int32_t, int32_t>> used;
    for (const auto& [a, b, c] : found.triangles) {
      for (const int vertex : {a, b, c}) used.insert({p[2 * vertex], p[2 * vertex + 1]});
      // Together with the equal sums below, positive areas rule out gaps made up for by flipped
      // triangles.
      ASSERT_GT(doubleArea(p, a, b, c), 0);
      area += doubleArea(p, a, b, c);
      for (size_t d = 0; d < p.size() / 2; ++d) {
        std::array<long double, 9> m;
        for (int row = 0; const int vertex : {a, b, c}) {
          // Corners relative to point d, with the squared distance in the third column. The
          // determinant is above 0 when d lies inside the circle of a counterclockwise triangle,
          // and 0 on its rim.
          m[row] = p[2 * vertex] - p[2 * d];
          m[row + 1] = p[2 * vertex + 1] - p[2 * d + 1];
          m[row + 2] = m[row] * m[row] + m[row + 1] * m[row + 1];
          row += 3;
        }
        EXPECT_LE(m[0] * (m[4] * m[8] - m[5] * m[7]) - m[1] * (m[3] * m[8] - m[5] * m[6]) +
                      m[2] * (m[3] * m[7] - m[4] * m[6]),
                  0);
      }
    }
    EXPECT_EQ(area, hullArea(p));
    // Compares places, not indices, since a repeated point belongs to no triangle.
    EXPECT_EQ(used, placesOf(p));
  }
}

}  // namespace
}  // namespace kelo
