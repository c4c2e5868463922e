// Warps into new masks, just large enough for the result.
#pragma once

#include <cstdint>

#include "imagelib/base/owned.h"
#include "imagelib/warp/affine.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {

// A mask of a part of a picture.
struct PlacedMask {
  Pixel corner = {};  // where its first pixel lies
  OwnedBlock mask;
};

// Lays a template into a picture as the mesh says, whose own corner doesn't count. The result spans all points of
// `mesh.to`, and is `outside` where no triangle lies.
Status warpedMask(void* pool, Threads threads, const WarpMesh& mesh, const VBLK& templ, uint8_t outside,
                  PlacedMask& out);

// Lays the whole mask, its pixels unmixed, as three points of it go to three points of the picture. kInvalid when they
// lie on one line.
Status warpedMask(void* pool, Threads threads, const PixelTriangle& from, const PixelTriangle& to, const VBLK& templ,
                  uint8_t outside, PlacedMask& out);

}  // namespace kelo
