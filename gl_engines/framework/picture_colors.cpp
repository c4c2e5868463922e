#include "gl_engines/framework/picture_colors.h"

namespace kelo {
namespace {

constexpr char kPackNv21[] =
#include "shaders/pack_nv21.frag.inc"
    ;

}  // namespace

PictureColors::PictureColors(int32_t from, int32_t to) {
  if (from != kInTexture || to == kInYuvBuffer) extensions += "#extension GL_OES_EGL_image_external_essl3 : require\n";
  if (from != kInTexture) define("EXTERNAL");
  if (from == kInYuvBuffer || to == kInYuvBuffer) extensions += "#extension GL_EXT_YUV_target : require\n";
  if (from == kInExternalTexture) define("SAMPLER", "samplerExternalOES");
  if (from == kInYuvBuffer) define("SAMPLER", "__samplerExternal2DY2YEXT");
  if (to == kInYuvBuffer) define("YUV_BUFFER");
}

Status packNv21(GLContext& gl, const TextureView& picture, TextureColors colors, const Framebuffer& target) {
  constexpr const char* kDefines[] = {"", "#define YVU\n", "#define YUV\n"};
  GLProgram* pack = gl.fetchGLProgram({kQuadVertexShader, kPackNv21, kDefines[static_cast<int>(colors)]});
  if (!pack || !picture) return Cause::kFailed;
  pack->use();
  pack->set("picture", picture);
  pack->set("targetSize", sizeOf(target.texture()));
  target.bind();
  gl.drawQuad();
  return gl.status("packNv21");
}

}  // namespace kelo
