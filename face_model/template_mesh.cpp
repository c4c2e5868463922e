#include "face_model/template_mesh.h"

#include <algorithm>
#include <cstdlib>

#include "kelo/curves.h"
#include "kelo/warp.h"

namespace kelo {
namespace {

template <class Combine>
void combineRows(ConstPlane from, Plane to, Combine combine) {
  for (int y = 0; y < to.height; ++y) {
    const uint8_t* in = from.row(y);
    uint8_t* out = to.row(y);
    for (int x = 0; x < to.width; ++x) out[x] = combine(in[x], out[x]);
  }
}

}  // namespace

TemplateMesh::TemplateMesh(std::vector<OutlinePoint> points) : points_(std::move(points)) {
  VTRILIST list = {};
  if (VCreateTriDelaunay(nullptr, &points_[0].x, static_cast<int64_t>(points_.size()), &list) == kOk)
    triangles_.assign(list.pi32Tri, list.pi32Tri + 3 * list.i64TriNum);
  std::free(list.pi32Tri);
}

Status layTemplate(void* pool, const VBLK& templ, const TemplateMesh& mesh, OutlinePoints target, uint8_t outside,
                   PlacedMask& out) {
  if (target.size() != mesh.points().size()) return Cause::kInvalid;
  return statusOf(CreateWarpedMaskByTriSeries(
      pool, nullptr, &mesh.points()[0].x, &target[0].x, static_cast<int64_t>(target.size()), mesh.triangles().data(),
      static_cast<int64_t>(mesh.triangles().size() / 3), &templ, outside, out.mask.receive(pool), &out.corner.x));
}

void fuse(const PlacedMask& placed, Fuse how, Plane mask) {
  const auto [x, y] = placed.corner;
  const VBLK& block = *placed.mask;
  const int left = std::max(x, 0), right = std::min(x + block.i32Width, mask.width);
  const int top = std::max(y, 0), bottom = std::min(y + block.i32Height, mask.height);
  if (left >= right || top >= bottom) return;
  const ConstPlane from = plane(block).part(left - x, top - y, right - left, bottom - top);
  const Plane to = mask.part(left, top, right - left, bottom - top);
  switch (how) {
    case Fuse::kMax:
      return combineRows(from, to, [](uint8_t a, uint8_t b) { return std::max(a, b); });
    case Fuse::kMin:
      return combineRows(from, to, [](uint8_t a, uint8_t b) { return std::min(a, b); });
    case Fuse::kReplace:
      return copyPlane(from, to);
  }
}

}  // namespace kelo
