// Lays what was drawn around the points of a template over the same points of a face.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imagelib/base/face.h"
#include "imagelib/threads/parallel.h"
#include "imagelib/warp/warped_mask.h"

namespace kelo {

// The points of a template and the triangles between them.
class TemplateMesh {
 public:
  // A Delaunay triangulation; made once for each template, since it takes its time.
  explicit TemplateMesh(std::vector<OutlinePoint> points);
  // `triangles` are triples of indices into the points.
  TemplateMesh(std::vector<OutlinePoint> points, std::span<const uint32_t> triangles)
      : points_(std::move(points)), triangles_(triangles.begin(), triangles.end()) {}

  const std::vector<OutlinePoint>& points() const { return points_; }
  const std::vector<uint32_t>& triangles() const { return triangles_; }

 private:
  std::vector<OutlinePoint> points_;
  std::vector<uint32_t> triangles_;
};

// `target` has a place for each point of the mesh. The mask spans them all, and is `outside` where no triangle lies.
Status layTemplate(void* pool, const VBLK& templ, const TemplateMesh& mesh, OutlinePoints target, uint8_t outside,
                   PlacedMask& out);

// Lays a template of labels over a picture's mask, where none is mixed with its neighbour: each pixel takes the label
// next to its place. The mask keeps its values where no triangle lies.
void layLabels(Threads threads, ConstPlane labels, const TemplateMesh& mesh, OutlinePoints target, Plane mask);

enum class Fuse { kMax, kMin, kReplace };
// Only where the placed mask lies.
void fuse(const PlacedMask& placed, Fuse how, Plane mask);

}  // namespace kelo
