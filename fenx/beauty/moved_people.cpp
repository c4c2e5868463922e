#include "fenx/beauty/moved_people.h"

#include <algorithm>
#include <array>
#include <functional>
#include <numeric>

#include "engines/face_shape/deformation.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {
namespace {

OutlinePoint moved(const WarpGrid& grid, OutlinePoint point) { return pixelOf(grid(placeOf(point))); }

void moveFace(const WarpGrid& grid, Face& face) {
  const VRECT box = face.box;
  const int x = std::midpoint(box.left, box.right), y = std::midpoint(box.top, box.bottom);
  face.box = {moved(grid, {box.left, y}).x, moved(grid, {x, box.top}).y, moved(grid, {box.right, y}).x,
              moved(grid, {x, box.bottom}).y};
  for (OutlinePoint& point : face.points) point = moved(grid, point);
  for (EyeRegions* regions : {&face.folds, &face.glasses})
    for (OutlinePoint& point : regions->points) point = moved(grid, point);
}

// Most of a mask is black or white, and looks the same wherever it moves.
class EvenParts {
 public:
  explicit EvenParts(ConstPlane mask) : width_(mask.width), height_(mask.height) {
    std::vector<Range> columns(static_cast<size_t>(width_));  // of a row of tiles
    for (int top = 0; top < height_; top += kTile) {
      std::ranges::fill(columns, Range());
      for (int y = top; y < std::min(top + kTile, height_); ++y) {
        const uint8_t* __restrict row = mask.row(y);
        Range* __restrict column = columns.data();
        for (int x = 0; x < width_; ++x) column[x] = column[x] | Range{row[x], row[x]};
      }
      for (int left = 0; left < width_; left += kTile)
        tiles_.push_back(
            std::accumulate(&columns[left], columns.data() + std::min(left + kTile, width_), Range(), std::bit_or()));
    }
  }

  // Whether the mask has one value from one corner of a box to the other, and around it.
  bool contain(PointF leftTop, PointF rightBottom) const {
    constexpr float kAround = 2;  // pixels that blending and corners on whole pixels bring in
    const auto tileAt = [](float place, int size) {
      return static_cast<int>(std::clamp(place, 0.0f, static_cast<float>(size - 1))) / kTile;
    };
    const int firstColumn = tileAt(leftTop.x - kAround, width_), lastColumn = tileAt(rightBottom.x + kAround, width_);
    const int firstRow = tileAt(leftTop.y - kAround, height_), lastRow = tileAt(rightBottom.y + kAround, height_);
    Range values;
    for (int row = firstRow; row <= lastRow; ++row)
      for (int column = firstColumn; column <= lastColumn; ++column)
        values = values | tiles_[static_cast<size_t>(row) * ((width_ + kTile - 1) / kTile) + column];
    return values.least == values.most;
  }

 private:
  static constexpr int kTile = 8;

  struct Range {
    uint8_t least = 255, most = 0;
    friend Range operator|(Range a, Range b) { return {std::min(a.least, b.least), std::max(a.most, b.most)}; }
  };

  int width_, height_;
  std::vector<Range> tiles_;
};

// Of a mask over a part of the frame, which starts at this corner. What leaves the mask stays as it is.
Status moveMask(const WarpGrid& grid, float scale, PointF corner, const VImage& mask) {
  std::vector<PointF> from(grid.from.size()), to(grid.to.size());
  const auto inMask = [=](PointF place) { return PointF{(place.x - corner.x) * scale, (place.y - corner.y) * scale}; };
  std::ranges::transform(grid.from, from.begin(), inMask);
  std::ranges::transform(grid.to, to.begin(), inMask);
  const auto isInside = [&](uint32_t node) {
    const OutlinePoint pixel = pixelOf(to[node]);
    return pixel.x >= 0 && pixel.y >= 0 && pixel.x < mask.i32Width && pixel.y < mask.i32Height;
  };
  const EvenParts evenParts(plane(mask));
  const auto looksTheSame = [&](std::span<const uint32_t> cell) {
    PointF leftTop = from[cell[0]], rightBottom = leftTop;
    bool moves = false;
    for (const uint32_t node : {cell[0], cell[1], cell[2], cell[4]}) {
      const PointF a = from[node], b = to[node];
      leftTop = {std::min({leftTop.x, a.x, b.x}), std::min({leftTop.y, a.y, b.y})};
      rightBottom = {std::max({rightBottom.x, a.x, b.x}), std::max({rightBottom.y, a.y, b.y})};
      moves |= a.x != b.x || a.y != b.y;
    }
    return !moves || evenParts.contain(leftTop, rightBottom);
  };
  std::vector<uint32_t> triangles;
  for (size_t i = 0; i < grid.triangles.size(); i += 6) {
    const auto cell = std::span(grid.triangles).subspan(i, 6);
    if (looksTheSame(cell)) continue;
    for (const auto triangle : {cell.first(3), cell.last(3)})
      if (std::ranges::all_of(triangle, isInside)) triangles.insert(triangles.end(), triangle.begin(), triangle.end());
  }
  return warpMesh(nullptr, {}, FineMesh{from, to, triangles}, mask, mask);
}

}  // namespace

Status movePeople(const WarpGrid& grid, Threads threads, int frameWidth, Vision& vision) {
  for (Face& face : vision.faces) moveFace(grid, face);
  return parallelFor(threads, kSegTypes, [&](int item) -> Status {
    const int type = kSegTypes - 1 - item;  // the matte, which is the finest, first
    const VImage& mask = vision.rawMasks[type];
    if (!mask.ppu8Plane[0] || mask.i32Width < 2) return {};
    const VRECT& area = vision.masks[type].area;
    const bool coversFrame = vision.masks[type].coversFrame();
    const int width = coversFrame ? frameWidth : widthOf(area);
    const PointF corner = coversFrame ? PointF{} : PointF{static_cast<float>(area.left), static_cast<float>(area.top)};
    return moveMask(grid, static_cast<float>(mask.i32Width) / static_cast<float>(width), corner, mask);
  });
}

}  // namespace kelo
