/*
 * Holds the fill against a slow count of sample points, and the feather against what it must do to
 * one straight edge and to even masks. The masks are guarded blocks asked after drawing whether
 * they are intact, so a write beside the picture fails a test too.
 */
#include "face_model/painter.h"

#include <gtest/gtest.h>

#include <random>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

// How much of a pixel lies inside the shape, counted on a fine grid; where a shape overlaps itself, once.
int slowCoverage(const Path& shape, int x, int y) {
  // 24 by 24 points, in the middles of their cells.
  constexpr int kGrid = 24;
  int inside = 0;
  for (int i = 0; i < kGrid * kGrid; ++i) {
    const PointF at = {static_cast<float>(x) + (i % kGrid + 0.5f) / kGrid,
                       static_cast<float>(y) + (i / kGrid + 0.5f) / kGrid};
    int winding = 0;
    for (size_t k = 0; k < shape.size(); ++k) {
      const PointF a = shape[k], b = shape[(k + 1) % shape.size()];
      // An end on the point's own row counts as above it. So a corner shared by two edges is not
      // counted twice, and level edges, which would divide by zero below, drop out.
      if ((a.y <= at.y) == (b.y <= at.y)) continue;
      if (a.x + (at.y - a.y) * (b.x - a.x) / (b.y - a.y) < at.x) winding += a.y < b.y ? 1 : -1;
    }
    inside += winding != 0;
  }
  return inside * 255 / (kGrid * kGrid);
}

TEST(Painter, FillsExactlyWhatAShapeCovers) {
  std::mt19937 random(1);
  // From -10 to 29.99, so triangles can reach over all sides of the 19 by 17 mask.
  const auto anywhere = [&] { return static_cast<float>(random() % 4000) / 100 - 10; };
  std::vector<Path> shapes = {{{3.3f, 2}, {3.3f, 9.4f}, {9.5f, 9.4f}, {9.5f, 2}},
                              ellipse({9, 8}, {6, 3}, 2),
                              smoothCurve({{2, 2}, {16, 4}, {12, 14}, {4, 12}}),
                              stroke({{1, 1}, {8, 4}, {30, 20}}, {1, 5, 0})};
  for (int i = 0; i < 20; ++i)
    shapes.push_back({{anywhere(), anywhere()}, {anywhere(), anywhere()}, {anywhere(), anywhere()}});
  for (size_t i = 0; i < shapes.size(); ++i) {
    SCOPED_TRACE(i);
    GuardedBlock<uint8_t> mask(19, 17);
    // The fill lies over what is there, so the mask must start at 0.
    for (int y = 0; y < 17; ++y) std::fill_n(mask.plane().row(y), 19, 0);
    fill(mask.plane(), shapes[i]);
    for (int y = 0; y < 17; ++y)
      for (int x = 0; x < 19; ++x) ASSERT_NEAR(mask.at(x, y), slowCoverage(shapes[i], x, y), 10) << x << ", " << y;
    EXPECT_TRUE(mask.intact());
  }
}

TEST(Painter, FeatherSpreadsAnEdgeOverItsRadius) {
  for (const int radius : {1, 2, 6, 10}) {
    SCOPED_TRACE(radius);
    GuardedBlock<uint8_t> mask(50, 3);
    for (int y = 0; y < 3; ++y)
      for (int x = 0; x < 50; ++x) mask.at(x, y) = x < 25 ? 0 : 255;
    feather(mask.plane(), radius);
    for (int x = 0; x < 50; ++x) {
      // With radius 2 the columns 23 to 26 must lie strictly between 0 and 255, and no others.
      const bool spread = x >= 25 - radius && x < 25 + radius;
      EXPECT_EQ(spread, mask.at(x, 1) > 0 && mask.at(x, 1) < 255) << x;
      EXPECT_GE(mask.at(x, 1), mask.at(std::max(x - 1, 0), 1));
    }
    EXPECT_TRUE(mask.intact());
  }
}

TEST(Painter, FeatherLeavesEvenMasksAsTheyAre) {
  // Most radii reach far beyond the mask of 21 by 5, yet rounding may not take even 1 from 255.
  for (const int radius : {1, 9, 380, 390, 2000}) {
    GuardedBlock<uint8_t> mask(21, 5);
    fillPlane<uint8_t>(mask.plane(), 255);
    feather(mask.plane(), radius);
    for (int y = 0; y < 5; ++y)
      for (int x = 0; x < 21; ++x) ASSERT_EQ(mask.at(x, y), 255) << "radius " << radius;
    EXPECT_TRUE(mask.intact());
  }
}

}  // namespace
}  // namespace kelo
