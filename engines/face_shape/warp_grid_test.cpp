/*
 * Checks which frame sizes the grid accepts and how many nodes and triangles it then gets.
 * Accepted frames also have to end with a node exactly on their last pixel.
 */
#include "engines/face_shape/warp_grid.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

// A frame and what is expected of it. The node counts are 0 where the frame is refused, since the
// loop skips them there.
struct FrameSize {
  int width, height;
  Cause cause;
  int columns, rows;
};

TEST(WarpGrid, suitsTheFrame) {
  for (const auto& [width, height, cause, columns, rows] : {FrameSize{4000, 3000, Cause::kNone, 101, 76},
                                                            {3000, 4000, Cause::kNone, 76, 101},
                                                            {200, 200, Cause::kNone, 101, 101},
                                                            {150, 150, Cause::kUnsupported, 0, 0},
                                                            {9000, 100, Cause::kInvalid, 0, 0}}) {
    ASSERT_EQ(WarpGrid::check(width, height), cause) << width;
    if (cause != Cause::kNone) continue;
    const WarpGrid grid(width, height);
    EXPECT_EQ(grid.columns(), columns);
    EXPECT_EQ(grid.rows(), rows);
    // Six indices for two triangles in a cell, and one cell fewer than nodes along both sides.
    EXPECT_EQ(std::ssize(grid.triangles), 6 * (columns - 1) * (rows - 1));
    EXPECT_EQ(grid.from.back().x, static_cast<float>(width - 1));
    EXPECT_EQ(grid.from.back().y, static_cast<float>(height - 1));
  }
}

}  // namespace
}  // namespace kelo
