/*
 * Turns the bare arrays of C records into meshes, whose triangles index two parallel lists: where
 * points are taken from and where they go. Counts, indices and coordinates are checked before a
 * mesh is handed out. For photos, readMesh comes first and undistort then bends its source points,
 * or those of an even grid if there was no mesh. Both leave the caller's mesh as it was when they
 * fail, while readFaces drops the faces and triangles that don't fit and keeps the rest.
 */
#include "gl_engines/tavrin/given_mesh.h"

#include <algorithm>
#include <utility>

#include "gl_engines/tavrin/tavrin_log.h"
#include "imagelib/base/given_numbers.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

constexpr int kMostPoints = 20000, kMostTriangles = 40000;

// Needs a count that isn't negative and twice as many numbers behind the pointer.
template <class Number>
std::vector<PointF> pointsOf(const Number* pairs, int32_t count) {
  std::vector<PointF> points(static_cast<size_t>(count));
  for (PointF& point : points) point = {static_cast<float>(pairs[0]), static_cast<float>(pairs[1])}, pairs += 2;
  return points;
}

bool arePlaces(const GivenMesh& mesh) {
  return std::ranges::all_of(mesh.from, isPlace) && std::ranges::all_of(mesh.to, isPlace);
}

// Spreads the points' bounding box over the picture, each axis by itself. With x from 10 to 210
// and a width of 401, x = 60 becomes 50 * 400 / 200 = 100. The list mustn't be empty, as minmax
// needs an element.
void stretch(std::vector<PointF>& points, PointF size) {
  for (float PointF::*axis : {&PointF::x, &PointF::y}) {
    const auto [first, last] = std::ranges::minmax(points, {}, axis);
    const float start = first.*axis, extent = last.*axis - start, side = size.*axis - 1;
    // Points in one line along an axis have no extent to divide by and keep that coordinate.
    if (!(extent > 0)) continue;
    for (PointF& point : points) point.*axis = (point.*axis - start) * side / extent;
  }
}

GivenMesh evenMesh(PointF size) {
  // Makes 7676 points and 100 * 75 cells of two triangles each.
  constexpr int kColumns = 101, kRows = 76;
  GivenMesh mesh;
  for (int row = 0; row < kRows; ++row)
    for (int column = 0; column < kColumns; ++column) {
      mesh.from.push_back({static_cast<float>(column) * (size.x - 1) / (kColumns - 1),
                           static_cast<float>(row) * (size.y - 1) / (kRows - 1)});
      // The last row and column have no cell beyond them; their points only close the cells
      // before.
      if (row == kRows - 1 || column == kColumns - 1) continue;
      const auto corner = static_cast<uint32_t>(row * kColumns + column), below = corner + kColumns;
      // Both triangles share the diagonal from `corner` to `below + 1`. The first cell gives 0, 1,
      // 102 and 0, 101, 102.
      mesh.triangles.insert(mesh.triangles.end(), {corner, corner + 1, below + 1, corner, below, below + 1});
    }
  mesh.to = mesh.from;
  return mesh;
}

}  // namespace

// Tries the triangles in order and takes the first that holds the place, so where they overlap the
// earlier one wins. Places outside the mesh stay where they are.
PointF GivenMesh::operator()(PointF place) const {
  for (size_t i = 0; i < triangles.size(); i += 3) {
    const uint32_t a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
    const float area = doubleArea(from[a], from[b], from[c]);
    // A flat triangle holds no area and would divide by zero.
    if (area == 0) continue;
    const float atB = doubleArea(from[a], place, from[c]) / area, atC = doubleArea(from[a], from[b], place) / area;
    constexpr float kRounding = 1e-4f;  // which must not leave gaps between triangles
    if (!(std::min({atB, atC, 1 - atB - atC}) >= -kRounding)) continue;
    // With corners (0, 0), (10, 0) and (0, 10), the place (2, 3) has weights 0.2 at b and 0.3 at
    // c. If only b moves, to (12, 0), the place goes to (2.4, 3).
    return to[a] + (to[b] - to[a]) * atB + (to[c] - to[a]) * atC;
  }
  return place;
}

Status readMesh(const TAVRIN_WARP_PNT& record, PointF size, GivenMesh& mesh) {
  const auto& [from, to, points, triangles, triangleCount, isReady] = record;
  // A record that isn't ready or complete counts as no mesh, not as an error.
  if (isReady <= 0 || !from || !to || !triangles || points < 1 || triangleCount < 1) return {};
  // Comes before the multiplication below, which then stays at 120000 or less.
  if (points > kMostPoints || triangleCount > kMostTriangles) return Cause::kInvalid;
  const std::span corners(triangles, static_cast<size_t>(3 * triangleCount));
  if (!std::ranges::all_of(corners, [=](int32_t corner) { return corner >= 0 && corner < points; }))
    return Cause::kInvalid;
  tavrinLog.progress("iPtNumOneFace=%d\n", points);
  tavrinLog.progress("iTriNum=%d\n", triangleCount);
  GivenMesh given = {pointsOf(from, points), pointsOf(to, points), {corners.begin(), corners.end()}};
  if (!arePlaces(given)) return Cause::kInvalid;
  mesh = std::move(given);
  // Each list is stretched by its own bounding box, so a shift or scale of the whole mesh between
  // the two is lost.
  stretch(mesh.from, size);
  stretch(mesh.to, size);
  return {};
}

std::vector<GivenMesh> readFaces(const TAVRIN_DEFORM_PNT& record) {
  constexpr int kMostFacePoints = 350;
  std::vector<GivenMesh> faces;
  const int32_t points = std::min(record.iPtNumOneFace, kMostFacePoints);
  if (!record.pSourcePoints || !record.pTargetPoints || !record.pTriangles || points < 1) return faces;
  for (int face = 0; face < std::min<int>(record.iFaceNum, TAVRIN_MAX_FACES); ++face) {
    // Steps by the full count though at most 350 points are read: with 400 points a face, the
    // third starts at number 1600.
    const int64_t first = int64_t{2} * record.iPtNumOneFace * face;
    GivenMesh mesh = {
        pointsOf(record.pSourcePoints + first, points), pointsOf(record.pTargetPoints + first, points), {}};
    // A face left out shifts those after it, so places in the result needn't match those in the
    // record.
    if (!arePlaces(mesh)) continue;
    for (int triangle = 0; triangle < std::min(record.iTriNums[face], kMostTriangles); ++triangle) {
      // Faces share one list of triangles, and each takes as many from its start as its own count
      // says.
      const std::span corners(record.pTriangles + 3 * triangle, 3);
      if (std::ranges::all_of(corners, [=](uint32_t corner) { return corner < static_cast<uint32_t>(points); }))
        mesh.triangles.insert(mesh.triangles.end(), corners.begin(), corners.end());
    }
    faces.push_back(std::move(mesh));
  }
  return faces;
}

Status undistort(const TAVRIN_DCMesh& lens, PointF size, GivenMesh& mesh) {
  if (lens.bEnable != 1) return {};
  constexpr int kSmallestCell = 16;
  const auto nodesFit = [](int nodes, float side) {
    // Allows one node for each 16 pixels, so at most 100 along a side of 1600.
    return nodes >= 1 && nodes <= static_cast<int>(side) / kSmallestCell;
  };
  const auto spacing = static_cast<float>(lens.dSpacing);
  if (!lens.pGrid || !lens.pGrid2 || lens.iMode < 0 || lens.iMode > 2 || !(spacing > 0) ||
      !nodesFit(lens.iColumns, size.x) || !nodesFit(lens.iRows, size.y))
    return Cause::kInvalid;
  const int64_t nodes = int64_t{lens.iColumns} * lens.iRows;
  // Written so that NaN fails too.
  const auto isNear = [](double coordinate) { return std::abs(coordinate) <= kFarthestPlace; };
  if (!std::all_of(lens.pGrid, lens.pGrid + 2 * nodes, isNear)) return Cause::kInvalid;
  if (mesh.triangles.empty()) mesh = evenMesh(size);

  const auto nodeAt = [&](int column, int row) {
    // The grid holds the x of each node first, then each y. Beyond the last row or column, the
    // last node is repeated. With 10 columns, row 2 and column 3 make node 23.
    const int64_t node = int64_t{std::min(row, lens.iRows - 1)} * lens.iColumns + std::min(column, lens.iColumns - 1);
    return PointF{static_cast<float>(lens.pGrid[node]), static_cast<float>(lens.pGrid[nodes + node])};
  };
  const auto mix = [](PointF a, PointF b, float share) { return a + (b - a) * share; };
  for (PointF& point : mesh.from) {
    const PointF at = {std::max(point.x / spacing, 0.0f), std::max(point.y / spacing, 0.0f)};
    const int column = std::min(saturate<int>(at.x), lens.iColumns - 1);
    const int row = std::min(saturate<int>(at.y), lens.iRows - 1);
    // With a spacing of 16, x = 40 lies at 2.5: column 2, halfway to column 3. The limit of 1
    // keeps points beyond the grid from being extrapolated.
    const float right = std::min(at.x - static_cast<float>(column), 1.0f);
    const float down = std::min(at.y - static_cast<float>(row), 1.0f);
    const PointF shown = mix(mix(nodeAt(column, row), nodeAt(column + 1, row), right),
                             mix(nodeAt(column, row + 1), nodeAt(column + 1, row + 1), right), down);
    // Only the source moves, and it is held inside the picture so that no point is taken from
    // beyond its edge.
    point = {std::clamp(shown.x, 0.0f, size.x - 1), std::clamp(shown.y, 0.0f, size.y - 1)};
  }
  return {};
}

}  // namespace kelo
