#include "gl_engines/dideze3d/engine.h"

#include <algorithm>

#include "gl_engines/framework/scaled.h"

using namespace kelo;

namespace {

constexpr char kCopy[] =
#include "../framework/shaders/picture.glsl.inc"
#include "shaders/copy.frag.inc"
    ;

// An image type says what a texture holds.
PictureSide sideOf(int32_t location, int32_t type) { return {location, static_cast<TextureColors>(type)}; }

bool isUsable(const Face& face) {
  if (!face.hasIrises()) return false;
  const VRECT box = boxOf(face.outline());
  return std::max(box.right, box.bottom) > 0;  // where nothing was found, callers leave zeros
}

}  // namespace

Status Dideze3DHandle::copy(const TextureView& from, const TextureView& to, const PictureColors& colors) {
  GLProgram* program = session->onGpu.gl.fetchGLProgram({kQuadVertexShader, kCopy, colors.defines, colors.extensions});
  Framebuffer target;
  if (!program) return Cause::kFailed;
  KELO_RETURN_IF_ERROR(target.attach(to));
  program->use();
  program->set("picture", from);
  target.bind();
  session->onGpu.gl.drawQuad();
  return session->onGpu.gl.status("copy");
}

// The input with the output's kind of colours.
Status Dideze3DHandle::convert(const TextureView& input, const TextureView& output) {
  const int32_t location = input.target == GL_TEXTURE_2D ? kInTexture : settings.inputLocation;
  return copy(input, output, {sideOf(location, settings.inputType), sideOf(kInTexture, settings.outputType)});
}

Status Dideze3DHandle::write(const TextureView& picture, const TextureView& yuvBuffer) {
  const int32_t type = settings.outputType;
  KELO_RETURN_IF_ERROR(copy(picture, yuvBuffer, {sideOf(kInTexture, type), sideOf(kInYuvBuffer, type)}));
  glFinish();  // others read the buffer without GL
  return {};
}

// Of each kind that the face asks for, what its makeup allows.
MakeupLevels Dideze3DHandle::levelsOf(int face) const {
  MakeupLevels allowed = levels[face];
  const MakeupParam& wish = wishes[face];
  if (wish.iLightFaceWhole3D <= 0) allowed.light = allowed.physicalLight = {};
  if (wish.iLightLip3D <= 0) allowed.lipLight = 0;
  if (wish.iWarp3D <= 0) allowed.artwork = 0;
  if (wish.iEyelash3D <= 0) allowed.lashes3D = {};
  if (wish.iEyeBrighten <= 0) allowed.brightEyes = {};
  return allowed;
}

void Dideze3DHandle::logLevels(std::span<const MadeUpFace> faces) const {
  const auto asksFor = [&](auto level) {
    return std::ranges::any_of(faces, [&](const MadeUpFace& face) { return wishes[face.id].*level > 0; });
  };
  using Wish = MakeupParam;
  if (asksFor(&Wish::iWarp3D) || asksFor(&Wish::iLightFaceWhole3D) || asksFor(&Wish::iLightLip3D))
    dideze3dLog.progress("%s:FrameType = %d, 3D level > 0\n", "run", !settings.isPhoto);
  else if (!asksFor(&Wish::iEyeBrighten))
    dideze3dLog.progress("%s:FrameType = %d, all level = 0\n", "run", !settings.isPhoto);
}

Status Dideze3DHandle::makeUp(const TextureView& picture) {
  auto& [onGpu, found, facesIn, heads, headsIn, skinMask, targets] = *session;
  const PointF size = sizeOf(picture);
  std::array<Face, DIDEZE3D_MAX_FACES> outlined;
  std::vector<MadeUpFace> faces;
  for (int i = 0; i < DIDEZE3D_MAX_FACES; ++i) {
    const bool hasOutline = i < found.count && isUsable(found[i]);
    if (hasOutline) outlined[i] = scaled(found[i], {facesIn, size});
    if (heads[i]) place(*heads[i], {headsIn, size});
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

Status Dideze3DHandle::process(const TextureView& input, const TextureView& output, const Framebuffer* second) {
  GLContext& gl = session->onGpu.gl;
  LentFramebuffer own;  // makeup can't be laid over a shared buffer
  if (output.target == GL_TEXTURE_EXTERNAL_OES) {
    own = gl.fetchFramebuffer({.width = output.width, .height = output.height});
    if (!own) return own.status();
  }
  const TextureView& picture = own ? own->texture() : output;
  if (input.id != picture.id || settings.inputType != settings.outputType)
    KELO_RETURN_IF_ERROR(convert(input, picture));
  KELO_RETURN_IF_ERROR(makeUp(picture));
  if (own) KELO_RETURN_IF_ERROR(write(picture, output));
  return second ? packNv21(gl, picture, static_cast<TextureColors>(settings.outputType), *second) : Status();
}
