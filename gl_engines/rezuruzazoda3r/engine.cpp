#include "gl_engines/rezuruzazoda3r/engine.h"

#include <algorithm>
#include <cmath>

#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

constexpr char kConvert[] =
#include "../framework/shaders/picture.glsl.inc"
#include "shaders/convert.frag.inc"
    ;

constexpr uint32_t kYuv = 1;  // an image type

Status convert(GLContext& gl, const TextureView& picture, const PictureColors& colors, const Framebuffer& target) {
  GLProgram* convert = gl.fetchGLProgram({kQuadVertexShader, kConvert, colors.defines, colors.extensions});
  if (!convert) return Cause::kFailed;
  convert->use();
  convert->set("picture", picture);
  convert->set("externalSize", sizeOf(picture));
  if (colors.chroma) convert->set("chroma", colors.chroma);
  target.bind();
  gl.drawQuad();
  return gl.status("convert");
}

// In the pixels of another picture.
Face scaled(Face face, PointF from, const ConstPlane& to) {
  const PointF factor = {static_cast<float>(to.width) / from.x, static_cast<float>(to.height) / from.y};
  for (OutlinePoint& point : face.points)
    point = {saturate<int>(static_cast<float>(point.x) * factor.x),
             saturate<int>(static_cast<float>(point.y) * factor.y)};
  return face;
}

}  // namespace

Status RelightEngine::light(const TextureView& picture, const Framebuffer& target) {
  const Mask mask = {.samples = skin, .subject = static_cast<uint8_t>(maskType == 1 ? 255 : 0)};
  std::vector<LitHead> lit;
  for (size_t i = 0; i < std::min(faces.size(), heads.size()); ++i) {
    const Face face = luma.data ? scaled(faces[i], facesIn, luma) : faces[i];
    const LightLevels fitted = fitLight(levels[i], face, luma, mask);
    const float width = static_cast<float>(widthOf(boxOf(faces[i].outline()))) * headsIn.x / facesIn.x;
    if (fitted.any() && !heads[i].vertices.empty()) lit.push_back({&heads[i], width, fitted});
  }
  const LitPeople people = {lit, static_cast<int>(headsIn.x), static_cast<int>(headsIn.y),
                            gpu->settings.frameType == 0 ? mask : Mask()};
  return relight(gpu->gl, picture, people, target);
}

Status RelightEngine::process(const TextureView& input, const Framebuffer& target, const Framebuffer* second) {
  const auto& [inputType, outputType, from, to, frameType] = gpu->settings;
  const TextureView& size = target.texture();
  const FramebufferKind kind = {.width = size.width,
                                .height = size.height,
                                .format = static_cast<GLenum>(gpu->settings.hasHalfFloats() ? GL_RGBA16F : GL_RGBA8)};
  TextureView picture = input;
  LentFramebuffer converted, lit;
  const bool isFit = input.id != size.id && input.width == size.width && input.height == size.height;
  if (!isFit || inputType == kYuv || from != kInTexture) {
    PictureColors colors(static_cast<int32_t>(from), kInTexture);
    if (inputType == kYuv || from == kInYuvBuffer) colors.define("CONVERT", "rgbOf");
    if (inputType == kYuv && chroma) {
      colors.chroma = chroma;
      colors.define("CHROMA", "ar");
    }
    converted = gpu->gl.fetchFramebuffer(kind);
    if (!converted) return Cause::kFailed;
    KELO_RETURN_IF_ERROR(convert(gpu->gl, input, colors, *converted));
    picture = converted->texture();
  }
  if (outputType == kYuv || to != kInTexture) {
    PictureColors colors(kInTexture, static_cast<int32_t>(to));
    colors.define("CONVERT", "yuvOf");
    if (outputType == kYuv && to == kInYuvBuffer) colors.define("WRITTEN", "rbg");
    lit = gpu->gl.fetchFramebuffer(kind);
    if (!lit) return Cause::kFailed;
    KELO_RETURN_IF_ERROR(light(picture, *lit));
    KELO_RETURN_IF_ERROR(convert(gpu->gl, lit->texture(), colors, target));
  } else {
    KELO_RETURN_IF_ERROR(light(picture, target));
  }
  if (second) KELO_RETURN_IF_ERROR(packNv21(gpu->gl, lit ? lit->texture() : size, TextureColors::kRGB, *second));
  if (to == kInYuvBuffer) glFinish();  // others read the buffer without GL
  return {};
}

}  // namespace kelo
