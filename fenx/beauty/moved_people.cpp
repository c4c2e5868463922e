#include "fenx/beauty/moved_people.h"

#include <algorithm>
#include <functional>

#include "engines/face_shape/deformation.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {
namespace {

OutlinePoint moved(const WarpGrid& grid, OutlinePoint point) { return pixelOf(grid(placeOf(point))); }

void moveFace(const WarpGrid& grid, Face& face) {
  const VRECT box = face.box;
  const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
  face.box = {moved(grid, {box.left, y}).x, moved(grid, {x, box.top}).y, moved(grid, {box.right, y}).x,
              moved(grid, {x, box.bottom}).y};
  for (OutlinePoint& point : face.points) point = moved(grid, point);
  for (EyeRegions* regions : {&face.folds, &face.glasses})
    for (OutlinePoint& point : regions->points) point = moved(grid, point);
}

// Of a mask over a part of the frame, which starts at this corner. What leaves the mask stays as it is.
Status moveMask(const WarpGrid& grid, Threads threads, float scale, PointF corner, const VImage& mask) {
  std::vector<PointF> from, to;
  const auto inMask = [=](PointF place) { return PointF{(place.x - corner.x) * scale, (place.y - corner.y) * scale}; };
  std::ranges::transform(grid.from, std::back_inserter(from), inMask);
  std::ranges::transform(grid.to, std::back_inserter(to), inMask);
  const auto isInside = [&](uint32_t node) {
    const OutlinePoint pixel = pixelOf(to[node]);
    return pixel.x >= 0 && pixel.y >= 0 && pixel.x < mask.i32Width && pixel.y < mask.i32Height;
  };
  std::vector<uint32_t> triangles;
  triangles.reserve(grid.triangles.size());
  for (size_t i = 0; i + 2 < grid.triangles.size(); i += 3)
    if (const auto triangle = std::span(grid.triangles).subspan(i, 3); std::ranges::all_of(triangle, isInside))
      triangles.insert(triangles.end(), triangle.begin(), triangle.end());
  return warpMesh(nullptr, threads, FineMesh{from, to, triangles}, mask, mask);
}

}  // namespace

Status movePeople(const WarpGrid& grid, Threads threads, int frameWidth, Vision& vision) {
  for (Face& face : vision.faces) moveFace(grid, face);
  for (int type = 0; type < kSegTypes; ++type) {
    const VImage& mask = vision.rawMasks[type];
    if (!mask.ppu8Plane[0] || mask.i32Width < 2) continue;
    const VRECT& area = vision.masks[type].area;
    const bool coversFrame = vision.masks[type].coversFrame();
    const int width = coversFrame ? frameWidth : widthOf(area);
    const PointF corner = coversFrame ? PointF{} : PointF{static_cast<float>(area.left), static_cast<float>(area.top)};
    KELO_RETURN_IF_ERROR(
        moveMask(grid, threads, static_cast<float>(mask.i32Width) / static_cast<float>(width), corner, mask));
  }
  return {};
}

WarpGrid gridOf(std::span<const ReshapedHead> heads, int width, int height) {
  WarpGrid grid(width, height);
  std::vector<PointF> moves(grid.from.size());
  for (const ReshapedHead& reshaped : heads)
    for (size_t i = 0; i < reshaped.vertices.size(); ++i) {
      const PointF from = inPhoto(*reshaped.head, reshaped.head->vertices[i]);
      const PointF move = inPhoto(*reshaped.head, reshaped.vertices[i]) - from;
      if (!(from.x >= 0 && from.y >= 0 && from.x < static_cast<float>(width) && from.y < static_cast<float>(height)))
        continue;
      // Vertices on the far side of a head hardly move.
      for (const auto& [node, share] : grid.around(from))
        if (share > 0 && length(move) > length(moves[node])) moves[node] = move;
    }
  std::ranges::transform(grid.from, moves, grid.to.begin(), std::plus());
  grid.unfold();
  return grid;
}

}  // namespace kelo
