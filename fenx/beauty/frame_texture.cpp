/*
 * Turns a YUV frame of two planes into an RGBA picture on the graphics processor, and the painted
 * picture back into YUV. The first load creates the GL context and what hangs on it. Its outcome
 * stays in started_, so a failed start is reported again by later loads and not repeated. On the
 * way back, store tries a buffer shared through a library loaded at run time, and otherwise draws
 * packed bytes and reads them with glReadPixels. Both ways use the same shader, which gets the
 * planes from load beside the picture, and write to the caller's frame only once nothing more can
 * fail.
 */
#include "fenx/beauty/frame_texture.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>

#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "gl_engines/framework/checks.h"
#include "imagelib/base/exception_guard.h"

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

// The line break ends the directive, so that useOut can append the target's own defines behind it.
std::string definesOf(bool hasTenBits) { return hasTenBits ? "#define TEN_BITS\n" : ""; }

// Widths count bytes. The size is that of the target, so the source needs at least as many rows
// and bytes, and padding at the end of its rows is dropped.
void copyRows(const ConstPlane& from, const Plane& to) {
  for (int y = 0; y < to.height; ++y) std::memcpy(to.row(y), from.row(y), static_cast<size_t>(to.width));
}

void logEglError(EGLint error) {
  // In the order of the codes, which have no gaps from 0x3000 to 0x300E, so the distance from
  // EGL_SUCCESS is the index: 0x3003 gives EGL_BAD_ALLOC. A name out of place would shift those
  // behind it.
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
  GLuint ownVertexArray = 0;  // goes with the context, whose first one belongs to libraries that draw here
  glGenVertexArrays(1, &ownVertexArray);
  glBindVertexArray(ownVertexArray);
  gl_.emplace(frameLog);
  // The first frame settles the shader variant and the size of both framebuffers. load doesn't
  // make them anew, so later frames must have the same size and depth.
  hasFloats_ = hasTenBits(frame);
  in_ = gl_->fetchGLProgram({kQuadVertexShader, kFrameIn, definesOf(hasFloats_)});
  if (!in_) return Cause::kFailed;
  for (Framebuffer& framebuffer : framebuffers_)
    KELO_RETURN_IF_ERROR(framebuffer.create({.width = frame.i32Width,
                                             .height = frame.i32Height,
                                             .format = static_cast<GLenum>(hasFloats_ ? GL_RGBA16F : GL_RGBA8)}));
  // A phone without this library is no failed start: store asks whether it is complete and copies
  // through the driver if not.
  memShare_ = MemShareSymbol("libozk_mem_share.so");
  (void)isComplete(memShare_);
  return gl_->status("start");
}

Status FrameTexture::load(const VImage& frame) {
  const fenx::ScopeTrace trace(fenx::kTraceKey, "YUV_TO_RGBA");
  // offscreen_ is filled before the context is created, so even a start that fails there isn't
  // tried again. Only a frame that is too small leaves it empty.
  if (!offscreen_) started_ = start(frame);
  KELO_RETURN_IF_ERROR(started_);
  luma_ = Texture(frame.i32Width, hasTenBits(frame) ? GL_R16UI : GL_R8, plane(frame));
  // One texel holds a pair of chroma samples, so a frame 46 pixels wide has 23 of them in a row.
  chroma_ = Texture(frame.i32Width / 2, hasTenBits(frame) ? GL_RG16UI : GL_RG8, plane(frame, 1));
  in_->use();
  in_->set("luma", luma_);
  in_->set("chroma", chroma_);
  picture().bind();
  gl_->drawQuad();
  return gl_->status("load");
}

Status FrameTexture::copyToNext() const {
  forgetErrors();
  kelo::copy(picture(), picture().whole(), next(), next().whole());
  return gl_->status("copyToNext");
}

GLProgram* FrameTexture::useOut(const PictureColors& target) {
  const std::string defines = definesOf(hasFloats_) + target.defines;
  GLProgram* const out = gl_->fetchGLProgram({kQuadVertexShader, kFrameOut, defines, target.extensions});
  if (!out) return nullptr;
  out->use();
  out->set("luma", luma_);
  out->set("chroma", chroma_);
  out->set("picture", picture().texture());
  // How far a texture's samples may lie beside: half a step of bytes; half floats may also be cut off.
  out->set("tolerance", hasFloats_ ? 1.02f / 2048 : 0.51f / 255);
  return out;
}

Status FrameTexture::store(const VImage& frame) {
  // Errors left by whoever painted would otherwise make the checks in share or copy fail, and good
  // pixels would be lost.
  forgetErrors();
  const bool isShared = memShare_.complete() && guarded([&] { return share(frame); }).ok();
  forgetErrors();  // nor those that the library left
  return isShared ? Status() : copy(frame);
}

Status FrameTexture::RGBA2OutputType(const TextureView& buffer) {
  const fenx::ScopeTrace trace(fenx::kTraceKey, "RGBA_TO_OES_YUV");
  Framebuffer target;
  KELO_RETURN_IF_ERROR(target.attach(buffer));
  if (!useOut({kInTexture, kInYuvBuffer})) return Cause::kFailed;
  target.bind();
  gl_->drawQuad();
  return gl_->status("RGBA2OutputType");
}

Status FrameTexture::share(const VImage& frame) {
  if (!hasExtension("GL_EXT_YUV_target")) {
    FENX_LOG(Warning, "RGBA2OutputType: GL_EXT_YUV_target not supported, cannot output YUV to OES texture");
    return Cause::kUnsupported;
  }
  const int width = frame.i32Width, height = frame.i32Height;
  const uint32_t format = frame.u32PixelArrayFormat;
  // Owns the buffer, so that each early return below destroys it.
  std::unique_ptr<void, decltype(memShare_.ozkMemShareDestroy)> buffer(
      memShare_.ozkMemShareCreate(width, height, format), memShare_.ozkMemShareDestroy);
  if (!buffer) {
    FENX_LOG(Warning, "memShareHandle == nullptr");
    return Cause::kFailed;
  }
  const int32_t texture = memShare_.ozkMemShareGetTextureID(buffer.get());
  FENX_LOG(Debug, "oes texture = %d", texture);
  // A negative name such as -1 would become a huge one in the cast. Zero names no texture.
  const TextureView view = {static_cast<GLuint>(std::max(texture, 0)), width, height, GL_TEXTURE_EXTERNAL_OES};
  if (const Status status = RGBA2OutputType(view); !status.ok()) {
    FENX_LOG(Error, "RGBA2OutputType failed ret = %d", fenxResultOf(status));
    return status;
  }

  const fenx::ScopeTrace trace(fenx::kTraceKey, "glFinish");
  glFinish();          // the library reads without GL
  ImageBuffer shared;  // so that a failure spoils nothing
  KELO_RETURN_IF_ERROR(shared.create(&allocator_, width, height, format));
  if (const int32_t result = memShare_.ozkMemShareGetData(buffer.get(), &*shared)) {
    FENX_LOG(Error, "ozkMemShareGetData failed ret = %d", result);
    return Status::ofLibrary(result);
  }
  buffer.reset();
  KELO_RETURN_IF_ERROR(gl_->status("share"));  // the library may fail there without a word
  copyPlanes(*shared, frame);
  return {};
}

Status FrameTexture::copy(const VImage& frame) {
  const fenx::ScopeTrace trace(fenx::kTraceKey, "RGBA_TO_YUV");
  const Plane luma = plane(frame), chroma = plane(frame, 1);
  // Each RGBA texel carries four bytes of a plane, rounded up: 46 bytes take 12 texels, of which
  // the last two bytes are padding. With 34 rows of luma and 17 of chroma the buffer has 51 rows.
  const int texels = (luma.width + kBytesOfTexel - 1) / kBytesOfTexel, rows = luma.height + chroma.height;
  // Both planes in turn: together they would be higher than the frame, which may be as high as textures can be.
  const LentFramebuffer packed = gl_->fetchFramebuffer({.width = texels, .height = luma.height});
  if (!packed) return packed.status();
  ImageBuffer bytes;
  KELO_RETURN_IF_ERROR(bytes.create(&allocator_, texels * kBytesOfTexel, rows, kPixelGray));

  GLProgram* const out = useOut({});
  if (!out) return Cause::kFailed;
  packed->bind();
  // GL counts this length in pixels, so a pitch of 64 bytes is 16. It belongs to the context and
  // is set back below, or later reads would be spaced by it too.
  glPixelStorei(GL_PACK_ROW_LENGTH, bytes->pi32Pitch[0] / kBytesOfTexel);
  // Chroma is drawn over luma in the same framebuffer, so each plane has to be read before the
  // next draw. "top" is the plane's first row in the buffer, both for the shader and for the read.
  for (const auto& [top, height] : {std::pair(0, luma.height), std::pair(luma.height, chroma.height)}) {
    out->set("top", top);
    glViewport(0, 0, texels, height);
    gl_->drawQuad();
    glReadPixels(0, 0, texels, height, GL_RGBA, GL_UNSIGNED_BYTE, plane(*bytes).row(top));
  }
  glPixelStorei(GL_PACK_ROW_LENGTH, 0);
  KELO_RETURN_IF_ERROR(gl_->status("store"));

  const ConstPlane read = plane(*bytes);
  copyRows(read.rows(0, luma.height), luma);
  copyRows(read.rows(luma.height, rows), chroma);
  return {};
}

}  // namespace kelo
