#include "fenx/beauty/frame_texture.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"

namespace kelo {
namespace {

constexpr EngineLog frameLog("OQE_FENX");

constexpr char kFrameIn[] =
#include "shaders/frame.glsl.inc"
#include "shaders/frame_in.frag.inc"
    ;
constexpr char kFrameOut[] =
#include "shaders/frame.glsl.inc"
#include "shaders/frame_out.frag.inc"
    ;

constexpr int kBytesOfTexel = 4;

bool hasTenBits(const VImage& frame) { return frame.u32PixelArrayFormat == kPixelP010; }

void copyRows(const ConstPlane& from, const Plane& to) {
  for (int y = 0; y < to.height; ++y) std::memcpy(to.row(y), from.row(y), static_cast<size_t>(to.width));
}

void logEglError(EGLint error) {
  constexpr const char* kNames[] = {"EGL_SUCCESS",       "EGL_NOT_INITIALIZED",     "EGL_BAD_ACCESS",
                                    "EGL_BAD_ALLOC",     "EGL_BAD_ATTRIBUTE",       "EGL_BAD_CONFIG",
                                    "EGL_BAD_CONTEXT",   "EGL_BAD_CURRENT_SURFACE", "EGL_BAD_DISPLAY",
                                    "EGL_BAD_MATCH",     "EGL_BAD_NATIVE_PIXMAP",   "EGL_BAD_NATIVE_WINDOW",
                                    "EGL_BAD_PARAMETER", "EGL_BAD_SURFACE",         "EGL_CONTEXT_LOST"};
  if (error >= EGL_SUCCESS && error <= EGL_CONTEXT_LOST)
    FENX_LOG(Error, "CheckRGLStatus (%s)", kNames[error - EGL_SUCCESS]);
  else
    FENX_LOG(Error, "CheckEGLStatus (0x%x)", error);
}

}  // namespace

Status FrameTexture::start(const VImage& frame) {
  if (frame.i32Width < 2 || frame.i32Height < 2) return Cause::kUnsupported;  // without chroma
  offscreen_.emplace();
  if (const Status status = offscreen_->create(); !status.ok()) {
    logEglError(offscreen_->error());
    FENX_LOG(Error, "%s", offscreen_->failure());
    return status;
  }
  const auto [major, minor] = offscreen_->version();
  FENX_LOG(Debug, "eglInitialize OK, EGL version %d.%d", major, minor);
  gl_.emplace(frameLog);
  hasFloats_ = hasTenBits(frame);
  const std::string defines = hasFloats_ ? "#define TEN_BITS\n" : "";
  in_ = gl_->fetchGLProgram({kQuadVertexShader, kFrameIn, defines});
  out_ = gl_->fetchGLProgram({kQuadVertexShader, kFrameOut, defines});
  if (!in_ || !out_) return Cause::kFailed;
  for (Framebuffer& framebuffer : framebuffers_)
    KELO_RETURN_IF_ERROR(framebuffer.create({.width = frame.i32Width,
                                             .height = frame.i32Height,
                                             .format = static_cast<GLenum>(hasFloats_ ? GL_RGBA16F : GL_RGBA8)}));
  return gl_->status("start");
}

Status FrameTexture::load(const VImage& frame) {
  const fenx::ScopeTrace trace(fenx::kTraceKey, "YUV_TO_RGBA");
  if (!offscreen_) started_ = start(frame);
  KELO_RETURN_IF_ERROR(started_);
  luma_ = Texture(frame.i32Width, hasTenBits(frame) ? GL_R16UI : GL_R8, plane(frame));
  chroma_ = Texture(frame.i32Width / 2, hasTenBits(frame) ? GL_RG16UI : GL_RG8, plane(frame, 1));
  in_->use();
  in_->set("luma", luma_);
  in_->set("chroma", chroma_);
  picture().bind();
  gl_->drawQuad();
  return gl_->status("load");
}

Status FrameTexture::store(const VImage& frame) {
  const fenx::ScopeTrace trace(fenx::kTraceKey, "RGBA_TO_YUV");
  (void)gl_->status("paint");  // what went wrong there doesn't hinder the way back
  const Plane luma = plane(frame), chroma = plane(frame, 1);
  const int texels = (luma.width + kBytesOfTexel - 1) / kBytesOfTexel, rows = luma.height + chroma.height;
  // Both planes in turn: together they would be higher than the frame, which may be as high as textures can be.
  const LentFramebuffer packed = gl_->fetchFramebuffer({.width = texels, .height = luma.height});
  if (!packed) return Cause::kFailed;
  FenxImage bytes;
  KELO_RETURN_IF_ERROR(bytes.create(&allocator_, texels * kBytesOfTexel, rows, kPixelGray));

  out_->use();
  out_->set("luma", luma_);
  out_->set("chroma", chroma_);
  out_->set("picture", picture().texture());
  // How far a texture's samples may lie beside: half a step of bytes; half floats may also be cut off.
  out_->set("tolerance", hasTenBits(frame) ? 1.02f / 2048 : 0.51f / 255);
  packed->bind();
  glPixelStorei(GL_PACK_ROW_LENGTH, static_cast<GLint>(bytes->stride[0]) / kBytesOfTexel);
  for (const auto& [top, height] : {std::pair(0, luma.height), std::pair(luma.height, chroma.height)}) {
    out_->set("top", top);
    glViewport(0, 0, texels, height);
    gl_->drawQuad();
    glReadPixels(0, 0, texels, height, GL_RGBA, GL_UNSIGNED_BYTE, bytes->data[0] + int64_t{bytes->stride[0]} * top);
  }
  glPixelStorei(GL_PACK_ROW_LENGTH, 0);
  KELO_RETURN_IF_ERROR(gl_->status("store"));

  const ConstPlane read = bytes.samples();
  copyRows(read.rows(0, luma.height), luma);
  copyRows(read.rows(luma.height, rows), chroma);
  return {};
}

}  // namespace kelo
