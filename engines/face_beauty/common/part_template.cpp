/*
 * Warps a template's mask onto a part of a face. place() yields the points and box corners that
 * the mesh is laid on, rectOf() derives the rectangle from those corners, and lay() draws the mask
 * for both. The constructor puts the template's own points through place() as well, so that mesh
 * and target list their points in the same order.
 */
#include "engines/face_beauty/common/part_template.h"

#include <algorithm>

#include "face_model/face_outline.h"

namespace kelo {
namespace {

constexpr int kTop = 3, kBottom = 9;  // of the part's points
constexpr BoxMargins kMargins = {0.25f, 0.25f, 0.4f, 0.4f};
constexpr int kCorners = 4;

}  // namespace

PartTemplate::PartTemplate(const VBLK& mask, OutlinePoints points, std::span<const uint32_t> triangles)
    : mask_(mask), mesh_(place(points, mask.i32Width, mask.i32Height), triangles) {}

std::vector<OutlinePoint> PartTemplate::place(OutlinePoints part, int frameWidth, int frameHeight) {
  const auto inside = [=](OutlinePoint point) {
    return OutlinePoint{std::clamp(point.x, 0, frameWidth - 1), std::clamp(point.y, 0, frameHeight - 1)};
  };
  std::vector<OutlinePoint> placed;
  std::ranges::transform(part, std::back_inserter(placed), inside);
  const BoxCorners corners = boxAlong(placed, placed[kTop], placed[kBottom], kMargins);
  // The margins can push corners out of the frame, so they are clamped like the points.
  std::ranges::transform(corners, std::back_inserter(placed), inside);
  return placed;
}

VRECT PartTemplate::rectOf(const std::vector<OutlinePoint>& placed) {
  // place() appends the corners last; the part's own points don't count here.
  const auto corners = OutlinePoints(placed).last(kCorners);
  const auto [left, right] = std::ranges::minmax(corners, {}, &OutlinePoint::x);
  const auto [top, bottom] = std::ranges::minmax(corners, {}, &OutlinePoint::y);
  // Rounds inwards, so the rectangle stays within the corners: x from 13 to 52 becomes 14 to 52,
  // then 14 to 50, which is 36 wide.
  VRECT rect = {left.x + left.x % 2, top.y + top.y % 2, right.x, bottom.y};
  rect.right -= (rect.right - rect.left) % 4;
  rect.bottom -= (rect.bottom - rect.top) % 4;
  return rect;
}

Status PartTemplate::lay(void* pool, const std::vector<OutlinePoint>& placed, const VRECT& rect,
                         OwnedBlock& mask) const {
  PlacedMask warped;
  Status status = layTemplate(pool, mask_, mesh_, placed, 0, warped);
  if (status.ok()) status = mask.create(pool, rect.right - rect.left, rect.bottom - rect.top);
  KELO_RETURN_IF_ERROR(status);
  // Pixels that the template doesn't reach must be 0.
  fillPlane(plane(*mask), 0);
  // The warped mask lies in the frame's coordinates, the new one starts at the rectangle's corner.
  warped.corner = {warped.corner.x - rect.left, warped.corner.y - rect.top};
  fuse(warped, Fuse::kReplace, plane(*mask));
  return {};
}

}  // namespace kelo
