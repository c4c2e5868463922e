/*
 * Changes faces in two ways: by the engine's flat warp grid, from levels for each face, and by
 * reshaped heads in three dimensions, from profile levels for the whole frame. Levels are
 * collected first, then grid and heads are made, and painting draws both in one go on the graphics
 * processor. Where that fails, the grid alone is applied by the processor's own threads. Outlines
 * and masks move last, by the same grids as the picture, and the engine keeps its state from step
 * to step.
 */
#include "fenx/beauty/shape.h"

#include <algorithm>

#include "engines/face_shape/call_log.h"
#include "engines/face_shape/face_shape_log.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/beauty/moved_people.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/optional_step.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {
namespace {

constexpr EngineLog kLog("TAVRINFILTER");

FaceShapeParam paramOf(const KeloFenxShape& wishes) {
  // A level of 0 is enabled as well, so whether a face wants anything is asked of the engine and
  // not read from these flags.
  const auto level = [](int32_t value) { return FaceShapeLevel{.bEnabled = 1, .iLevel = value}; };
  return {.faceCut = level(wishes.faceCut),
          .faceThin = level(wishes.faceThin),
          .eyeBig = level(wishes.eyeBig),
          .eyeDist = level(wishes.eyeDist),
          .noseThin = level(wishes.noseThin),
          .noseLong = level(wishes.noseLong),
          .mouthShape = level(wishes.mouthShape),
          .chinLong = level(wishes.chinLong),
          .foreHead = level(wishes.foreHead),
          .bigSmallFace = level(wishes.bigSmallFace),
          .wholeFaceThin = level(wishes.wholeFaceThin),
          .distortCorrect = level(wishes.distortCorrect),
          .shortFace = level(wishes.shortFace),
          .cheekbones = level(wishes.cheekbones),
          .philtrum = level(wishes.philtrum),
          .symmetric = level(wishes.symmetric),
          .smallHead = level(wishes.smallHead),
          .bBackgroundCorrect = 1,
          .higherCalva = level(wishes.higherCalva)};
}

FineMesh meshOf(const WarpGrid& grid) { return {grid.from, grid.to, grid.triangles}; }

}  // namespace

std::unique_ptr<BeautyModule> Shape::make(void*) { return std::make_unique<Shape>(); }

bool Shape::begin(PortraitFrame& portrait) {
  const KeloFenxBeautyParams& wishes = portrait.settings;
  const int faces = static_cast<int>(std::min<size_t>(portrait.faces().size(), OFS_MAX_FACES));
  // Settings from the frame before would otherwise stay for faces that have no record this time.
  engine_.settings = {};
  // With two records and one face, only record 0 is taken, so a wish for somebody who isn't there
  // starts no work.
  for (int i = 0; i < std::min(wishes.shapeNum, faces); ++i) engine_.setLevels(paramOf(wishes.shape[i]), i);
  profile_ = {wishes.noseHigh, wishes.mouthBulge, wishes.chin};
  // Profile levels aren't tied to a face, yet they count only when there is at least one shape
  // record.
  return faces > 0 && wishes.shapeNum > 0 && (engine_.asksForAnything() || profile_.any());
}

Status Shape::measure(PortraitFrame& portrait) {
  if (profile_.any()) (void)portrait.findHeads();  // without them, profiles stay as they are
  // Cleared ahead of the early return, so that a frame with profile wishes alone doesn't meet the
  // engine's results from an earlier one.
  engine_.photo = {};
  if (!engine_.asksForAnything()) return {};
  const Faces faces = portrait.faces();
  std::vector<VRECT> rects;
  std::vector<int32_t> angles;
  for (const Face& face : portrait.vision.faces) {
    rects.push_back(face.box);
    angles.push_back(saturate<int32_t>(face.pose[0]));
  }
  // Outlines go in for the wanted faces only, up to the engine's limit, while boxes and angles
  // above come from all faces found.
  engine_.setFaces(faces.first(std::min<size_t>(faces.size(), OFS_MAX_FACES)));
  engine_.setRects(rects, angles);
  const Status status = engine_.shape(portrait.picture.width(), portrait.picture.height(), portrait.threads);
  if (!status.ok()) FENX_LOG(Error, "OFS_GetMesh failed, ret=%ld", static_cast<long>(resultOf(status)));
  return status;
}

Status Shape::paint(PortraitFrame& portrait) {
  const std::vector<ReshapedHead> heads = reshapedHeads(portrait);
  const WarpGrid* const grid = engine_.grid();
  if (heads.empty() && !grid) return {};
  VImage image;
  if (grid && engine_.wantsDump()) {
    // The dump shows the picture before it is shaped, so it has to come before anything is drawn.
    KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
    engine_.dump(image);
  }
  std::optional<WarpGrid> profiles;
  // Failures that are thrown end up in the status like those that are returned, so both lead to
  // the way without the graphics processor.
  const Status status = guarded([&]() -> Status {
    KELO_RETURN_IF_ERROR(paintOnGpu(portrait, heads, grid, profiles));
    return portrait.picture.pixels(image);  // some failures only show when the picture comes back
  });
  if (status.ok()) {
    // Outlines may move only after drawing, which still needs them where the unshaped picture has
    // them. After a failure the picture has no new profiles, so nothing follows them either.
    if (profiles) KELO_RETURN_IF_ERROR(movePeople(*profiles, portrait.threads, portrait.vision));
  } else {
    FENX_LOG(Error, "SideFaceDeform Process failed, ret=%d", fenxResultOf(status));
    // Profiles exist only on the graphics processor, so without a grid there is nothing to fall
    // back on.
    if (!grid) return status;
    // Where the graphics processor can't give its picture back, the first call says so, and the second has the pixels
    // from before.
    if (!portrait.picture.pixels(image).ok()) KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
    KELO_RETURN_IF_ERROR(warpMesh(nullptr, portrait.threads, meshOf(*grid), image, image));
  }
  if (grid) {
    // Both ways have applied this grid to the picture, so people follow it in either case.
    KELO_RETURN_IF_ERROR(movePeople(*grid, portrait.threads, portrait.vision));
    if (shapeLog.printsProgress()) logMovedOutlines("OFS_GetFaceOutlines", *OutlineRecord(portrait.faces()));
  }
  // The faces have their shape, but without memory they may lack their profiles.
  return unlessForMemory(status);
}

// Each entry points to a mesh in the portrait's heads, which therefore must stay unchanged until
// drawing is done. Heads that weren't found are left out, so the list may be shorter than the
// number of faces.
std::vector<ReshapedHead> Shape::reshapedHeads(const PortraitFrame& portrait) const {
  std::vector<ReshapedHead> heads;
  if (!profile_.any()) return heads;
  for (int i = 0; i < portrait.heads.count; ++i)
    if (const FaceMesh& head = portrait.heads[i]; !head.empty())
      heads.push_back({&head, reshapedHead(head, portrait.faces()[i].outline(), profile_, true)});
  return heads;
}

Status Shape::paintOnGpu(PortraitFrame& portrait, std::span<const ReshapedHead> heads, const WarpGrid* grid,
                         std::optional<WarpGrid>& profiles) const {
  FrameTexture* frame = nullptr;
  // This comes before all other graphics calls here, as it makes the GL context current that they
  // need.
  KELO_RETURN_IF_ERROR(portrait.picture.texture(frame));
  const FineMesh mesh = grid ? meshOf(*grid) : FineMesh();
  GLContext gl(kLog);
  const TextureView& picture = frame->picture().texture();
  const PointF size = sizeOf(picture);
  PictureWarp warp(gl, {size, meanShare(portrait.faces(), size)}, mesh);
  warp.sharpenSmallFaces();
  if (!heads.empty()) {
    KELO_RETURN_IF_ERROR(warp.move(heads));
    // For a size that no grid can have, the picture still gets its profiles, but `profiles` stays
    // empty and people aren't moved along.
    if (WarpGrid::check(picture.width, picture.height).ok()) {
      profiles.emplace(picture.width, picture.height);
      KELO_RETURN_IF_ERROR(warp.follow(profiles->from, profiles->to));
      profiles->unfold();
    }
  }
  KELO_RETURN_IF_ERROR(warp.draw(picture, frame->next()));
  // Only a complete drawing becomes the frame's picture; every failure above returns before this.
  frame->takeNext();
  return {};
}

}  // namespace kelo
