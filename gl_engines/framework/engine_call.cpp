/*
 * Translates the textures and framebuffers of a call into the engine's own types. Where a picture
 * lies decides its texture target, since shared YUV buffers and camera pictures can be bound only
 * as external textures.
 */
#include "gl_engines/framework/engine_call.h"

namespace kelo {
namespace {

Status openTarget(const GLFramebufferArg& given, int32_t location, Framebuffer& target) {
  const GLenum kind = location == kInYuvBuffer ? GL_TEXTURE_EXTERNAL_OES : GL_TEXTURE_2D;
  return target.borrow(given.fbo, {given.textureID, given.width, given.height, kind});
}

}  // namespace

Status FrameTargets::open(const GLFramebufferArg& givenOutput, int32_t location, const GLFramebufferArg& givenSecond) {
  KELO_RETURN_IF_ERROR(openTarget(givenOutput, location, output));
  // The second target is an ordinary texture wherever the output lies. If none is given, the one
  // from an earlier frame stays open, so drawFrame() passes null instead.
  return givenSecond.fbo ? openTarget(givenSecond, kInTexture, second) : Status();
}

TextureView inputOf(const GLTextureArg& given, int32_t location) {
  const bool isExternal = location == kInYuvBuffer || location == kInExternalTexture;
  const GLenum kind = isExternal ? GL_TEXTURE_EXTERNAL_OES : GL_TEXTURE_2D;
  return {given.textureID, given.width, given.height, kind};
}

}  // namespace kelo
