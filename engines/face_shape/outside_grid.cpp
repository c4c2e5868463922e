// Moves outlines as something else has moved their photo.
#include <algorithm>

#include "engines/face_shape/engine.h"
#include "engines/face_shape/face_shape_log.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/saturate.h"

using namespace kelo;

namespace {

constexpr int64_t kBadSize = -3, kNothingToMove = -4;

// With its triangles, since a deformation only refers to them.
struct GridMesh {
  // Both arrays hold the x of all nodes, row by row, and then the y of all nodes, so each needs
  // twice rows times columns values.
  explicit GridMesh(const FaceShapeGridRecord& grid) {
    const int64_t columns = grid.iColumns, nodes = columns * grid.iRows;
    for (int64_t node = 0; node < nodes; ++node) {
      const auto place = [&](const double* values) {
        return PointF{static_cast<float>(values[node]), static_cast<float>(values[node + nodes])};
      };
      deformation.from.push_back(place(grid.pSourceGrid));
      deformation.to.push_back(place(grid.pTargetGrid));
      // The last column and the last row start no cell. With 3 columns and 2 rows, node 0 gives
      // the triangles 0, 1, 3 and 1, 4, 3.
      if ((node + 1) % columns == 0 || node + columns >= nodes) continue;
      const auto corner = static_cast<uint32_t>(node), below = static_cast<uint32_t>(node + columns);
      triangles.insert(triangles.end(), {corner, corner + 1, below, corner + 1, below + 1, below});
    }
    // Set only now, because a vector that still grows may move its elements. For the same reason a
    // copy of this struct would refer to the triangles of the first one.
    deformation.triangles = triangles;
  }

  std::vector<uint32_t> triangles;
  Deformation deformation;
};

// A face of which the grid doesn't cover everything keeps its shape and goes along as a whole.
void moveFace(const Deformation& grid, Face& face, int width, int height) {
  // Only points that the grid covers count towards the mean; without any of them it is zero.
  PointF sum;
  std::vector<PointF> found;
  for (const Pixel point : face.outline()) {
    const PointF place = placeOf(point);
    const std::optional<PointF> moved = grid.moved(place);
    if (!moved) continue;
    found.push_back(*moved);
    sum = sum + (*moved - place);
  }
  const PointF mean = found.empty() ? PointF() : sum * (1 / static_cast<float>(found.size()));
  // The mean goes to all points first, so those that are not part of the outline have moved too
  // when the next line replaces the outline with its exact places.
  for (Pixel& point : face.points) point = pixelOf(placeOf(point) + mean);
  if (found.size() == face.outline().size()) std::ranges::transform(found, face.points.begin(), pixelOf);
  face = inside(face, width, height);
}

}  // namespace

// Changes the engine's faces in place. Missing pointers are answered first, then bad sizes, then
// cases without work: a grid of fewer than two rows or columns has no cell and so no triangle.
int64_t OFS_WarpOutlines(FaceShapeEngine* engine, const FaceShapeGridRecord* grid, int64_t width, int64_t height) {
  if (!engine || !grid || !grid->pSourceGrid || !grid->pTargetGrid) return kNullArgument;
  if (width < 1 || height < 1) return kBadSize;
  if (engine->isVideo || !grid->bValid || grid->iRows < 2 || grid->iColumns < 2 || engine->faces.empty())
    return kNothingToMove;
  return shapeLog.answer(__func__, guarded([&]() -> Status {
                           const GridMesh mesh(*grid);
                           for (Face& face : engine->faces)
                             moveFace(mesh.deformation, face, saturate<int>(width), saturate<int>(height));
                           return {};
                         }));
}
