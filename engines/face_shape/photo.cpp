/*
 * Plans how the heads of a photo move, then draws it or tells where single places go. Planning
 * gives each seen face two deformations, the skull's and then the face's, and adds a grid over all
 * heads if a straight background is wished and rectangles are known. Drawing here applies the
 * deformations one after another and leaves the grid aside, while single places go through the
 * grid once there is one.
 */
#include "engines/face_shape/photo.h"

#include <algorithm>

#include "engines/face_shape/face_shape_log.h"
#include "engines/face_shape/frame_bounds.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/image.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {
namespace {

// A head of which only the face's rectangle is known keeps its shape.
HeadShape unchangedHead(const VRECT& rect, int width, int height) {
  // Static, since the deformation that is returned only refers to its triangles.
  static constexpr uint32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
  // Shares below 0 or above 1 reach beyond the rectangle: from 100 to 300, -0.1 gives 80 and 1.1
  // gives 320. The result stays within the frame's pixels.
  const auto between = [](double low, double high, double share, int size) {
    return static_cast<float>(std::clamp(low + (high - low) * share, 0.0, size - 1.0));
  };
  const float left = between(rect.left, rect.right, -0.1, width), right = between(rect.left, rect.right, 1.1, width);
  const float top = between(rect.top, rect.bottom, -0.5, height), bottom = between(rect.top, rect.bottom, 1.1, height);
  const std::vector<PointF> corners = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  return {.skull = {}, .face = {.from = corners, .to = corners, .triangles = kTriangles, .distances = {0, 0, 0, 0}}};
}

// The box of a head with the ring around it.
struct Surroundings {
  // Needs at least one point. The outer ring and the corners after it don't count; a head made
  // from a rectangle has just four points, hence the minimum.
  explicit Surroundings(const Deformation& head) : low(head.from[0]), high(low) {
    const std::span points(head.from);
    for (const auto [x, y] : points.first(std::min<size_t>(points.size(), kInnerRing.end))) {
      low = {std::min(low.x, x), std::min(low.y, y)};
      high = {std::max(high.x, x), std::max(high.y, y)};
    }
  }
  // Below 0 where they overlap.
  float distanceTo(const Surroundings& other) const {
    // The largest of the gaps along x and y: boxes 30 apart sideways give 30 even if their heights
    // overlap.
    return std::max({low.x - other.high.x, other.low.x - high.x, low.y - other.high.y, other.low.y - high.y});
  }

  PointF low, high;
};

// Beside the frame's border or another head, the background has too little room to stretch around a head that stays.
// Strangers at the border stay. It sets in over the last twentieth of a head's width, or heads would hop in a preview.
void loosenCrowdedHeads(std::span<HeadShape> heads, size_t strangers, int width, int height) {
  const FrameBounds frame(width, height);
  bool isEdge = false;
  std::vector<Surroundings> all;
  for (const HeadShape& head : heads) all.emplace_back(head.face);
  for (size_t i = 0; i < heads.size(); ++i) {
    // A head 200 wide has a reach of 10: with 10 or more of room its looseness is 0, with 4 it is
    // 0.6, and with none it is 1. The lower limit avoids a division by 0 for a head without width.
    const float reach = std::max((all[i].high.x - all[i].low.x) / 20, 1e-3f);
    float room = reach;
    // Strangers are the last `strangers` heads, so the order in which layGrid appends them
    // matters.
    if (i < heads.size() - strangers) room = std::min({room, frame.roomAt(all[i].low), frame.roomAt(all[i].high)});
    // Asked before other heads narrow the room, so that it tells of the border alone.
    isEdge |= room <= 0;
    for (size_t other = 0; other < heads.size(); ++other)
      if (other != i) room = std::min(room, all[i].distanceTo(all[other]));
    heads[i].looseness = std::min(1 - room / reach, 1.0f);
  }
  shapeLog.progress("\tbIsEdge=%d, lOutlineNum=%d\n", isEdge, static_cast<int>(heads.size() - strangers));
}

// Lays the grid that carries all heads, those of strangers as well.
Status layGrid(Faces found, std::span<const VRECT> rects, Threads threads, ShapedPhoto& photo) {
  // Works on a copy of the heads, so that strangers enter the grid but not photo.heads, which warp
  // draws. The photo gets its grid only after everything has succeeded; after a failure it can
  // still be warped without.
  KELO_RETURN_IF_ERROR(WarpGrid::check(photo.width, photo.height));
  std::vector<HeadShape> heads = photo.heads;
  for (size_t i = 0; i < rects.size(); ++i)
    if (i >= found.size() || !isSeen(found[i])) heads.push_back(unchangedHead(rects[i], photo.width, photo.height));
  loosenCrowdedHeads(heads, heads.size() - photo.heads.size(), photo.width, photo.height);
  WarpGrid grid(photo.width, photo.height);
  KELO_RETURN_IF_ERROR(carry(heads, threads, grid));
  photo.grid = std::move(grid);
  return {};
}

}  // namespace

// The grid already carries skulls and faces of all heads, so nothing may be added to it. Without
// it, a place takes the same order as the meshes in warp: skull before face, head after head.
PointF ShapedPhoto::operator()(PointF place) const {
  if (grid) return (*grid)(place);
  for (const HeadShape& head : heads) place = head.face(head.skull(place));
  return place;
}

Status shapePhoto(Faces found, std::span<const VRECT> rects, const ShapeSettings& settings, int width, int height,
                  Threads threads, ShapedPhoto& photo) {
  // Drops what an earlier call left. If no face has a level, the photo stays without heads and
  // warp only copies it.
  photo = {.width = width, .height = height};
  std::vector<ShapedFace> faces = facesToShape(found, settings);
  if (std::ranges::none_of(faces, [](const ShapedFace& face) { return face.levels.any(); })) return {};
  const bool straight = std::ranges::any_of(settings.faces, &ShapeSettings::OneFace::straightBackground);
  std::vector<Deformation> skulls = raiseSkulls(faces, width, height);
  std::vector<Deformation> shapes = reshape(faces, {.width = width, .height = height, .straightBackground = straight});
  // Pairs them by index, so both lists need one entry for each face, in the same order.
  for (size_t i = 0; i < faces.size(); ++i) photo.heads.push_back({std::move(skulls[i]), std::move(shapes[i])});
  photo.faces = std::move(faces);
  if (!straight || rects.empty()) return {};
  const CallTimer timer(shapeLog, "GetMesh");
  const Status status = layGrid(found, rects, threads, photo);
  timer.end(resultOf(status));
  return status;
}

// The first mesh reads the source and later ones read the target, so that each builds on what was
// drawn before. The copy at the start fills what no mesh covers.
Status warp(const ShapedPhoto& photo, Threads threads, const VImage& source, const VImage& target) {
  if (source.i32Width != photo.width || source.i32Height != photo.height) return Cause::kInvalid;
  shapeLog.progress("\t%s Start! ImgW=%d, H=%d; PointsNum = %d\n", "DeformationProcess", photo.width, photo.height,
                    kShapePoints);
  const CallTimer timer(shapeLog, "DeformationProcess");
  const VImage* last = &source;
  Status status = copyPixels(source, target);
  for (const HeadShape& head : photo.heads) {
    for (const Deformation* part : {&head.skull, &head.face}) {
      // After a failure the remaining parts are skipped instead of returning at once, so that the
      // timer still gets the result.
      if (!status.ok() || part->triangles.empty()) continue;
      status = warpMesh(nullptr, threads, FineMesh{part->from, part->to, part->triangles}, *last, target);
      last = &target;
    }
  }
  timer.end(resultOf(status));
  return status;
}

}  // namespace kelo
