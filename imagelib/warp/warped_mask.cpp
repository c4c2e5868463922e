/*
 * Sizes an output to where the warped template lands, then writes the warp into it. The warps go
 * in the same order: find the box, create the output, report its corner, write the pixels. The
 * mesh warps first fill the output with `outside` and let warpMesh draw over it, while the
 * three-point warp decides pixel by pixel through the inverse transform. The exported functions
 * check counts, build the mesh or triangles, and turn the Status into a result code.
 */
#include "imagelib/warp/warped_mask.h"

#include <algorithm>

#include "imagelib/base/log.h"
#include "imagelib/warp/affine.h"
#include "imagelib/warp/triangle_warper.h"
#include "kelo/warp.h"

namespace kelo {
namespace {

// Tells where the output lies, and returns its corner. Without an origin, places count from its first pixel already.
Pixel reported(const Pixel& corner, Pixel* origin) { return origin ? *origin = corner : Pixel(); }

// The mesh comes by value, so the corner is replaced in a copy. With a null origin it becomes (0,
// 0).
WarpMesh placed(WarpMesh mesh, const Pixel& corner, Pixel* origin) {
  mesh.corner = reported(corner, origin);
  return mesh;
}

Status warpIntoNew(void* pool, Threads threads, const WarpMesh& mesh, const VBLK& templ, uint8_t outside, VBLK* output,
                   Pixel* origin) {
  // The box includes its right and bottom points, hence the + 1: x from -3 to 7 takes 11 columns.
  // In 64 bits the difference of two far ints can't overflow.
  const VRECT box = boxOf(mesh.to);
  const Status status = createBlock(pool, output, int64_t{box.right} - box.left + 1, int64_t{box.bottom} - box.top + 1);
  KELO_RETURN_IF_ERROR(status);
  // Must come before the warp, which leaves this value where no triangle lies.
  std::fill_n(output->pu8Data, int64_t{output->i32Pitch} * output->i32Height, outside);
  return warpMesh(pool, threads, placed(mesh, {box.left, box.top}, origin), VBlk2Img(&templ), VBlk2Img(output));
}

Status warpIntoNew(void* pool, Threads threads, const WarpMesh& mesh, const VImage& templ, uint8_t outside,
                   VImage* output, Pixel* origin) {
  *output = {};
  if (!isWarped(templ.u32PixelArrayFormat)) return Cause::kInvalid;
  const VRECT box = boxOf(mesh.to);
  // Even places and sizes suit every format.
  const Pixel corner = {box.left & ~1, box.top & ~1};
  // These ends are exclusive, unlike the box's. A box from -3 to 7 starts at -4, as clearing the
  // lowest bit rounds down below zero too, and ends at (7 + 2) / 2 * 2 = 8: 12 columns.
  const int64_t right = (int64_t{box.right} + 2) / 2 * 2, bottom = (int64_t{box.bottom} + 2) / 2 * 2;
  const Status status = createImage(pool, output, right - corner.x, bottom - corner.y, templ.u32PixelArrayFormat);
  KELO_RETURN_IF_ERROR(status);
  for (int i = 0; i < pixelFormat(output->u32PixelArrayFormat).planes; ++i) fillPlane(plane(*output, i), outside);
  return warpMesh(pool, threads, placed(mesh, corner, origin), templ, *output);
}

// 0.5 is a double, so the sum is one too. In float, the largest value below 0.5 would already add
// up to 1.
int rounded(float value) { return saturate<int>(value + 0.5); }

// `there` tells where the template's edges land, and so the size; `back` leads from an output
// pixel to the template. Points on one line fail in set, before a block is created.
Status warpIntoNew(void* pool, Threads threads, const PixelTriangle& from, const PixelTriangle& to, const VBLK& templ,
                   uint8_t outside, VBLK* output, Pixel* origin) {
  if (!templ.pu8Data) return Cause::kMissing;
  AffineTransform there, back;
  Status status = there.set(from, to);
  if (status.ok()) status = back.set(to, from);
  KELO_RETURN_IF_ERROR(status);

  const auto width = static_cast<float>(templ.i32Width), height = static_cast<float>(templ.i32Height);
  // These are outer edges, at width and not width - 1, so the size needs no + 1. An 8 by 8
  // template moved by (3, 2) spans 3 to 11 and 2 to 10, again 8 by 8.
  const std::array<PointF, 4> corners = {there(0, 0), there(width, 0), there(0, height), there(width, height)};
  const auto [minX, maxX] = std::ranges::minmax(corners, {}, &PointF::x);
  const auto [minY, maxY] = std::ranges::minmax(corners, {}, &PointF::y);
  const int left = rounded(minX.x), top = rounded(minY.y);
  status = createBlock(pool, output, int64_t{rounded(maxX.x)} - left, int64_t{rounded(maxY.y)} - top);
  KELO_RETURN_IF_ERROR(status);
  const Pixel corner = reported({left, top}, origin);

  const ConstPlane mask = plane(templ);
  const Plane out = plane(*output);
  // Rows can be split among threads: a call writes just its own rows, and the template is only
  // read.
  parallelRows(threads, out.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y)
      for (int x = 0; x < out.width; ++x) {
        // Going back from the output gives each of its pixels a value, so nothing is filled
        // beforehand and stretching leaves no holes.
        const PointF place = back(static_cast<float>(corner.x + x), static_cast<float>(corner.y + y));
        const int column = rounded(place.x), row = rounded(place.y);
        const bool isInside = column >= 0 && row >= 0 && column < mask.width && row < mask.height;
        out.row(y)[x] = isInside ? mask.row(row)[column] : outside;
      }
  });
  return {};
}

PixelTriangle triangleOf(const int32_t* points) {
  return {{{points[0], points[1]}, {points[2], points[3]}, {points[4], points[5]}}};
}

}  // namespace

Status warpedMask(void* pool, Threads threads, const WarpMesh& mesh, const VBLK& templ, uint8_t outside,
                  PlacedMask& out) {
  // The corner's address isn't null, so the mask is placed at its box and `mesh.corner` is
  // replaced.
  return warpIntoNew(pool, threads, mesh, templ, outside, out.mask.receive(pool), &out.corner);
}

Status warpedMask(void* pool, Threads threads, const PixelTriangle& from, const PixelTriangle& to, const VBLK& templ,
                  uint8_t outside, PlacedMask& out) {
  return warpIntoNew(pool, threads, from, to, templ, outside, out.mask.receive(pool), &out.corner);
}

}  // namespace kelo

using namespace kelo;

int64_t CreateWarpedImgByTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints,
                                   const int32_t* destinationPoints, int64_t pointCount, const uint32_t* triangles,
                                   int64_t triangleCount, const VImage* source, uint8_t fill, VImage* output,
                                   int32_t* origin) {
  if (pointCount < 1) return resultOf(imageLog.allocationFailure(pointCount));
  if (triangleCount < 1) return resultOf(imageLog.allocationFailure(3 * triangleCount));
  WarpMesh mesh(sourcePoints, destinationPoints, pointCount, triangles, triangleCount);
  // The new image has no earlier pixels, so triangles that don't move are needed too.
  mesh.withoutFlipped = true;
  // The origin is written as a Pixel, so it needs room for two int32_t, x first.
  return imageLog.answer("CreateWarpedImgByTriSeries", warpIntoNew(pool, Threads::ofTaskPool(taskPool), mesh, *source,
                                                                   fill, output, reinterpret_cast<Pixel*>(origin)));
}

int64_t CreateWarpedMaskByTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints,
                                    const int32_t* destinationPoints, int64_t pointCount, const uint32_t* triangles,
                                    int64_t triangleCount, const VBLK* source, uint8_t fill, VBLK* output,
                                    int32_t* origin) {
  if (pointCount < 1) return resultOf(imageLog.allocationFailure(pointCount));
  // Without a task pool, a count below one isn't refused here and goes on to the warp.
  if (taskPool && triangleCount < 1) return resultOf(imageLog.allocationFailure(3 * triangleCount));
  WarpMesh mesh(sourcePoints, destinationPoints, pointCount, triangles, triangleCount);
  // Only the threaded form leaves out flipped triangles: masks of turned faces rely on them.
  mesh.withoutFlipped = taskPool != nullptr;
  return imageLog.answer("CreateWarpedMaskByTriSeries", warpIntoNew(pool, Threads::ofTaskPool(taskPool), mesh, *source,
                                                                    fill, output, reinterpret_cast<Pixel*>(origin)));
}

int64_t CreateWarpedMaskBy3Pts(void* pool, const int32_t* sourcePoints, const int32_t* destinationPoints,
                               const VBLK* source, uint8_t fill, VBLK* output, int32_t* origin) {
  return imageLog.answer("CreateWarpedMaskBy3Pts",
                         warpIntoNew(pool, {}, triangleOf(sourcePoints), triangleOf(destinationPoints), *source, fill,
                                     output, reinterpret_cast<Pixel*>(origin)));
}
