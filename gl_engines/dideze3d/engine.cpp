/*
 * Takes one frame from input to output. process() chooses the framebuffer to paint on, converts
 * the input into it if needed, calls makeUp() and passes the result on to the target and, if there
 * is one, to the NV21 buffer. makeUp() brings the session's faces and heads to the size of the
 * picture, pairs them by index and hands them to Makeup3D with their levels.
 */
#include "gl_engines/dideze3d/engine.h"

#include <algorithm>

#include "gl_engines/framework/scaled.h"

namespace kelo {
namespace {

// An image type says what a texture holds.
PictureSide sideOf(int32_t type, int32_t location) { return {location, static_cast<TextureColors>(type)}; }

bool isUsable(const Face& face) {
  if (!face.hasIrises()) return false;
  const VRECT box = boxOf(face.outline());
  return std::max(box.right, box.bottom) > 0;  // where nothing was found, callers leave zeros
}

}  // namespace

// Of each kind that the face asks for, what its makeup allows.
MakeupLevels Dideze3DEngine::levelsOf(int face) const {
  // A wish only switches its kind on or off: at 0 or below the level is cleared, above that the
  // level stays as given, whatever the size of the wish.
  MakeupLevels allowed = levels[face];
  const MakeupParam& wish = wishes[face];
  if (wish.iLightFaceWhole3D <= 0) allowed.light = allowed.physicalLight = {};
  if (wish.iLightLip3D <= 0) allowed.lipLight = 0;
  if (wish.iWarp3D <= 0) allowed.artwork = 0;
  if (wish.iEyelash3D <= 0) allowed.lashes3D = {};
  if (wish.iEyeBrighten <= 0) allowed.brightEyes = {};
  return allowed;
}

void Dideze3DEngine::logLevels(std::span<const MadeUpFace> faces) const {
  const auto asksFor = [&](auto level) {
    return std::ranges::any_of(faces, [&](const MadeUpFace& face) { return wishes[face.id].*level > 0; });
  };
  using Wish = MakeupParam;
  // When brighter eyes are the only wish, neither line is logged.
  if (asksFor(&Wish::iWarp3D) || asksFor(&Wish::iLightFaceWhole3D) || asksFor(&Wish::iLightLip3D))
    dideze3dLog.progress("%s:FrameType = %d, 3D level > 0\n", "run", !settings.isPhoto);
  else if (!asksFor(&Wish::iEyeBrighten))
    dideze3dLog.progress("%s:FrameType = %d, all level = 0\n", "run", !settings.isPhoto);
}

Status Dideze3DEngine::makeUp(const TextureView& picture) {
  auto& [onGpu, found, facesIn, heads, headsIn, skinMask, targets] = *session;
  const PointF size = sizeOf(picture);
  // Must live until paint() returns, because the outlines in faces are views of its points.
  std::array<Face, DIDEZE3D_MAX_FACES> outlined;
  std::vector<MadeUpFace> faces;
  for (int i = 0; i < DIDEZE3D_MAX_FACES; ++i) {
    const bool hasOutline = i < found.count && isUsable(found[i]);
    // Outlines are scaled into a copy, so found stays in the size of facesIn. Heads are scaled in
    // place, which is why headsIn is set to the new size below: heads given for 640 x 480 double
    // for a picture of 1280 x 960, and the next frame of that size leaves them alone.
    if (hasOutline) outlined[i] = scaled(found[i], {facesIn, size});
    if (heads[i]) scale(*heads[i], {headsIn, size});
    // A head without a usable outline still counts; its empty outline makes the canvas take the
    // whole picture as its area.
    if (hasOutline || heads[i])
      faces.push_back({.outline = hasOutline ? outlined[i].outline() : OutlinePoints(),
                       .head = heads[i] ? &*heads[i] : nullptr,
                       .levels = levelsOf(i),
                       .id = i});
  }
  headsIn = size;
  logLevels(faces);
  const Mask skin = {.samples = skinMask, .subject = static_cast<uint8_t>(settings.isSkinBlack ? 0 : 255)};
  return makeup.paint(onGpu, picture, static_cast<TextureColors>(settings.outputType), faces, skin,
                      settings.isPhoto != 0);
}

Status Dideze3DEngine::process(const TextureView& input, const Framebuffer& target, const Framebuffer* second) {
  const auto& [inputType, outputType, from, to, isPhoto] = static_cast<const FrameSettings&>(settings);
  GLContext& gl = session->onGpu.gl;
  const TextureView& output = target.texture();
  const bool isInPlace = input.id == output.id;
  LentFramebuffer own;  // makeup can't be laid over a shared buffer, and nothing can be drawn from itself
  if (to == kInYuvBuffer || (isInPlace && inputType != outputType)) {
    own = gl.fetchFramebuffer({.width = output.width, .height = output.height});
    if (!own) return own.status();
  }
  const Framebuffer& painted = own ? *own : target;
  const TextureView& picture = painted.texture();
  const PictureSide held = sideOf(outputType, kInTexture);
  // In place and with equal types the target already holds the picture, so there is nothing to
  // convert.
  if (own || !isInPlace) KELO_RETURN_IF_ERROR(convert(gl, input, {sideOf(inputType, from), held}, painted));
  KELO_RETURN_IF_ERROR(makeUp(picture));
  if (own) KELO_RETURN_IF_ERROR(convert(gl, picture, {held, sideOf(outputType, to)}, target));
  // Packed from the painted picture, whose layout is known as held, and not from the target, which
  // may be a YUV buffer.
  if (second) KELO_RETURN_IF_ERROR(packNv21(gl, picture, held.colors, *second));
  if (to == kInYuvBuffer) glFinish();  // others read the buffer without GL
  return {};
}

}  // namespace kelo
