// Warps of whole triangle meshes, on the calling thread or in tasks that each fill rows of their own.
#include <algorithm>
#include <array>
#include <cmath>

#include "imagelib/base/log.h"
#include "imagelib/warp/triangle_warper.h"
#include "kelo/warp.h"
#include "phone/ozk_cv.h"

using namespace kelo;

namespace {

constexpr int kTasks = 4;

struct Mesh {
  const int32_t* sourcePoints;
  const int32_t* destinationPoints;
  int64_t pointCount;
  const uint32_t* triangles;
  int64_t triangleCount;

  bool hasPointsOf(const uint32_t* triangle) const {
    return std::all_of(triangle, triangle + 3, [this](uint32_t index) { return index < pointCount; });
  }
};

int64_t doubleArea(const int32_t* points, const uint32_t* triangle) {
  const int32_t *a = points + 2 * int64_t{triangle[0]}, *b = points + 2 * int64_t{triangle[1]},
                *c = points + 2 * int64_t{triangle[2]};
  return (int64_t{c[1]} - a[1]) * (int64_t{b[0]} - a[0]) - (int64_t{c[0]} - a[0]) * (int64_t{b[1]} - a[1]);
}

bool isUnmoved(const Mesh& mesh, const uint32_t* triangle) {
  return std::all_of(triangle, triangle + 3, [&](int64_t index) {
    return std::equal(mesh.sourcePoints + 2 * index, mesh.sourcePoints + 2 * index + 2,
                      mesh.destinationPoints + 2 * index);
  });
}

bool isFlipped(const Mesh& mesh, const uint32_t* triangle) {
  const int64_t before = doubleArea(mesh.sourcePoints, triangle), after = doubleArea(mesh.destinationPoints, triangle);
  return before == 0 || after == 0 || (before > 0) != (after > 0);
}

std::array<float, 6> verticesOf(const int32_t* points, const uint32_t* triangle) {
  std::array<float, 6> vertices;
  for (int i = 0; i < 6; ++i) vertices[i] = static_cast<float>(points[2 * int64_t{triangle[i / 2]} + i % 2]);
  return vertices;
}

// Triangles before one that fails stay warped.
int64_t warpMesh(const TriangleWarper& warper, const Mesh& mesh, RowRange rows) {
  for (int64_t i = 0; i < mesh.triangleCount; ++i) {
    const uint32_t* triangle = mesh.triangles + 3 * i;
    if (!mesh.hasPointsOf(triangle)) return kInvalidValue;
    const int64_t result = warper.fill(verticesOf(mesh.sourcePoints, triangle).data(),
                                       verticesOf(mesh.destinationPoints, triangle).data(), rows);
    if (result != kOk) return result;
  }
  return kOk;
}

// Triangles share the pixels on their edges, so tasks split the rows, not the triangles: no pixel is written by two of
// them, and the picture doesn't depend on who comes first.
struct RowsTask {
  const TriangleWarper* warper;
  const Mesh* mesh;
  RowRange rows;
  int64_t result;

  static int64_t run(void* argument, void*) {
    auto* task = static_cast<RowsTask*>(argument);
    return task->result = warpMesh(*task->warper, *task->mesh, task->rows);
  }
};

// Cuts the rows into parts in which the triangles have equal shares of their area. `work` has room for one value a row.
std::array<RowRange, kTasks> equalParts(const Mesh& mesh, int rows, const OwnedBuffer<double>& work) {
  std::fill_n(work.get(), rows, 0.0);
  double total = 0;
  for (int64_t i = 0; i < mesh.triangleCount; ++i) {
    const uint32_t* triangle = mesh.triangles + 3 * i;
    if (!mesh.hasPointsOf(triangle)) continue;
    const auto [top, bottom] = std::minmax({mesh.destinationPoints[2 * int64_t{triangle[0]} + 1],
                                            mesh.destinationPoints[2 * int64_t{triangle[1]} + 1],
                                            mesh.destinationPoints[2 * int64_t{triangle[2]} + 1]});
    if (top < 0 || bottom >= rows) continue;
    const double area = std::abs(static_cast<double>(doubleArea(mesh.destinationPoints, triangle)));
    for (int y = top; y <= bottom; ++y) work[y] += area / (bottom - top + 1);
    total += area;
  }

  std::array<RowRange, kTasks> parts;
  int y = 0;
  double done = 0;
  for (int i = 0; i < kTasks; ++i) {
    const int first = y;
    for (; y < rows && (i == kTasks - 1 || done < total * (i + 1) / kTasks); ++y) done += work[y];
    y = std::min(y + y % 2, rows);  // two rows of luma share their chroma
    parts[i] = {first, y};
  }
  return parts;
}

}  // namespace

int64_t WarpInTriSeries_SingleThread(void* pool, const int32_t* sourcePoints, const int32_t* destinationPoints,
                                     int64_t pointCount, const uint32_t* triangles, int64_t triangleCount,
                                     const VImage* source, VImage* destination) {
  if (triangleCount < 1) return kOk;
  TriangleWarper warper;
  int64_t result = warper.prepare(pool, *source, *destination);
  if (result == kOk)
    result =
        warpMesh(warper, {sourcePoints, destinationPoints, pointCount, triangles, triangleCount}, warper.allRows());
  return result == kOk ? kOk : imageLog.failure("WarpInTriSeries_SingleThread", result);
}

int64_t WarpInTriSeries_MultiThreads(void* pool, void* taskPool, const int32_t* sourcePoints,
                                     const int32_t* destinationPoints, int64_t pointCount, const uint32_t* triangles,
                                     int64_t triangleCount, const VImage* source, VImage* destination) {
  constexpr char kName[] = "WarpInTriSeries_MultiThreads";
  if (triangleCount < 1) return imageLog.allocationFailure(triangleCount);
  if (source->ppu8Plane[0] == destination->ppu8Plane[0]) return imageLog.failure(kName, kNullArgument);
  TriangleWarper warper;
  int64_t result = warper.prepare(pool, *source, *destination);
  if (result != kOk) return imageLog.failure(kName, result);
  const OwnedBuffer<double> work(pool, destination->i32Height, kName);
  if (!work) return imageLog.allocationFailure(destination->i32Height);

  void* const tasks = taskPool ? taskPool : ozkMultithreadInit(nullptr, kTasks);
  if (!tasks) return imageLog.allocationFailure(kTasks);
  const Mesh mesh = {sourcePoints, destinationPoints, pointCount, triangles, triangleCount};
  const auto parts = equalParts(mesh, destination->i32Height, work);
  std::array<RowsTask, kTasks> records;
  std::array<int32_t, kTasks> ids;
  for (int i = 0; i < kTasks; ++i) {
    records[i] = {&warper, &mesh, parts[i], kOk};
    ids[i] = ozkJoinTask(tasks, RowsTask::run, &records[i]);
  }
  for (int i = 0; i < kTasks; ++i) {
    ozkSynchronizeTask(tasks, ids[i]);
    if (result == kOk) result = records[i].result;
  }
  if (!taskPool) ozkMultithreadUninit(tasks);
  return result == kOk ? kOk : imageLog.failure(kName, result);
}

int64_t WarpInTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints, const int32_t* destinationPoints,
                        int64_t pointCount, const uint32_t* triangles, int64_t triangleCount, const VImage* source,
                        VImage* destination, int32_t removeIdentity, int32_t removeFlipped) {
  constexpr char kName[] = "WarpInTriSeries";
  const OwnedBuffer<uint32_t> kept(pool, 3 * triangleCount, kName);
  if (!kept) return imageLog.allocationFailure(3 * triangleCount);

  const Mesh mesh = {sourcePoints, destinationPoints, pointCount, triangles, triangleCount};
  const bool sameSize = source->i32Width == destination->i32Width && source->i32Height == destination->i32Height;
  int64_t keptCount = 0;
  for (const uint32_t* triangle = triangles; triangle != triangles + 3 * triangleCount; triangle += 3) {
    if (!mesh.hasPointsOf(triangle)) return imageLog.failure(kName, kInvalidValue);
    if (removeIdentity && sameSize && isUnmoved(mesh, triangle)) continue;
    if (removeFlipped && isFlipped(mesh, triangle)) continue;
    std::copy_n(triangle, 3, kept.get() + 3 * keptCount++);
  }
  if (keptCount == 0) return kOk;
  const int64_t result = taskPool ? WarpInTriSeries_MultiThreads(pool, taskPool, sourcePoints, destinationPoints,
                                                                 pointCount, kept.get(), keptCount, source, destination)
                                  : WarpInTriSeries_SingleThread(pool, sourcePoints, destinationPoints, pointCount,
                                                                 kept.get(), keptCount, source, destination);
  return result == kOk ? kOk : imageLog.failure(kName, result);
}
