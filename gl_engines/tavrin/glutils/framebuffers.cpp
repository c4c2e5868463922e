/*
 * Makes framebuffers around textures or renderbuffers, attaches other textures to them, copies
 * between them and reads their pixels back. Creation goes through newFramebuffer, which hands out
 * a complete framebuffer or deletes it and gives 0; reading goes through one function that fetches
 * RGBA bytes. Both put back the framebuffer that was bound before, so callers can use them in the
 * middle of drawing, whereas blitFramebuffer leaves framebuffer 0 bound. A GL context must be
 * current, and framebuffers, renderbuffers and pixel arrays that are returned belong to the
 * caller.
 */
#include <GLES3/gl31.h>

#include <GLES2/gl2ext.h>

#include <algorithm>
#include <new>

#include "gl_engines/framework/checks.h"
#include "gl_engines/tavrin/tavrin_log.h"
#include "kelo/tavrin_glutils.h"

using namespace kelo;

namespace {

// How many textures may join the first one. With it they fill the five attachments that
// drawIntoAll lists; for multisampled framebuffers it limits all color buffers together.
constexpr int kMostMore = 4;

// The framebuffer that is bound comes back when this goes.
class KeptBinding {
 public:
  // This asks for the framebuffer bound for drawing. The destructor binds it for drawing and
  // reading alike.
  KeptBinding() { glGetIntegerv(GL_FRAMEBUFFER_BINDING, &before_); }
  ~KeptBinding() { glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(before_)); }
  // A copy would bind the old framebuffer a second time, at some later moment.
  KeptBinding(const KeptBinding&) = delete;
  KeptBinding& operator=(const KeptBinding&) = delete;

 private:
  GLint before_ = 0;
};

bool isComplete() { return glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE; }

void logIncomplete(const char* function, GLuint fbo, GLuint texture, int width, int height) {
  tavrinLog.error("Error in %s: framebuffer is not complete! fbo = %d, texture = %d, size = {%d, %d} \n", function, fbo,
                  texture, width, height);
}

// A new framebuffer draws into attachment 0 alone, so without this the shader's further outputs
// would be lost. The setting belongs to the bound framebuffer; `count` may be 5 at most, the
// length of the list.
void drawIntoAll(int count) {
  constexpr GLenum kAll[] = {GL_COLOR_ATTACHMENT0, GL_COLOR_ATTACHMENT1, GL_COLOR_ATTACHMENT2, GL_COLOR_ATTACHMENT3,
                             GL_COLOR_ATTACHMENT4};
  glDrawBuffers(count, kAll);
}

// To the framebuffer that is bound.
bool attach(GLenum target, GLuint texture, const uint32_t* more, int count) {
  // Checked before anything is attached, as a fifth extra texture would make drawIntoAll read past
  // its list.
  if (count > kMostMore) return false;
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, target, texture, 0);
  // Without more textures the draw buffers stay as they are, which for a new framebuffer is
  // attachment 0.
  if (more && count > 0) {
    for (int i = 0; i < count; ++i)
      glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT1 + i, target, more[i], 0);
    // One more than `count`, for the texture at attachment 0: with 4 extra ones, 5 are drawn into.
    drawIntoAll(count + 1);
  }
  return isComplete();
}

// Deleted again unless `fill` says that it is complete.
template <class Fill>
GLuint newFramebuffer(Fill&& fill) {
  // Declared first so that it goes last: deleting a bound framebuffer binds 0, and after that the
  // earlier one comes back.
  const KeptBinding binding;
  GLuint fbo = 0;
  glGenFramebuffers(1, &fbo);
  glBindFramebuffer(GL_FRAMEBUFFER, fbo);
  // `fill` works on the bound framebuffer; it gets the name too, for its log.
  if (fill(fbo)) return fbo;
  glDeleteFramebuffers(1, &fbo);
  return 0;
}

// Changes a framebuffer that exists already. If it ends up incomplete, the new attachments stay on
// it and the result is false.
bool bindTextures(GLuint fbo, GLenum target, GLuint texture, const uint32_t* more, int count) {
  const KeptBinding binding;
  glBindFramebuffer(GL_FRAMEBUFFER, fbo);
  if (attach(target, texture, more, count)) return true;
  tavrinLog.error("Error in bindFramebuffer: framebuffer is not complete! \n");
  return false;
}

// Null where there is no memory, or no size.
uint8_t* newPixels(int width, int height) {
  // Checked before the casts, which would turn a negative size into a huge one.
  if (width < 1 || height < 1) return nullptr;
  // Four bytes for each pixel, multiplied as size_t so that int can't overflow. The parentheses at
  // the end set all to zero, so a read that fails leaves zeros and not chance bytes. Freed with
  // delete[].
  return new (std::nothrow) uint8_t[4 * static_cast<size_t>(width) * static_cast<size_t>(height)]();
}

// `pixels` needs room for 4 * width * height bytes. Rows of RGBA are multiples of 4 bytes, so the
// default pack alignment adds no padding. While a pixel pack buffer is bound, `pixels` is an
// offset into it.
void read(const char* function, void* pixels, GLuint fbo, int width, int height) {
  const KeptBinding binding;
  glBindFramebuffer(GL_FRAMEBUFFER, fbo);
  glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
  checkGL(tavrinLog, function);
}

}  // namespace

namespace tavrin {

// The size isn't used: attachments bring their own.
uint32_t TavrinGlutils::createFramebuffer(uint32_t texture, int, int, uint32_t* more, int count) {
  const GLuint fbo = newFramebuffer([&](GLuint) { return attach(GL_TEXTURE_2D, texture, more, count); });
  if (!fbo) tavrinLog.error("Error in createFramebuffer: framebuffer is not complete! \n");
  return fbo;
}

uint32_t TavrinGlutils::createFramebufferION(uint32_t texture, int width, int height, uint32_t* more, int count) {
  return newFramebuffer([&](GLuint fbo) {
    // An external texture needs its own target; `more` is attached with the same one.
    const bool isWhole = attach(GL_TEXTURE_EXTERNAL_OES, texture, more, count);
    if (!isWhole) logIncomplete("createFramebufferION", fbo, texture, width, height);
    return isWhole;
  });
}

uint32_t TavrinGlutils::createFramebufferWithRenderbuffer(uint32_t texture, int width, int height,
                                                          uint32_t& renderbuffer, uint32_t* more, int count) {
  // Made outside of the lambda, so that it can still be deleted when the framebuffer fails. On
  // success the caller has two things to delete.
  glGenRenderbuffers(1, &renderbuffer);
  const GLuint fbo = newFramebuffer([&](GLuint made) {
    glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer);
    // Depth and stencil share one buffer, which must be as large as the texture's drawn area.
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, width, height);
    glBindRenderbuffer(GL_RENDERBUFFER, 0);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, renderbuffer);
    const bool isWhole = attach(GL_TEXTURE_2D, texture, more, count);
    if (!isWhole) logIncomplete("createFramebuffer", made, texture, width, height);
    return isWhole;
  });
  if (!fbo) {
    glDeleteRenderbuffers(1, &renderbuffer);
    // Zero tells the caller that there is nothing left to delete.
    renderbuffer = 0;
  }
  return fbo;
}

uint32_t TavrinGlutils::createFramebufferMultiSample(int width, int height, int samples, uint32_t* colors, int count,
                                                     uint32_t* depth) {
  // Here `count` is all the color buffers, not those besides a first. Zero passes, which leaves
  // depth alone to be attached.
  if (!colors || count < 0 || count > kMostMore) {
    tavrinLog.error("Fail to %s, line:%d, input param is wrong, nNum = %d, renderbufferColorMS = %p", __func__,
                    __LINE__, count, static_cast<void*>(colors));
    return 0;
  }
  // Attaches to whatever framebuffer is bound, so it may run just inside the lambda below. Every
  // buffer gets the same number of samples; a framebuffer that mixes them isn't complete.
  const auto addBuffer = [=](GLuint buffer, GLenum format, GLenum attachment) {
    glBindRenderbuffer(GL_RENDERBUFFER, buffer);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, buffer);
  };
  glGenRenderbuffers(count, colors);
  // Without `depth` the framebuffer has neither depth nor stencil.
  if (depth) glGenRenderbuffers(1, depth);
  const GLuint fbo = newFramebuffer([&](GLuint made) {
    for (int i = 0; i < count; ++i) addBuffer(colors[i], GL_RGBA8, GL_COLOR_ATTACHMENT0 + i);
    drawIntoAll(count);
    if (depth) addBuffer(*depth, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
    glBindRenderbuffer(GL_RENDERBUFFER, 0);
    if (isComplete()) return true;
    tavrinLog.error(
        "Error in createFramebuffer: framebuffer is not complete! fbo = %d, rboDepth = %d, rboColor = %d, size = {%d, "
        "%d} \n",
        made, depth ? *depth : 0, count > 0 ? colors[0] : 0, width, height);
    return false;
  });
  if (!fbo) {
    // newFramebuffer has deleted the framebuffer by now; its buffers have to go separately, and
    // their names are zeroed in the caller's array.
    glDeleteRenderbuffers(count, colors);
    std::fill_n(colors, count, 0);
    if (depth) glDeleteRenderbuffers(1, depth), *depth = 0;
  }
  return fbo;
}

// Attaches textures to `fbo`, but doesn't leave it bound: the earlier framebuffer is back on
// return. Zero for either name is refused before GL is touched.
bool TavrinGlutils::bindFramebuffer(uint32_t fbo, uint32_t texture, uint32_t* more, int count) {
  if (fbo && texture) return bindTextures(fbo, GL_TEXTURE_2D, texture, more, count);
  tavrinLog.error("Error in bindFramebuffer: fbo = %d, texture = %d! \n", fbo, texture);
  return false;
}

bool TavrinGlutils::bindFramebufferION(uint32_t fbo, uint32_t texture, uint32_t* more, int count) {
  // Unlike above, texture 0 gets through; to GL that means detaching what was there.
  if (fbo) return bindTextures(fbo, GL_TEXTURE_EXTERNAL_OES, texture, more, count);
  tavrinLog.error("Error in bindFramebuffer: fbo = %d! \n", fbo);
  return false;
}

// Copies color, stretched by `filter` where the sizes differ, as from 8x8 to 4x4. A multisampled
// source is resolved on the way, for which GL wants equal sizes.
void TavrinGlutils::blitFramebuffer(SampleFramebuffer source, SampleFramebuffer destination, uint32_t filter) {
  glBindFramebuffer(GL_READ_FRAMEBUFFER, source.fbo);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, destination.fbo);
  glBlitFramebuffer(0, 0, source.nWidth, source.nHeight, 0, 0, destination.nWidth, destination.nHeight,
                    GL_COLOR_BUFFER_BIT, filter);
  checkGL(tavrinLog, __func__);
  // The earlier binding isn't kept here; who draws on must bind a framebuffer again.
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
}

// Format and type are ignored, so `pixels` must have room for RGBA whatever is asked for.
void TavrinGlutils::readFramebuffer(uint8_t* pixels, uint32_t fbo, int width, int height, uint32_t, uint32_t) {
  read(__func__, pixels, fbo, width, height);
}

// Null for an empty size or without memory; otherwise the caller frees it with delete[].
uint8_t* TavrinGlutils::readFramebuffer(uint32_t fbo, int width, int height, uint32_t, uint32_t) {
  uint8_t* pixels = newPixels(width, height);
  if (pixels) read(__func__, pixels, fbo, width, height);
  return pixels;
}

void TavrinGlutils::readFramebuffer(uint8_t* pixels, Framebuffer& framebuffer) {
  read(__func__, pixels, framebuffer.fbo, framebuffer.width, framebuffer.height);
}

uint8_t* TavrinGlutils::readFramebuffer(Framebuffer& framebuffer) {
  return readFramebuffer(framebuffer.fbo, framebuffer.width, framebuffer.height, GL_RGBA, GL_UNSIGNED_BYTE);
}

void TavrinGlutils::readFramebufferByPBO(uint32_t buffer, uint32_t fbo, int width, int height, uint32_t, uint32_t) {
  // While this is bound, the null below means offset 0 in the buffer, which must hold 4 * width *
  // height bytes. The caller gets the pixels by mapping it later.
  glBindBuffer(GL_PIXEL_PACK_BUFFER, buffer);
  read(__func__, nullptr, fbo, width, height);
  // Left bound, it would catch later reads that are meant for memory.
  glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
}

void TavrinGlutils::readTexture(uint8_t* pixels, SampleTexture& texture) {
  const GLuint fbo = createFramebuffer(texture.textureID, texture.nWidth, texture.nHeight, nullptr, 0);
  // `pixels` stays untouched then.
  if (!fbo) return;
  read(__func__, pixels, fbo, texture.nWidth, texture.nHeight);
  glDeleteFramebuffers(1, &fbo);
}

uint8_t* TavrinGlutils::readTexture(SampleTexture& texture, uint32_t, uint32_t) {
  uint8_t* pixels = newPixels(texture.nWidth, texture.nHeight);
  // If the texture can't be attached, the result is an image of zeros, not null.
  if (pixels) readTexture(pixels, texture);
  return pixels;
}

uint8_t* TavrinGlutils::readTextureOES(SampleTexture& texture) {
  const GLuint fbo = createFramebufferION(texture.textureID, texture.nWidth, texture.nHeight, nullptr, 0);
  // Here, in contrast, a texture that can't be attached gives null.
  if (!fbo) return nullptr;
  uint8_t* pixels = readFramebuffer(fbo, texture.nWidth, texture.nHeight, GL_RGBA, GL_UNSIGNED_BYTE);
  glDeleteFramebuffers(1, &fbo);
  return pixels;
}

uint32_t TavrinGlutils::readTextureToCvMatAndSave(uint32_t texture, int width, int height, const char*) {
  return createFramebuffer(texture, width, height, nullptr, 0);
}

uint32_t TavrinGlutils::readTextureToCvMatAndSave(SampleTexture texture, const char*) {
  return createFramebuffer(texture.textureID, texture.nWidth, texture.nHeight, nullptr, 0);
}

void TavrinGlutils::readFramebufferToCvMat(uint32_t, int, int) {}
void TavrinGlutils::readFramebufferToCvMatAndSave(uint32_t, int, int, const char*, const char*) {}
void TavrinGlutils::readFramebufferToCvMatAndSave(SampleFramebuffer&, const char*, const char*) {}
void TavrinGlutils::readFramebufferToCvMatAndSave(Framebuffer*, const char*, const char*) {}
void TavrinGlutils::readFramebufferNV21ToCvMatAndSave(uint32_t, int, int, const char*, const char*) {}
uint8_t* TavrinGlutils::createRGBADataByFile(const char*, int*, int*, int*) { return nullptr; }
uint32_t TavrinGlutils::createTextureByFile(const char*, int*, int*) { return 0; }
uint32_t TavrinGlutils::createTexture3DByFile(const char*, int*, int*) { return 0; }
SampleTexture TavrinGlutils::createTextureByFile(const char*) { return {}; }

}  // namespace tavrin
