#include "fenx/beauty/moved_people.h"

#include <algorithm>
#include <array>

#include "engines/face_shape/deformation.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {
namespace {

// Adds a row of a mask to the least and the most that each of its columns has so far.
void addRow(const uint8_t* __restrict row, int width, uint8_t* __restrict least, uint8_t* __restrict most) {
  for (int x = 0; x < width; ++x) {
    least[x] = std::min(least[x], row[x]);
    most[x] = std::max(most[x], row[x]);
  }
}

// Most of a mask is black or white, and looks the same wherever it moves.
class EvenParts {
 public:
  // `outside` is the value around the mask.
  EvenParts(ConstPlane mask, uint8_t outside, Threads threads)
      : width_(mask.width),
        height_(mask.height),
        outside_{outside, outside},
        tilesAcross_((width_ + kTile - 1) / kTile),
        tiles_(static_cast<size_t>(tilesAcross_) * ((height_ + kTile - 1) / kTile)) {
    parallelRows(threads, height_, kTile, [&](int first, int end) {
      const size_t columns = static_cast<size_t>(tilesAcross_) * kTile;
      std::vector<uint8_t> least(columns), most(columns);
      for (int top = first; top < end; top += kTile) {
        std::ranges::fill(least, Range().least);
        std::ranges::fill(most, Range().most);
        for (int y = top; y < std::min(top + kTile, end); ++y) addRow(mask.row(y), width_, least.data(), most.data());
        Range* tile = &tiles_[static_cast<size_t>(tilesAcross_) * (top / kTile)];
        for (size_t left = 0; left < columns; left += kTile) {
          Range values;
          for (size_t x = left; x < left + kTile; ++x) values = values | Range{least[x], most[x]};
          *tile++ = values;
        }
      }
    });
  }

  // Whether there is one value from one corner of a box to the other, and around it.
  bool contain(PointF leftTop, PointF rightBottom) const {
    constexpr float kAround = 2;  // pixels that blending and corners on whole pixels bring in
    const auto right = static_cast<float>(width_ - 1), bottom = static_cast<float>(height_ - 1);
    const PointF first = {leftTop.x - kAround, leftTop.y - kAround};
    const PointF last = {rightBottom.x + kAround, rightBottom.y + kAround};
    if (last.x < 0 || last.y < 0 || first.x > right || first.y > bottom) return true;
    const auto tileAt = [](float place, float end) { return static_cast<int>(std::clamp(place, 0.0f, end)) / kTile; };
    const int firstColumn = tileAt(first.x, right), lastColumn = tileAt(last.x, right);
    const int firstRow = tileAt(first.y, bottom), lastRow = tileAt(last.y, bottom);
    Range values;
    if (first.x < 0 || first.y < 0 || last.x > right || last.y > bottom) values = outside_;
    for (int row = firstRow; row <= lastRow; ++row)
      for (int column = firstColumn; column <= lastColumn; ++column)
        values = values | tiles_[static_cast<size_t>(tilesAcross_) * row + column];
    return values.least == values.most;
  }

 private:
  static constexpr int kTile = 8;

  struct Range {
    uint8_t least = 255, most = 0;
    friend Range operator|(Range a, Range b) { return {std::min(a.least, b.least), std::max(a.most, b.most)}; }
  };

  int width_, height_;
  Range outside_;
  int tilesAcross_;
  std::vector<Range> tiles_;
};

// From places of the frame to those of a mask's pixels.
struct MaskPlaces {
  PointF corner, scale;

  MaskPlaces(const VRECT& area, const VImage& pixels)
      : corner(placeOf({area.left, area.top})),
        scale{static_cast<float>(pixels.i32Width) / static_cast<float>(widthOf(area)),
              static_cast<float>(pixels.i32Height) / static_cast<float>(heightOf(area))} {}
  PointF operator()(PointF place) const { return {(place.x - corner.x) * scale.x, (place.y - corner.y) * scale.y}; }
};

// The cells of the grid, as two triangles each, in which the mask looks different afterwards.
std::vector<uint32_t> changedCells(const WarpGrid& grid, const FoundMask& mask, const MaskPlaces& inMask,
                                   Threads threads) {
  const EvenParts evenParts(plane(mask.pixels), static_cast<uint8_t>(255 - mask.subject), threads);
  const auto looksTheSame = [&](std::span<const uint32_t> cell) {
    PointF leftTop = grid.from[cell[0]], rightBottom = leftTop;
    bool moves = false;
    for (const uint32_t node : {cell[0], cell[1], cell[2], cell[4]}) {
      const PointF a = grid.from[node], b = grid.to[node];
      leftTop = {std::min({leftTop.x, a.x, b.x}), std::min({leftTop.y, a.y, b.y})};
      rightBottom = {std::max({rightBottom.x, a.x, b.x}), std::max({rightBottom.y, a.y, b.y})};
      moves |= a.x != b.x || a.y != b.y;
    }
    return !moves || evenParts.contain(inMask(leftTop), inMask(rightBottom));
  };
  std::vector<uint32_t> triangles;
  for (size_t i = 0; i < grid.triangles.size(); i += 6) {
    const auto cell = std::span(grid.triangles).subspan(i, 6);
    if (!looksTheSame(cell)) triangles.insert(triangles.end(), cell.begin(), cell.end());
  }
  return triangles;
}

// The area with all places between which the cells move something.
VRECT withRoomFor(const WarpGrid& grid, std::span<const uint32_t> triangles, VRECT area) {
  for (const uint32_t node : triangles)
    for (const Pixel pixel : {pixelOf(grid.from[node]), pixelOf(grid.to[node])})
      area = {std::min(area.left, pixel.x), std::min(area.top, pixel.y), std::max(area.right, pixel.x + 1),
              std::max(area.bottom, pixel.y + 1)};
  return area;
}

// Gives the mask room in a larger area, where nobody is so far.
Status widen(const VRECT& area, Threads threads, FoundMask& mask) {
  const VRECT& old = mask.area;
  const VImage& pixels = mask.pixels;
  const auto across = [&](int distance) {
    return static_cast<int>(int64_t{distance} * pixels.i32Width / widthOf(old));
  };
  const auto down = [&](int distance) {
    return static_cast<int>(int64_t{distance} * pixels.i32Height / heightOf(old));
  };
  const int left = across(old.left - area.left), top = down(old.top - area.top);
  const int width = left + pixels.i32Width + across(area.right - old.right);
  const int height = top + pixels.i32Height + down(area.bottom - old.bottom);
  if (width == pixels.i32Width && height == pixels.i32Height) return {};
  OwnedImage widened;
  KELO_RETURN_IF_ERROR(widened.create(nullptr, width, height, kPixelGray));
  const Plane from = plane(pixels), to = plane(*widened);
  parallelRows(threads, height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {  // row by row, so that each is written while it is in the cache
      std::fill_n(to.row(y), width, static_cast<uint8_t>(255 - mask.subject));
      if (y >= top && y < top + from.height) std::copy_n(from.row(y - top), from.width, to.row(y) + left);
    }
  });
  mask.moved = std::move(widened);
  mask.pixels = *mask.moved;
  mask.area = area;
  return {};
}

Status moveMask(const WarpGrid& grid, const VRECT& frame, Threads threads, FoundMask& mask) {
  if (!mask.pixels.ppu8Plane[0] || std::min(mask.pixels.i32Width, mask.pixels.i32Height) < 2) return {};
  const bool coversFrame = mask.coversFrame();
  const VRECT area = coversFrame ? frame : mask.area;
  const std::vector<uint32_t> triangles = changedCells(grid, mask, MaskPlaces(area, mask.pixels), threads);
  if (!coversFrame) KELO_RETURN_IF_ERROR(widen(withRoomFor(grid, triangles, area), threads, mask));

  const MaskPlaces inMask(coversFrame ? frame : mask.area, mask.pixels);
  const auto right = static_cast<float>(mask.pixels.i32Width - 1),
             bottom = static_cast<float>(mask.pixels.i32Height - 1);
  std::vector<PointF> from(grid.from.size()), to(grid.to.size());
  for (size_t node = 0; node < from.size(); ++node) {
    // The frame's last pixel may lie between the mask's last and its edge.
    const PointF place = inMask(grid.to[node]);
    to[node] = {std::clamp(place.x, 0.0f, right), std::clamp(place.y, 0.0f, bottom)};
    from[node] = inMask(grid.from[node]) + (to[node] - place);
  }
  return warpMesh(nullptr, threads, FineMesh{from, to, triangles}, mask.pixels, mask.pixels);
}

}  // namespace

Status movePeople(const WarpGrid& grid, Threads threads, Vision& vision) {
  const auto moved = [&](Pixel place) { return pixelOf(grid(placeOf(place))); };
  for (Face& face : vision.faces) face.move(moved);
  for (VRECT& box : vision.matted) box = movedBox(box, moved);
  const Pixel last = pixelOf(grid.from.back());
  const VRECT frame = {0, 0, last.x + 1, last.y + 1};
  // The matte is as fine as the frame, so all threads share its rows. Each of the others is soon done by one.
  static_assert(kSegMatting == kSegTypes - 1);
  KELO_RETURN_IF_ERROR(moveMask(grid, frame, threads, vision.masks[kSegMatting]));
  return parallelFor(threads, kSegMatting, [&](int type) { return moveMask(grid, frame, {}, vision.masks[type]); });
}

}  // namespace kelo
