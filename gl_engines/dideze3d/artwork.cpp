/*
 * Lays a template's artwork over a head, once across the whole face and once on the lash strips.
 * Both painters go through startArtwork(), which begins a layer on the canvas and sets the artwork
 * and its merge mode; they then add a level and draw triangles. The face also gets a coverage
 * sheet, which is drawn on the CPU at the first use and kept for later calls.
 */
#include "gl_engines/dideze3d/artwork.h"

#include <algorithm>

#include "face_model/facial_features.h"
#include "face_model/makeup_sheets.h"
#include "gl_engines/dideze3d/head_regions.h"

namespace kelo {
namespace {

constexpr char kArtwork[] =
#include "shaders/artwork.frag.inc"
    ;

// The skin that artwork may cover, on the sheet for the whole face.
class Uncovered {
 public:
  // The wide feathering comes before the openings are cut, because it would otherwise spread
  // coverage from the skin into eyes and mouth. The narrow one afterwards softens the fresh edges
  // of the openings.
  Uncovered() : pixels_(size_t{kStandardWidth} * kStandardHeight) {
    const Plane canvas = {pixels_.data(), kStandardWidth, kStandardHeight, kStandardWidth};
    fill(canvas, faceOval());
    feather(canvas, 8);
    for (const PointRange opening : {kLeftEye, kRightEye, kInnerLip})
      fill(canvas, smoothCurve({kStandardFace.begin() + opening.first, kStandardFace.begin() + opening.end}), 0);
    feather(canvas, 2);
  }

  // The view points into pixels_, so it must not outlive this object. Corner and size of the sheet
  // are cut to whole pixels.
  ConstPlane onSheet() const {
    const ConstPlane canvas = {pixels_.data(), kStandardWidth, kStandardHeight, kStandardWidth};
    constexpr auto pixel = [](float value) { return static_cast<int>(value); };
    const auto& [corner, size] = kFaceSheet;
    return canvas.part(pixel(corner.x), pixel(corner.y), pixel(size.x), pixel(size.y));
  }

 private:
  std::vector<uint8_t> pixels_;
};

GLProgram* startArtwork(MakeupCanvas& canvas, const FaceMesh& head, const Template3D& templ) {
  GLProgram* program = canvas.startLayerOnHead(kArtwork, head);
  if (!program) return nullptr;
  program->set("artwork", canvas.textures().of(templ, templ.artwork));
  program->set("merge", templ.mergeType);
  return program;
}

// Levels count in hundredths: 50 gives 0.5, and 150 is held at 1. There is no lower bound, since
// the painters skip levels of 0 and below.
float shareOf(int32_t level) { return std::min(static_cast<float>(level) / 100, 1.0f); }

}  // namespace

Status paintArtwork(MakeupCanvas& canvas, const MadeUpFace& face, const Template3D& templ) {
  if (face.levels.artwork <= 0) return {};
  static const Uncovered uncovered;
  GLProgram* layer = startArtwork(canvas, *face.head, templ);
  if (!layer) return Cause::kFailed;
  const ConstPlane region = uncovered.onSheet();
  layer->set("region", canvas.textures().ofBuiltIn(region.width, GL_R8, region));
  layer->set("isOnSkin", 1);
  layer->set("level", shareOf(face.levels.artwork));
  // Either list must index the head's own vertices, because drawOnHead() passes those as
  // positions.
  const std::vector<MeshTriangle>& triangles = templ.triangles.empty() ? face.head->face : templ.triangles;
  canvas.drawOnHead(*layer, *face.head, headRegions().onFaceSheet, {}, triangles);
  return {};
}

Status paintLashes(MakeupCanvas& canvas, const MadeUpFace& face, const Template3D& templ) {
  const FaceMesh& head = *face.head;
  const MakeupLevels::Pair& levels = face.levels.lashes3D;
  if (head.lashTriangles.size() < 2 || std::ranges::max(levels) <= 0) return {};
  GLProgram* layer = startArtwork(canvas, head, templ);
  if (!layer) return Cause::kFailed;
  layer->set("isOnSkin", 0);
  const std::span<const MeshTriangle> triangles = head.lashTriangles;
  // The first half of the triangles belongs to the first level, the second half to the other. With
  // 512 triangles, eye 0 draws 0 to 255 and eye 1 draws 256 to 511.
  const size_t half = triangles.size() / 2;
  const VertexInput inputs[] = {{"position", &head.lashes.data()->x, 3},
                                {"onFace", &head.lashTextureCoordinates.data()->x, 2}};
  for (size_t eye = 0; eye < levels.size(); ++eye) {
    if (levels[eye] <= 0) continue;
    layer->set("level", shareOf(levels[eye]));
    // Both eyes get the full vertex list, as the triangles of either half index into it.
    canvas.draw(*layer, inputs, head.lashes.size(), triangles.subspan(eye * half, half));
  }
  return {};
}

}  // namespace kelo
