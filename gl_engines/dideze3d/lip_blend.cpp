#include "gl_engines/dideze3d/lip_blend.h"

#include "gl_engines/dideze3d/head_regions.h"

namespace kelo {
namespace {

constexpr char kBlend[] =
#include "shaders/lip_blend.frag.inc"
    ;

}  // namespace

Status blendLips(MakeupCanvas& canvas, const MadeUpFace& face) {
  if (face.levels.left.iLip <= 0 || face.levels.right.iFaceshadow <= 0) return {};
  GLProgram* layer = canvas.startLayerOnHead(kBlend, *face.head);
  if (!layer) return Cause::kFailed;
  canvas.drawOnHead(*layer, *face.head, {}, {}, headRegions().lips);
  return {};
}

}  // namespace kelo
