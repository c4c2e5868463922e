/*
 * Turns a choice of picture places and colour orders into #define and #extension lines, and draws
 * with the shaders that these lines adapt. Each combination has its own text and thus its own
 * program in GLContext, made on first use.
 */
#include "gl_engines/framework/picture_colors.h"

namespace kelo {
namespace {

constexpr char kConvert[] =
#include "../framework/shaders/picture.glsl.inc"
#include "shaders/convert.frag.inc"
    ;
constexpr char kPackNv21[] =
#include "../framework/shaders/picture.glsl.inc"
#include "shaders/pack_nv21.frag.inc"
    ;

}  // namespace

// From an RGB texture to a shared buffer, for example, to.colors is kYVU. That asks for both
// extensions and defines YUV_BUFFER, CONVERT as yuvOf and WRITTEN as rbg, which swaps the last two
// values.
PictureColors::PictureColors(const PictureSide& from, const PictureSide& to) : readsYuv(from.isYuv()) {
  const bool isWrittenToBuffer = to.location == kInYuvBuffer;
  if (from.location != kInTexture || isWrittenToBuffer)
    extensions += "#extension GL_OES_EGL_image_external_essl3 : require\n";
  if (from.location != kInTexture) define("EXTERNAL");
  if (from.location == kInYuvBuffer || isWrittenToBuffer) extensions += "#extension GL_EXT_YUV_target : require\n";
  if (from.location == kInExternalTexture) define("SAMPLER", "samplerExternalOES");
  // This sampler hands out the stored YUV as it is, while samplerExternalOES gives RGB.
  if (from.location == kInYuvBuffer) define("SAMPLER", "__samplerExternal2DY2YEXT");
  if (isWrittenToBuffer) define("YUV_BUFFER");

  if (from.colors == TextureColors::kYVU) define("READ", "rbg");
  if (from.isYuv()) define("READ_SMALL", "rbg");  // these hold V before U, whatever the picture does
  if (from.isYuv() != to.isYuv()) define("CONVERT", from.isYuv() ? "rgbOf" : "yuvOf");
  if (to.colors == TextureColors::kYVU) define("WRITTEN", "rbg");
}

Status convert(GLContext& gl, const TextureView& picture, const PictureColors& colors, const Framebuffer& target) {
  GLProgram* convert = gl.fetchGLProgram({kQuadVertexShader, kConvert, colors.defines, colors.extensions});
  if (!convert) return Cause::kFailed;
  convert->use();
  convert->set("picture", picture);
  target.bind();
  gl.drawQuad();
  return gl.status("copy");
}

Status packNv21(GLContext& gl, const TextureView& picture, TextureColors colors, const Framebuffer& target) {
  // Both sides are textures, so there are no extensions to pass on.
  const PictureColors asYuv({kInTexture, colors}, {kInTexture, TextureColors::kYUV});
  GLProgram* pack = gl.fetchGLProgram({kQuadVertexShader, kPackNv21, asYuv.defines});
  if (!pack || !picture) return Cause::kFailed;
  pack->use();
  pack->set("picture", picture);
  // A picture 640 wide has 640 bytes of luma in a row, or 160 pixels of four, and as many for a
  // row of chroma: the target is 320 wide.
  pack->set("targetSize", sizeOf(target.texture()));
  target.bind();
  gl.drawQuad();
  return gl.status("packNv21");
}

}  // namespace kelo
