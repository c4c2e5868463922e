// Warps of whole triangle meshes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "imagelib/base/point.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// Triangles between points that move.
struct WarpMesh {
  PixelSpan from, to;                   // as many: their places in the source and in the picture
  std::span<const uint32_t> triangles;  // triples of indices into both
  Pixel corner = {};                    // where the destination's first pixel lies in the picture
  bool withoutUnmoved = false;          // leaves out triangles that stay where they are
  bool withoutFlipped = false;          // leaves out those that are folded over or have no area

  WarpMesh(PixelSpan from, PixelSpan to, std::span<const uint32_t> triangles)
      : from(from), to(to), triangles(triangles) {}
  WarpMesh(const int32_t* from, const int32_t* to, int64_t pointCount, const uint32_t* triangles, int64_t triangleCount)
      : WarpMesh(pointsOf(from, pointCount), pointsOf(to, pointCount),
                 {triangles, static_cast<size_t>(3 * std::max<int64_t>(triangleCount, 0))}) {}
};

// Fills the destination's pixels under the mesh from the source, of the same format; later triangles lie over earlier
// ones. Both may be one image. kInvalid for a triangle that leaves the destination; those before it are warped.
Status warpMesh(void* pool, Threads threads, const WarpMesh& mesh, const VImage& source, const VImage& destination);

// The same where points lie between the pixels, and where the destination shows the source already: triangles that
// don't move are left out.
struct FineMesh {
  std::span<const PointF> from, to;
  std::span<const uint32_t> triangles;
};
Status warpMesh(void* pool, Threads threads, const FineMesh& mesh, const VImage& source, const VImage& destination);

}  // namespace kelo
