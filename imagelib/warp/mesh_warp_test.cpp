/*
 * Warps triangle meshes through both interfaces: the WarpInTriSeries functions, which return
 * integer codes, and the warpMesh overloads, which return a Status. The random generators have
 * fixed seeds, so a failure repeats with the same points and pixels. GridMesh supplies meshes that
 * cover an image, and OneTriangle a small case whose result shows in a single pixel. The tests
 * compare threads with none and a warp in place with one into another image, then look at holes,
 * omitted triangles, refused meshes and points between pixels.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <vector>

#include "imagelib/base/owned.h"
#include "imagelib/warp/mesh_warp.h"
#include "kelo/warp.h"
#include "phone/ozk_cv.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// A regular mesh over an image, whose inner points have moved at random.
struct GridMesh {
  // Flat pairs of x and y: point i lies at 2 * i and 2 * i + 1, so the count of points is half the
  // size.
  std::vector<int32_t> from, to;
  // Three indices to a triangle, each the number of a point and not a position in the flat arrays.
  std::vector<uint32_t> triangles;

  // Points are stored row by row, cells + 1 to a row. Border points stay where they are, so the
  // moved mesh still reaches the edges of the image.
  GridMesh(int width, int height, int cells, std::mt19937& random) {
    for (int y = 0; y <= cells; ++y)
      for (int x = 0; x <= cells; ++x) {
        // Scaling by the size minus one puts the last point on the last pixel. At width 202 and 7
        // cells the columns are 0, 28, 57 and so on up to 201.
        const int32_t point[] = {x * (width - 1) / cells, y * (height - 1) / cells};
        // The remainder is 0 at both ends, at 0 and at `cells`, so this leaves out the border.
        // With a single cell no point is inner.
        const bool isInner = x % cells && y % cells;
        // x and y each draw their own number, so an inner point moves by -3 to 3 in both
        // directions. The cast comes before the subtraction because the generator's numbers are
        // unsigned and would wrap below zero.
        for (const int32_t value : point) {
          from.push_back(value);
          to.push_back(value + (isInner ? static_cast<int32_t>(random() % 7) - 3 : 0));
        }
      }
    for (uint32_t y = 0; y < static_cast<uint32_t>(cells); ++y)
      for (uint32_t x = 0; x < static_cast<uint32_t>(cells); ++x) {
        // With 7 cells a row has 8 points. The cell at x = 2, y = 1 starts at point 10 and has the
        // triangles 10, 11, 18 and 11, 19, 18, which share the diagonal from 11 to 18.
        const uint32_t row = cells + 1, corner = y * row + x;
        triangles.insert(triangles.end(),
                         {corner, corner + 1, corner + row, corner + 1, corner + row + 1, corner + row});
      }
  }

  // Folded triangles stay in, as the last argument is 0: the random moves may turn one over.
  int64_t warp(void* tasks, const VImage* source, VImage* target, bool removeIdentity = false) const {
    return WarpInTriSeries(nullptr, tasks, from.data(), to.data(), static_cast<int64_t>(from.size() / 2),
                           triangles.data(), static_cast<int64_t>(triangles.size() / 3), source, target, removeIdentity,
                           0);
  }
};

// The picture made without a handle is the measure for the one made with tasks, plane by plane.
TEST(MeshWarp, TasksMakeTheSamePicture) {
  std::mt19937 random(1);
  void* const tasks = ozkMultithreadInit(nullptr, 4);
  for (const uint32_t format : {kPixelGray, kPixelBGR, kPixelNV21, kPixelYV12}) {
    SCOPED_TRACE(format);
    GuardedImage source(format, 202, 146), alone(format, 202, 146), together(format, 202, 146);
    source.fillRandom(random);
    // Drawn from the running generator inside the loop, so each format gets its own moves.
    const GridMesh mesh(202, 146, 7, random);
    ASSERT_EQ(mesh.warp(nullptr, source.get(), alone.get()), 0);
    ASSERT_EQ(mesh.warp(tasks, source.get(), together.get()), 0);
    // 7 cells make 8 * 8 = 64 points and 7 * 7 * 2 = 98 triangles. The call draws over the picture
    // of the tasks, so the comparison below sees the result of both.
    EXPECT_EQ(WarpInTriSeries_MultiThreads(nullptr, nullptr, mesh.from.data(), mesh.to.data(), 64,
                                           mesh.triangles.data(), 98, source.get(), together.get()),
              0);
    for (int i = 0; i < pixelFormat(format).planes; ++i)
      EXPECT_TRUE(testing::samePixels(plane(*alone, i), plane(*together, i)));
    EXPECT_TRUE(together.intact());
    // With tasks, one image as source and target is refused with -1.
    EXPECT_EQ(mesh.warp(tasks, source.get(), source.get()), -1);
  }
  ozkMultithreadUninit(tasks);
}

// The warp from one image into another is the measure. A warp in place has to read source pixels
// before another triangle or thread overwrites them, and must end in the same picture.
TEST(MeshWarp, AnyThreadsMakeTheSamePictureInPlace) {
  std::mt19937 random(3);
  GuardedImage apart(kPixelNV21, 130, 310), source(kPixelNV21, 130, 310);
  source.fillRandom(random);
  GridMesh grid(130, 310, 9, random);
  // 9 cells make 162 triangles, 18 to a row of cells. The 54 that remain are the upper three rows
  // of cells.
  grid.triangles.resize(grid.triangles.size() / 3);  // most of the work is in the upper rows
  WarpMesh mesh(grid.from.data(), grid.to.data(), static_cast<int64_t>(grid.from.size() / 2), grid.triangles.data(),
                static_cast<int64_t>(grid.triangles.size() / 3));
  // The shortened mesh leaves the lower rows alone, so the target starts as a copy of the source,
  // just as the image warped in place does.
  copyPlanes(*source, *apart);
  ASSERT_TRUE(warpMesh(nullptr, {}, mesh, *source, *apart).ok());
  for (const uint32_t count : {2u, 3u, 8u}) {
    SCOPED_TRACE(count);
    vthreadpool_handle* const pool = vthreadpool_create(count, 0, "test", 0);
    // A new copy for each pool, because a warp in place changes its own source.
    GuardedImage image(kPixelNV21, 130, 310);
    copyPlanes(*source, *image);
    EXPECT_TRUE(warpMesh(nullptr, pool, mesh, *image, *image).ok());
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*apart, i), plane(*image, i)));
    vthreadpool_destroy(pool);
  }
}

// Both planes of the source are uniform, so any mixture of their pixels gives 10 or 20 again. Any
// other value is a pixel that no triangle has reached.
TEST(MeshWarp, HasNoHoles) {
  std::mt19937 random(2);
  for (int round = 0; round < 20; ++round) {
    GuardedImage source(kPixelNV21, 120, 90), target(kPixelNV21, 120, 90);
    source.fill(0, 10).fill(1, 20);
    // The meshes have 1 to 9 cells a side, and each count comes up at least twice.
    ASSERT_EQ(GridMesh(120, 90, 1 + round % 9, random).warp(nullptr, source.get(), target.get()), 0);
    // The lower border's own row is nobody's.
    const Plane luma = plane(*target).rows(0, 89), chroma = plane(*target, 1);
    for (int y = 0; y < luma.height; ++y) ASSERT_EQ(std::count(luma.row(y), luma.row(y) + 120, 10), 120) << y;
    // A chroma row has 60 pairs, which are 120 bytes too.
    for (int y = 0; y < chroma.height; ++y) ASSERT_EQ(std::count(chroma.row(y), chroma.row(y) + 120, 20), 120) << y;
  }
}

// A triangle over the upper left half of a 10 x 10 image. `to` starts as a copy of `from`, so it
// doesn't move until a test changes it. The source is filled with 1, which marks a pixel as
// warped.
struct OneTriangle {
  std::array<int32_t, 6> from = {0, 0, 9, 0, 0, 9}, to = from;
  std::array<uint32_t, 3> indices = {0, 1, 2};
  GuardedImage source{kPixelGray, 10, 10}, target{kPixelGray, 10, 10};

  OneTriangle() { source.fill(0, 1); }
  int64_t warp(int removeIdentity, int removeFlipped, void* tasks = nullptr) {
    return WarpInTriSeries(nullptr, tasks, from.data(), to.data(), 3, indices.data(), 1, source.get(), target.get(),
                           removeIdentity, removeFlipped);
  }
  // Pixel (1, 1) lies inside the triangle, also when two of its corners are exchanged.
  bool isWarped() { return plane(*target).row(1)[1] == 1; }
};

TEST(MeshWarp, LeavesOutTrianglesOnRequest) {
  for (const bool remove : {false, true}) {
    OneTriangle unmoved;
    EXPECT_EQ(unmoved.warp(remove, false), 0);
    EXPECT_EQ(unmoved.isWarped(), !remove);

    OneTriangle flipped;
    // The second and third corners change places. The triangle covers the same pixels, but its
    // corners now run the other way round.
    flipped.to = {0, 0, 0, 9, 9, 0};
    // Leaving out unmoved triangles is on in both rounds and doesn't matter here, since this one
    // has moved.
    EXPECT_EQ(flipped.warp(true, remove), 0);
    EXPECT_EQ(flipped.isWarped(), !remove);
  }
}

// A count of 0 points goes with indices up to 2, and the triangle is warped all the same.
TEST(MeshWarp, WarpsOnOneThreadWhateverTheCountOfPoints) {
  OneTriangle mesh;
  EXPECT_EQ(WarpInTriSeries_SingleThread(nullptr, mesh.from.data(), mesh.to.data(), 0, mesh.indices.data(), 1,
                                         mesh.source.get(), mesh.target.get()),
            0);
  EXPECT_TRUE(mesh.isWarped());
}

TEST(MeshWarp, ReportsBadMeshes) {
  void* const tasks = ozkMultithreadInit(nullptr, 2);
  testing::LogCapture log;
  OneTriangle mesh;
  // There are three points, so index 3 is one past the last.
  mesh.indices[1] = 3;
  EXPECT_EQ(mesh.warp(0, 0), 2);
  mesh.indices[1] = 1;
  // The x of the second point, one past the last column, 9.
  mesh.to[2] = 10;
  EXPECT_EQ(mesh.warp(0, 0), 2);
  EXPECT_EQ(mesh.warp(0, 0, tasks), 2);
  // Without triangles the result is -2 and not 2, although the bad point is still in place.
  EXPECT_EQ(WarpInTriSeries(nullptr, nullptr, mesh.from.data(), mesh.to.data(), 3, mesh.indices.data(), 0,
                            mesh.source.get(), mesh.target.get(), 0, 0),
            -2);
  EXPECT_EQ(log.count("Alloc 0 mem failed"), 1);
  ozkMultithreadUninit(tasks);
}

// Both ways report 2. Without tasks the warp stops at the bad triangle, while with tasks the one
// after it is still drawn.
TEST(MeshWarp, GoesOnAfterABadTriangleOnTasks) {
  const std::array<int32_t, 12> points = {0, 0, 9, 0, 0, 9, 9, 9, 10, 0, 10, 9};
  // Points 4 and 5 lie in column 10 of an image that ends at 9. The first and the third triangle
  // together cover the whole image.
  const std::array<uint32_t, 9> triangles = {0, 1, 2, 1, 4, 5, 1, 3, 2};  // the second leaves the image
  void* const tasks = ozkMultithreadInit(nullptr, 2);
  for (void* handle : {static_cast<void*>(nullptr), tasks}) {
    GuardedImage source(kPixelGray, 10, 10), target(kPixelGray, 10, 10);
    source.fill(0, 1);
    EXPECT_EQ(WarpInTriSeries(nullptr, handle, points.data(), points.data(), 6, triangles.data(), 3, source.get(),
                              target.get(), 0, 0),
              2);
    EXPECT_EQ(plane(*target).row(1)[1], 1);
    // Pixel (8, 8) belongs to the third triangle, so it tells whether the warp went on.
    EXPECT_EQ(plane(*target).row(8)[8] == 1, handle != nullptr);
  }
  ozkMultithreadUninit(tasks);
}

// A slope moved by parts of a pixel, over the whole image.
TEST(MeshWarp, PlacesPointsBetweenPixels) {
  GuardedImage slope(kPixelGray, 120, 80), moved(kPixelGray, 120, 80);
  // The values reach 238 and fit a byte. On an even slope interpolation is exact but for rounding,
  // so the expected value follows from the column alone.
  for (int y = 0; y < 80; ++y)
    for (int x = 0; x < 120; ++x) plane(*slope).row(y)[x] = static_cast<uint8_t>(2 * x);
  copyPlanes(*slope, *moved);
  // The left edge stays, the right one goes a quarter of a pixel to the left.
  const std::vector<PointF> from = {{0, 0}, {60, 0}, {119, 0}, {0, 79}, {60, 79}, {119, 79}};
  std::vector<PointF> to = from;
  // Points 1 and 4 go from column 60 to 53.75, points 2 and 5 from 119 to 118.75.
  for (const int point : {1, 2, 4, 5}) to[point].x -= point % 3 == 1 ? 6.25f : 0.25f;
  const std::vector<uint32_t> triangles = {0, 1, 4, 0, 3, 4, 1, 2, 5, 1, 4, 5};
  ASSERT_TRUE(warpMesh(nullptr, {}, FineMesh{from, to, triangles}, *slope, *moved).ok());
  for (const int y : {0, 40, 79}) {
    for (int x = 0; x < 118; ++x) {
      // Maps a column back to the source: the left strip has squeezed 60 columns into 53.75, the
      // right one stretches 59 over 65. Column 43 shows 43 * 60 / 53.75 = 48, so its value is 96.
      const float source = x < 53.75f ? x * 60 / 53.75f : 60 + (x - 53.75f) * 59 / 65;
      const float error = y < 79 ? 1.2f : 2;  // the last row isn't interpolated
      ASSERT_NEAR(plane(*moved).row(y)[x], 2 * source, error) << x << ", " << y;
    }
  }
  EXPECT_TRUE(moved.intact());

  // What doesn't move isn't touched, and what leaves the image is refused.
  moved.fill(0, 9);
  EXPECT_TRUE(warpMesh(nullptr, {}, FineMesh{from, from, triangles}, *slope, *moved).ok());
  // 130 lies beyond the last column, 119. Pixel (5, 5) belongs to the first triangle, which does
  // move and would make it about 11. The 9 shows that the refused mesh hasn't drawn even the
  // triangle ahead of the bad one.
  to[2].x = 130;
  EXPECT_EQ(warpMesh(nullptr, {}, FineMesh{from, to, triangles}, *slope, *moved), Cause::kInvalid);
  EXPECT_EQ(plane(*moved).row(5)[5], 9);
}

}  // namespace
}  // namespace kelo
