/*
 * Warps a picture by copying each triangle of a mesh from its place in the source to its moved
 * place in the destination. A mesh in whole pixels goes through warp(), which checks the indices
 * and lets gather() pick the triangles; a fine mesh builds its own list with fractional source
 * corners. Both lists end in fill(), where each thread walks through all triangles but draws just
 * its own rows. The exported functions add the choice of threads, the filters and the log.
 */
#include "imagelib/warp/mesh_warp.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "imagelib/base/log.h"
#include "imagelib/base/point.h"
#include "imagelib/base/saturate.h"
#include "imagelib/warp/triangle_warper.h"
#include "kelo/warp.h"
#include "phone/ozk_cv.h"

namespace kelo {
namespace {

// Source corners may fall between pixels. Destination corners are whole pixels, counted from the
// destination's own top left.
struct MovedTriangle {
  std::array<PointF, 3> from;
  PixelTriangle to;
};

PixelTriangle cornersOf(PixelSpan points, const uint32_t* triangle) {
  return {points[triangle[0]], points[triangle[1]], points[triangle[2]]};
}

// Flat triangles, before or after the move, count as flipped: they have no side to compare. Moving
// (10, 0) to (-10, 0) in the triangle (0, 0), (10, 0), (0, 10) changes the sign of its area.
bool isLeftOut(const WarpMesh& mesh, const PixelTriangle& from, const PixelTriangle& to) {
  if (mesh.withoutUnmoved && from == to) return true;
  if (!mesh.withoutFlipped) return false;
  const double before = doubleArea(from), after = doubleArea(to);
  return before == 0 || after == 0 || (before > 0) != (after > 0);
}

// Triangles share the pixels on their edges, so threads split the rows, not the triangles: no pixel is written by two
// of them, and the picture doesn't depend on who comes first. The triangles cover about the same area in each part.
class RowParts {
 public:
  // Bands have an even height, large enough that `height` divided by it stays below 256. A height
  // of 1000 gives bands of 4 rows, 250 of them in use. A corner on row `height` itself, as fine
  // meshes have, still finds its band.
  RowParts(std::span<const MovedTriangle> triangles, int height, int count)
      : height_(height), count_(count), bandRows_((height / kBands / 2 + 1) * 2) {
    for (const MovedTriangle& triangle : triangles) {
      const auto [top, bottom] = std::minmax({triangle.to[0].y, triangle.to[1].y, triangle.to[2].y});
      const int first = top / bandRows_, last = bottom / bandRows_;
      // Spreads the area evenly over the bands the triangle touches, which is close enough for
      // balancing the work.
      const double share = std::abs(doubleArea(triangle.to)) / (last - first + 1);
      for (int band = first; band <= last; ++band) areas_[band] += share;
    }
    // Running sums never fall, which the binary search in firstRow needs.
    for (int band = 1; band < kBands; ++band) areas_[band] += areas_[band - 1];
  }

  int count() const { return count_; }
  // A part ends where the next begins, so the rows are covered without gap or overlap. When one
  // band outweighs a whole share, two parts may start at the same row and the range between them
  // is empty.
  RowRange at(int part) const { return {firstRow(part), firstRow(part + 1)}; }

 private:
  static constexpr int kBands = 256;

  // Even, since two rows of luma share their chroma.
  int firstRow(int part) const {
    if (part == 0) return 0;
    if (part == count_) return height_;
    // The part starts below the first band at which its share of the area is reached. With 250
    // equally full bands of 4 rows and 4 parts, part 1 needs 62.5 bands, so it starts after 63 of
    // them, at row 252.
    const double above = areas_.back() * part / count_;
    const auto band = static_cast<int>(std::ranges::lower_bound(areas_, above) - areas_.begin());
    return std::min((band + 1) * bandRows_, height_);
  }

  int height_, count_, bandRows_;
  std::array<double, kBands> areas_ = {};  // of each band with those above it
};

// What exported functions make of a mesh differs between one thread and a task pool.
enum class Series {
  // Stops at the first triangle that leaves the destination; those gathered before it are still
  // drawn.
  kAlone,
  kOnTasks,  // goes on after a triangle that leaves the destination; source and destination are two images
};

// Gathers the triangles to be warped. `out` has room for all.
Status gather(const WarpMesh& mesh, const VImage& destination, Series series, MovedTriangle* out, size_t& count) {
  Status status;
  for (size_t i = 0; i + 2 < mesh.triangles.size(); i += 3) {
    const PixelTriangle from = cornersOf(mesh.from, &mesh.triangles[i]);
    PixelTriangle to = cornersOf(mesh.to, &mesh.triangles[i]);
    // Has to come before the shift below, since an unmoved triangle has equal corners only while
    // both are in the coordinates of the whole picture.
    if (isLeftOut(mesh, from, to)) continue;
    // The destination may be a cutout that starts at mesh.corner: with the corner at (100, 50),
    // the point (120, 60) becomes (20, 10).
    for (Pixel& point : to) point = {point.x - mesh.corner.x, point.y - mesh.corner.y};
    if (liesIn(to, destination)) {
      out[count++] = {{placeOf(from[0]), placeOf(from[1]), placeOf(from[2])}, to};
    } else {
      // The failure is remembered for the caller while the series on tasks gathers the rest.
      status = Cause::kInvalid;
      if (series == Series::kAlone) break;
    }
  }
  return status;
}

Status fill(void* pool, Threads threads, std::span<const MovedTriangle> triangles, const VImage& source,
            const VImage& destination) {
  TriangleWarper warper;
  KELO_RETURN_IF_ERROR(warper.prepare(pool, threads, source, destination));
  const RowParts parts(triangles, destination.i32Height, threads.count());
  // All parts take the triangles in the same order, so on a shared edge the later triangle wins
  // however many threads there are.
  parallelFor(threads, parts.count(), [&](int part) {
    const RowRange rows = parts.at(part);
    for (const MovedTriangle& triangle : triangles) warper.fill(&triangle.from[0].x, triangle.to, rows);
  });
  return {};
}

Status warp(void* pool, Threads threads, const WarpMesh& mesh, const VImage& source, const VImage& destination,
            Series series) {
  // An index must be valid in both lists of points, and all are checked before gather() reads
  // through them.
  const auto isPoint = [&](uint32_t index) { return index < mesh.from.size() && index < mesh.to.size(); };
  if (!std::ranges::all_of(mesh.triangles, isPoint)) return Cause::kInvalid;
  if (mesh.triangles.empty()) return {};
  const auto indices = static_cast<int64_t>(mesh.triangles.size());
  // One entry for each full triple, the most that gather() can store.
  const OwnedBuffer<MovedTriangle> memory(pool, indices / 3, "WarpInTriSeries");
  if (!memory) return imageLog.allocationFailure(indices);
  size_t count = 0;
  const Status gathered = gather(mesh, destination, series, memory.get(), count);
  // Success if the filters left nothing to draw, failure if the triangles lay outside.
  if (count == 0) return gathered;

  // Comes after gathering, so a mesh with nothing to draw gets by even when both images are the
  // same.
  if (series == Series::kOnTasks && source.ppu8Plane[0] == destination.ppu8Plane[0]) return Cause::kMissing;
  KELO_RETURN_IF_ERROR(fill(pool, threads, {memory.get(), count}, source, destination));
  // May report a failure although the triangles that fit have been drawn.
  return gathered;
}

}  // namespace

Status warpMesh(void* pool, Threads threads, const WarpMesh& mesh, const VImage& source, const VImage& destination) {
  return warp(pool, threads, mesh, source, destination, Series::kAlone);
}

// The indices must lie within both lists of points on arrival. A triangle is skipped if none of
// its corners moves; the destination keeps what it holds there.
Status warpMesh(void* pool, Threads threads, const FineMesh& mesh, const VImage& source, const VImage& destination) {
  std::vector<MovedTriangle> triangles;
  triangles.reserve(mesh.triangles.size() / 3);
  for (size_t i = 0; i + 2 < mesh.triangles.size(); i += 3) {
    MovedTriangle triangle;
    bool moves = false;
    for (int corner = 0; corner < 3; ++corner) {
      const PointF from = mesh.from[mesh.triangles[i + corner]], to = mesh.to[mesh.triangles[i + corner]];
      moves |= from.x != to.x || from.y != to.y;
      // Halves go up on both sides of zero: 2.5 becomes 3 and -2.5 becomes -2, so rounding doesn't
      // change its direction at the picture's origin.
      triangle.to[corner] = {saturate<int32_t>(std::floor(to.x + 0.5f)), saturate<int32_t>(std::floor(to.y + 0.5f))};
    }
    if (!moves) continue;
    // Nothing has been drawn yet, so one moved triangle outside turns down the whole mesh.
    if (!liesIn(triangle.to, destination)) return Cause::kInvalid;
    for (int corner = 0; corner < 3; ++corner) {
      Pixel& pixel = triangle.to[corner];
      // The row of a triangle's lower edge belongs to the triangle below, and the last one has none.
      if (pixel.y == destination.i32Height - 1) ++pixel.y;
      // What moves a corner to a whole pixel moves its source along.
      const uint32_t point = mesh.triangles[i + corner];
      // A corner that moves from 10 to 20.3 is drawn at 20, so its source becomes 10 + (20 - 20.3)
      // = 9.7. A corner pushed down a row above takes its source along in the same way.
      triangle.from[corner] = mesh.from[point] + (placeOf(pixel) - mesh.to[point]);
    }
    triangles.push_back(triangle);
  }
  return triangles.empty() ? Status() : fill(pool, threads, triangles, source, destination);
}

}  // namespace kelo

using namespace kelo;

namespace {

constexpr int kTasks = 4;

int64_t warpOnTasks(void* pool, void* taskPool, const WarpMesh& mesh, const VImage& source, const VImage& destination) {
  return imageLog.answer("WarpInTriSeries_MultiThreads",
                         warp(pool, Threads::ofTaskPool(taskPool), mesh, source, destination, Series::kOnTasks));
}

int64_t warpAlone(void* pool, const WarpMesh& mesh, const VImage& source, const VImage& destination) {
  return imageLog.answer("WarpInTriSeries_SingleThread", warpMesh(pool, {}, mesh, source, destination));
}

}  // namespace

int64_t WarpInTriSeries_SingleThread(void* pool, const int32_t* sourcePoints, const int32_t* destinationPoints, int64_t,
                                     const uint32_t* triangles, int64_t triangleCount, const VImage* source,
                                     VImage* destination) {
  // Callers leave the count of points at 0: here the triangles alone say which there are.
  const int64_t corners = 3 * std::max<int64_t>(triangleCount, 0);
  // One more than the largest index: 0, 2, 5 need 6 points. Widened before adding, so the largest
  // 32-bit index can't wrap to 0. Without triangles there is no maximum to read; the count is 0
  // and the call succeeds with nothing drawn.
  const int64_t pointCount = corners > 0 ? int64_t{*std::max_element(triangles, triangles + corners)} + 1 : 0;
  return warpAlone(pool, {sourcePoints, destinationPoints, pointCount, triangles, triangleCount}, *source,
                   *destination);
}

// Unlike the variant for one thread, this one trusts the given count of points as the limit for
// the indices, and a call without triangles is a failure.
int64_t WarpInTriSeries_MultiThreads(void* pool, void* taskPool, const int32_t* sourcePoints,
                                     const int32_t* destinationPoints, int64_t pointCount, const uint32_t* triangles,
                                     int64_t triangleCount, const VImage* source, VImage* destination) {
  if (triangleCount < 1) return resultOf(imageLog.allocationFailure(triangleCount));
  const WarpMesh mesh(sourcePoints, destinationPoints, pointCount, triangles, triangleCount);
  if (taskPool) return warpOnTasks(pool, taskPool, mesh, *source, *destination);
  // Without a task pool from the caller, one is set up for this call alone. It has to outlast the
  // warp, so the result is kept until the pool is released.
  void* const ownTasks = ozkMultithreadInit(nullptr, kTasks);
  if (!ownTasks) return resultOf(imageLog.allocationFailure(kTasks));
  const int64_t result = warpOnTasks(pool, ownTasks, mesh, *source, *destination);
  ozkMultithreadUninit(ownTasks);
  return result;
}

int64_t WarpInTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints, const int32_t* destinationPoints,
                        int64_t pointCount, const uint32_t* triangles, int64_t triangleCount, const VImage* source,
                        VImage* destination, int32_t removeIdentity, int32_t removeFlipped) {
  if (triangleCount < 1) return resultOf(imageLog.allocationFailure(3 * triangleCount));
  WarpMesh mesh(sourcePoints, destinationPoints, pointCount, triangles, triangleCount);
  const bool sameSize = source->i32Width == destination->i32Width && source->i32Height == destination->i32Height;
  // A triangle left out keeps what the destination already shows there. That takes images of one
  // size; with different sizes, unmoved triangles are drawn too.
  mesh.withoutUnmoved = removeIdentity && sameSize;
  mesh.withoutFlipped = removeFlipped != 0;
  // The task pool decides more than speed: without one, the first triangle outside the destination
  // ends the series, with one the rest are still drawn.
  const int64_t result = taskPool ? warpOnTasks(pool, taskPool, mesh, *source, *destination)
                                  : warpAlone(pool, mesh, *source, *destination);
  return result == kOk ? result : imageLog.failure("WarpInTriSeries", result);
}
