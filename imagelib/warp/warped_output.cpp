// Warps into new images and masks, just large enough for the result.
#include <algorithm>
#include <array>
#include <cmath>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "kelo/warp.h"

using namespace kelo;

namespace {

// All sides inclusive.
struct Box {
  // 64 bits, so that widths and rounding can't overflow for points anywhere in the int32_t range.
  int64_t left, top, right, bottom;
};

// Starts from the first point, so the count must be at least 1; the callers check that first.
// Points are stored as x, y pairs.
Box boxOf(const int32_t* points, int64_t count) {
  Box box = {points[0], points[1], points[0], points[1]};
  for (int64_t i = 1; i < count; ++i) {
    const int64_t x = points[2 * i], y = points[2 * i + 1];
    box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
  }
  return box;
}

// The destination points as the new image counts them. Without an origin they do so already.
class LocalPoints {
 public:
  // Without an origin the caller's array is used as it is, with no copy. Otherwise the corner is
  // reported and the points are copied relative to it: with the corner at (-4, 2), the point (-3,
  // 3) becomes (1, 1).
  LocalPoints(void* pool, const int32_t* points, int64_t count, int64_t left, int64_t top, int32_t* origin,
              const char* tag)
      : points_(points) {
    if (!origin) return;
    origin[0] = static_cast<int32_t>(left);
    origin[1] = static_cast<int32_t>(top);
    moved_ = OwnedBuffer<int32_t>(pool, 2 * count, tag);
    points_ = moved_.get();
    // Even indices are x and lose `left`, odd ones are y and lose `top`. A failed allocation skips
    // the loop and leaves get() null.
    for (int64_t i = 0; moved_ && i < 2 * count; ++i)
      moved_[i] = static_cast<int32_t>(points[i] - (i % 2 ? top : left));
  }

  const int32_t* get() const { return points_; }  // null when out of memory

 private:
  // Points into the caller's array or into `moved_`, so both this object and that array must last
  // until the warp is done.
  const int32_t* points_;
  OwnedBuffer<int32_t> moved_;
};

struct Position {
  float x, y;
};

// The map holds two rows of three: factors for x and y, then the shift.
Position mapped(const std::array<float, 6>& map, float x, float y) {
  return {map[0] * x + map[1] * y + map[2], map[3] * x + map[4] * y + map[5]};
}

// The sum is taken in double, which keeps a float just below 0.5 from reaching 1.
int rounded(float value) { return saturate<int>(value + 0.5); }

}  // namespace

int64_t CreateWarpedImgByTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints,
                                   const int32_t* destinationPoints, int64_t pointCount, const uint32_t* triangles,
                                   int64_t triangleCount, const VImage* source, uint8_t fill, VImage* output,
                                   int32_t* origin) {
  constexpr char kName[] = "CreateWarpedImgByTriSeries";
  if (pointCount < 1) return imageLog.allocationFailure(pointCount);
  const Box box = boxOf(destinationPoints, pointCount);
  // Even places and sizes suit every format.
  const int64_t left = box.left & ~int64_t{1}, top = box.top & ~int64_t{1};
  // Exclusive ends, while the box's are inclusive: both 6 and 7 give 8, so the column of the last
  // point is still in the image.
  const int64_t right = (box.right + 2) / 2 * 2, bottom = (box.bottom + 2) / 2 * 2;
  int64_t result = VImgCreate(pool, output, right - left, bottom - top, source->u32PixelArrayFormat);
  if (result != kOk) return imageLog.failure(kName, result);
  // Has to precede the warp, which draws over it; what no triangle covers keeps the fill.
  for (int i = 0; i < pixelFormat(output->u32PixelArrayFormat).planes; ++i) fillPlane(plane(*output, i), fill);

  const LocalPoints points(pool, destinationPoints, pointCount, left, top, origin, kName);
  // Tested before the warp, since the points are null when the copy couldn't be allocated.
  if (!points.get()) return imageLog.allocationFailure(pointCount);
  // The new image has no earlier pixels, so triangles that don't move are needed too.
  result = WarpInTriSeries(pool, taskPool, sourcePoints, points.get(), pointCount, triangles, triangleCount, source,
                           output, 0, 1);
  return result == kOk ? kOk : imageLog.failure(kName, result);
}

int64_t CreateWarpedMaskByTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints,
                                    const int32_t* destinationPoints, int64_t pointCount, const uint32_t* triangles,
                                    int64_t triangleCount, const VBLK* source, uint8_t fill, VBLK* output,
                                    int32_t* origin) {
  constexpr char kName[] = "CreateWarpedMaskByTriSeries";
  if (pointCount < 1) return imageLog.allocationFailure(pointCount);
  const Box box = boxOf(destinationPoints, pointCount);
  // Both sides of the box are included, so -3 to 7 makes 11 columns. A mask has no chroma planes,
  // so nothing is rounded to even.
  int64_t result = VBlkCreate(pool, output, box.right - box.left + 1, box.bottom - box.top + 1);
  if (result != kOk) return imageLog.failure(kName, result);
  // Fills whole rows by their pitch, padding included.
  std::fill_n(output->pu8Data, int64_t{output->i32Pitch} * output->i32Height, fill);

  const LocalPoints points(pool, destinationPoints, pointCount, box.left, box.top, origin, kName);
  if (!points.get()) return imageLog.allocationFailure(pointCount);
  const VImage from = VBlk2Img(source);
  // The warp takes images, so the blocks are wrapped. What it writes through `to` lands in the
  // output's own pixels.
  VImage to = VBlk2Img(output);
  // Only the threaded form leaves out flipped triangles: masks of turned faces rely on them.
  result = taskPool ? WarpInTriSeries(pool, taskPool, sourcePoints, points.get(), pointCount, triangles, triangleCount,
                                      &from, &to, 0, 1)
                    : WarpInTriSeries_SingleThread(pool, sourcePoints, points.get(), pointCount, triangles,
                                                   triangleCount, &from, &to);
  return result == kOk ? kOk : imageLog.failure(kName, result);
}

// Gets the block's size by mapping the source's corners forward, then fills it by mapping its
// pixels back. The second matrix comes from swapping the point sets, and the first failure is the
// one returned, before a block is created.
int64_t CreateWarpedMaskBy3Pts(void* pool, const int32_t* sourcePoints, const int32_t* destinationPoints,
                               const VBLK* source, uint8_t fill, VBLK* output, int32_t* origin) {
  constexpr char kName[] = "CreateWarpedMaskBy3Pts";
  std::array<float, 6> there = {}, back = {};
  int64_t result = _SetLeftMatrix(sourcePoints, destinationPoints, there.data());
  if (result == kOk) result = _SetLeftMatrix(destinationPoints, sourcePoints, back.data());
  if (result != kOk) return imageLog.failure(kName, result);

  const auto width = static_cast<float>(source->i32Width), height = static_cast<float>(source->i32Height);
  // Width and height mark the outer edges, so the differences below are the size without a + 1. A
  // mask 8 wide whose points move by 3 goes from 3 to 11.
  const std::array<Position, 4> corners = {mapped(there, 0, 0), mapped(there, width, 0), mapped(there, 0, height),
                                           mapped(there, width, height)};
  const auto [minX, maxX] = std::ranges::minmax(corners, {}, &Position::x);
  const auto [minY, maxY] = std::ranges::minmax(corners, {}, &Position::y);
  const int left = rounded(minX.x), top = rounded(minY.y);
  result = VBlkCreate(pool, output, int64_t{rounded(maxX.x)} - left, int64_t{rounded(maxY.y)} - top);
  if (result != kOk) return imageLog.failure(kName, result);
  origin[0] = left;
  origin[1] = top;

  const ConstPlane mask = plane(*source);
  const Plane out = plane(*output);
  for (int y = 0; y < out.height; ++y)
    for (int x = 0; x < out.width; ++x) {
      // x and y count from the block's first pixel; adding the corner turns them into places among
      // the destination points, which `back` expects.
      const Position place = mapped(back, static_cast<float>(left + x), static_cast<float>(top + y));
      const int column = rounded(place.x), row = rounded(place.y);
      // A turned mask doesn't fill its box, so places can fall outside the source. Both
      // coordinates are checked before a row is read.
      const bool isInside = column >= 0 && row >= 0 && column < mask.width && row < mask.height;
      out.row(y)[x] = isInside ? mask.row(row)[column] : fill;
    }
  return kOk;
}
