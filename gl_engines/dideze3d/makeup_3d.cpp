#include "gl_engines/dideze3d/makeup_3d.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "gl_engines/dideze3d/artwork.h"
#include "gl_engines/dideze3d/dumps.h"
#include "gl_engines/dideze3d/eye_brighten.h"
#include "gl_engines/dideze3d/light.h"
#include "gl_engines/framework/dumps.h"

namespace kelo {
namespace {

bool isMadeUp(const MadeUpFace& face) {
  const auto& [left, right] = face.levels;
  const std::array levels = {left.iLightFaceWhole3D, right.iLightFaceWhole3D, right.iFaceshadow,
                             right.iWarp3D,          left.iLightLip3D,        left.iWarp3D,
                             left.iEyelash3D,        right.iEyelash3D};
  return face.head && std::ranges::max(levels) > 0;
}

bool hasBrightEyes(const MadeUpFace& face) {
  return std::max(face.levels.left.iEyeBrighten, face.levels.right.iEyeBrighten) > 0;
}

}  // namespace

bool Makeup3D::has(MakeupPart part) const {
  return std::ranges::find(templates_, part, &Template3D::part) != templates_.end();
}

Status Makeup3D::take(std::span<const MakeupTemplate> set) {
  std::vector<Template3D> added(set.size());
  for (size_t i = 0; i < set.size(); ++i) KELO_RETURN_IF_ERROR(copyTemplate(pool_, set[i], added[i]));
  templates_.reserve(templates_.size() + added.size());
  std::erase_if(templates_, [&](const Template3D& old) {
    return std::ranges::find(added, old.part, &Template3D::part) != added.end();
  });
  std::ranges::move(added, std::back_inserter(templates_));
  // Physically based light lies below the other kind.
  std::ranges::stable_sort(
      templates_, {}, [](const Template3D& templ) { return std::pair(templ.part, templ.family == kMakeupPhongLight); });
  return {};
}

bool Makeup3D::wantsPaint(const MadeUpFace& face) const {
  return hasBrightEyes(face) || (isMadeUp(face) && !templates_.empty());
}

bool Makeup3D::hasWork(std::span<const MadeUpFace> faces) const {
  return std::ranges::any_of(faces, [this](const MadeUpFace& face) { return wantsPaint(face); });
}

Status Makeup3D::paint(GLContext& gl, const TextureView& picture, TextureColors colors,
                       std::span<const MadeUpFace> faces, const Mask& skin, bool isPreview) {
  if (!hasWork(faces)) return {};
  const std::string dumps = dumpBase(isPreview), frame = std::to_string(frames_++);
  if (!dumps.empty()) {
    dumpPicture(dumps + "in_" + frame, picture, colors);
    for (size_t i = 0; i < faces.size(); ++i)
      if (faces[i].head) dumpHead(dumps + "mesh[" + std::to_string(i) + "]_" + frame, *faces[i].head);
  }
  const Status status = paintFaces(gl, picture, colors, faces, skin);
  if (!dumps.empty()) dumpPicture(dumps + "out_" + frame, picture, colors);
  return status;
}

Status Makeup3D::paintFaces(GLContext& gl, const TextureView& picture, TextureColors colors,
                            std::span<const MadeUpFace> faces, const Mask& skin) const {
  MakeupCanvas canvas(gl);
  KELO_RETURN_IF_ERROR(canvas.open(picture, colors, skin));
  for (const MadeUpFace& face : faces) {
    if (!wantsPaint(face) || !canvas.startFace(face)) continue;
    KELO_RETURN_IF_ERROR(brightenEyes(canvas, face));
    if (isMadeUp(face)) KELO_RETURN_IF_ERROR(paintHead(canvas, face));
    canvas.finishFace();
  }
  return gl.status("paint");
}

// Artwork over a whole face takes the place of light on it.
Status Makeup3D::paintHead(MakeupCanvas& canvas, const MadeUpFace& face) const {
  const bool hasArtwork = has(MakeupPart::kArtwork) && face.levels.left.iWarp3D > 0;
  for (const Template3D& templ : templates_) {
    if (templ.part == MakeupPart::kArtwork)
      KELO_RETURN_IF_ERROR(paintArtwork(canvas, face, templ));
    else if (templ.part == MakeupPart::kLashes)
      KELO_RETURN_IF_ERROR(paintLashes(canvas, face, templ));
    else if (!hasArtwork)
      KELO_RETURN_IF_ERROR(paintLight(canvas, face, templ));
  }
  return {};
}

}  // namespace kelo
