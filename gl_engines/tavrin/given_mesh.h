// Meshes that a caller gives, from his records.
#pragma once

#include <vector>

#include "gl_engines/tavrin/picture_warp.h"
#include "imagelib/base/status.h"
#include "kelo/tavrin.h"

namespace kelo {

struct GivenMesh {
  std::vector<PointF> from, to;
  std::vector<uint32_t> triangles;

  operator FineMesh() const { return {from, to, triangles}; }
  // Where something in the picture goes. Nothing happens outside of the mesh.
  PointF operator()(PointF place) const;
};

// Laid over the whole photo, whatever frame it was made for. Without triangles where the record has no mesh; kInvalid
// for one with corners that it doesn't have, or with points that can't be.
Status readMesh(const TAVRIN_WARP_PNT& record, PointF size, GivenMesh& mesh);

// The photo is taken from where its lens shows it. Makes a mesh where there is none yet.
Status undistort(const TAVRIN_DCMesh& lens, PointF size, GivenMesh& mesh);

// One for each face of a preview. Triangles with corners that a face doesn't have are left out, and so are faces with
// points that can't be.
std::vector<GivenMesh> readFaces(const TAVRIN_DEFORM_PNT& record);

}  // namespace kelo
