/*
 * Lights one frame from the faces, heads and levels that earlier calls have stored. process()
 * settles where to draw: straight into the target, or into a framebuffer of its own when the
 * target can't be read or is also the input. light() then pairs faces with heads by index, fits
 * the levels to each face and hands those that get any light to relight(). Conversion and NV21
 * packing follow, both reading what was drawn. The gpu part must exist before either method runs.
 */
#include "gl_engines/rezuruzazoda3r/engine.h"

#include <algorithm>

#include "gl_engines/framework/scaled.h"

namespace kelo {
namespace {

constexpr int32_t kYuv = 1, kHalfFloats = 2;  // image types

// Shared buffers are as they are, whatever type is set.
PictureSide sideOf(int32_t type, int32_t location) {
  const bool isYuv = type == kYuv && location != kInYuvBuffer;
  return {location, isYuv ? TextureColors::kYUV : TextureColors::kRGB};
}

}  // namespace

Status RelightEngine::light(const TextureView& picture, const PictureColors& colors, const Framebuffer& target) {
  const Mask mask = {.samples = skin, .subject = static_cast<uint8_t>(settings.isSkinWhite ? 255 : 0)};
  std::vector<LitHead> lit;
  for (size_t i = 0; i < std::min(faces.size(), heads.size()); ++i) {
    const PointF size = {static_cast<float>(luma.width), static_cast<float>(luma.height)};
    // The outline lies in pixels of facesIn, and the luma plane may have another size: with
    // facesIn 640 wide and luma 320 wide, x = 100 becomes 50.
    const Face face = luma.data ? scaled(faces[i], {facesIn, size}) : faces[i];
    const LightLevels fitted = fitLight(levels[i], face, luma, mask);
    // In pixels of the heads' picture: an outline 100 wide, known at 320, is 200 wide for heads
    // known at 640.
    const float width = static_cast<float>(widthOf(boxOf(faces[i].outline()))) * headsIn.x / facesIn.x;
    if (fitted.any() && !heads[i].vertices.empty()) lit.push_back({&heads[i], width, fitted});
  }
  const LitPeople people = {lit, static_cast<int>(headsIn.x), static_cast<int>(headsIn.y),
                            gpu->settings.isPhoto ? mask : Mask()};
  return relight(gpu->session, picture, colors, people, target);
}

Status RelightEngine::process(const TextureView& input, const Framebuffer& target, const Framebuffer* second) {
  GLContext& gl = gpu->session.gl;
  const auto& [inputType, outputType, from, to, isPhoto] = gpu->settings;
  const TextureView& output = target.texture();
  const PictureSide source = sideOf(inputType, from), result = sideOf(outputType, to);
  const PictureSide painted(kInTexture, result.isYuv() ? TextureColors::kYUV : TextureColors::kRGB);
  PictureColors colors(source, painted);
  if (inputType == kYuv && chroma) {
    colors.chroma = chroma;
    colors.define("CHROMA", "ar");
  }
  // A shared buffer can't be read again, and nothing can be drawn from itself.
  LentFramebuffer own;
  if (to != kInTexture || input.id == output.id) {
    const bool hasHalfFloats = inputType == kHalfFloats || outputType == kHalfFloats;
    own = gl.fetchFramebuffer({.width = output.width,
                               .height = output.height,
                               .format = static_cast<GLenum>(hasHalfFloats ? GL_RGBA16F : GL_RGBA8)});
    if (!own) return own.status();
  }
  const Framebuffer& lit = own ? *own : target;
  // Must come before both steps below, which read its texture.
  KELO_RETURN_IF_ERROR(light(input, colors, lit));
  if (own) KELO_RETURN_IF_ERROR(convert(gl, lit.texture(), {painted, result}, target));
  if (second) KELO_RETURN_IF_ERROR(packNv21(gl, lit.texture(), painted.colors, *second));
  if (to == kInYuvBuffer) glFinish();  // others read the buffer without GL
  return {};
}

}  // namespace kelo
