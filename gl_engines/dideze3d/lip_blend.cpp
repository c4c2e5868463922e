/*
 * Draws the lip triangles once with a blending shader, provided that both tintedLips and the first
 * physicalLight level are above 0; otherwise the canvas stays untouched.
 */
#include "gl_engines/dideze3d/lip_blend.h"

#include "gl_engines/dideze3d/head_regions.h"

namespace kelo {
namespace {

constexpr char kBlend[] =
#include "shaders/lip_blend.frag.inc"
    ;

}  // namespace

Status blendLips(MakeupCanvas& canvas, const MadeUpFace& face) {
  if (face.levels.tintedLips <= 0 || face.levels.physicalLight[0] <= 0) return {};
  GLProgram* layer = canvas.startLayerOnHead(kBlend, *face.head);
  if (!layer) return Cause::kFailed;
  canvas.drawOnHead(*layer, *face.head, {}, {}, headRegions().lips);
  return {};
}

}  // namespace kelo
