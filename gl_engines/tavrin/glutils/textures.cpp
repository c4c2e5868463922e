/*
 * Creates textures and fills them from bytes whose rows may have gaps. Each creating function
 * starts with newTexture, which leaves the new texture bound, then gives it storage and unbinds
 * it. Pixels of two dimensions go through fill, which changes how GL unpacks rows and sets the
 * defaults again afterwards, since that state belongs to the context and other uploads rely on it.
 */
#include <GLES3/gl31.h>

#include <GLES2/gl2ext.h>

#include <algorithm>
#include <iterator>

#include "gl_engines/framework/checks.h"
#include "gl_engines/tavrin/tavrin_log.h"
#include "kelo/tavrin_glutils.h"

using namespace kelo;

namespace {

struct PixelKind {
  GLenum format;
  int bytes;
};
constexpr PixelKind kKinds[] = {{GL_RGB, 3}, {GL_RGBA, 4}, {GL_LUMINANCE, 1}, {GL_LUMINANCE_ALPHA, 2}};

// Null for a format that isn't in the table.
const PixelKind* kindOf(GLenum format) {
  const auto* kind = std::ranges::find(kKinds, format, &PixelKind::format);
  return kind == std::end(kKinds) ? nullptr : kind;
}

GLuint newTexture(GLenum target) {
  GLuint texture = 0;
  glGenTextures(1, &texture);
  glBindTexture(target, texture);
  // GL's default for shrinking wants mipmaps. With level 0 alone, the texture would be incomplete
  // and couldn't be sampled.
  for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(target, filter, GL_LINEAR);
  for (const GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(target, wrap, GL_CLAMP_TO_EDGE);
  return texture;
}

// Into the texture that is bound. A stride of 0 means rows without gaps.
void fill(const PixelKind& kind, const uint8_t* pixels, int width, int height, int stride) {
  // By default rows begin at multiples of 4 bytes, so 5 RGB pixels, which take 15 bytes, would be
  // read as 16.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  // OpenGL counts strides in pixels; rows that end within one go up one by one.
  const int rows = stride % kind.bytes == 0 ? height : 1;
  // With RGB, a stride of 18 gives a row length of 6 and one upload. A stride of 16 goes row by
  // row, where the rounded length has no effect and the pointer steps by the true stride. A length
  // of 0 means the width.
  glPixelStorei(GL_UNPACK_ROW_LENGTH, stride / kind.bytes);
  for (int y = 0; y < height; y += rows)
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, y, width, rows, kind.format, GL_UNSIGNED_BYTE, pixels + int64_t{stride} * y);
  glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
}

}  // namespace

namespace tavrin {

// Without pixels, the storage is left undefined. An unknown format is logged, and the texture that
// comes back has no storage.
uint32_t TavrinGlutils::createTexture2D(const uint8_t* pixels, int width, int height, uint32_t format, int stride) {
  const GLuint texture = newTexture(GL_TEXTURE_2D);
  if (const PixelKind* kind = kindOf(format)) {
    glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(format), width, height, 0, format, GL_UNSIGNED_BYTE, nullptr);
    if (pixels) fill(*kind, pixels, width, height, stride);
    checkGL(tavrinLog, __func__);
  } else {
    tavrinLog.error("Fail to TavrinGlutils::createTexture2D : wrong type");
  }
  glBindTexture(GL_TEXTURE_2D, 0);
  return texture;
}

uint32_t TavrinGlutils::createTexture2D(int width, int height, uint32_t internalFormat) {
  const GLuint texture = newTexture(GL_TEXTURE_2D);
  // The sized half-float format needs a separate format and type. Others serve as both internal
  // format and format, so they have to be unsized, like GL_RGBA.
  const bool isHalfFloat = internalFormat == GL_RGBA16F;
  glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(internalFormat), width, height, 0,
               isHalfFloat ? GL_RGBA : internalFormat, isHalfFloat ? GL_HALF_FLOAT : GL_UNSIGNED_BYTE, nullptr);
  glBindTexture(GL_TEXTURE_2D, 0);
  return texture;
}

void TavrinGlutils::createTexture2DMulti(uint32_t* textures, int count, int width, int height,
                                         uint32_t internalFormat) {
  for (int i = 0; i < count; ++i) textures[i] = createTexture2D(width, height, internalFormat);
  checkGL(tavrinLog, __func__);
}

// The texture needs storage of at least this size already, since fill replaces its pixels from the
// corner on. It stays bound afterwards.
void TavrinGlutils::updateTexture2D(uint32_t texture, const uint8_t* pixels, int width, int height, uint32_t format,
                                    int stride) {
  const PixelKind* kind = kindOf(format);
  if (!kind) {
    tavrinLog.error("Fail to TavrinGlutils::updateTexture2D : wrong type");
    return;
  }
  glBindTexture(GL_TEXTURE_2D, texture);
  fill(*kind, pixels, width, height, stride);
  checkGL(tavrinLog, __func__);
}

// Slices follow each other without gaps between rows or slices, since no stride can be given.
uint32_t TavrinGlutils::createTexture3D(const uint8_t* pixels, int width, int height, int depth, uint32_t format) {
  const GLuint texture = newTexture(GL_TEXTURE_3D);
  if (format == GL_RGB || format == GL_RGBA) {
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage3D(GL_TEXTURE_3D, 0, static_cast<GLint>(format), width, height, depth, 0, format, GL_UNSIGNED_BYTE,
                 pixels);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    checkGL(tavrinLog, __func__);
  } else {
    tavrinLog.error("Fail to TavrinGlutils::createTexture3D : wrong type");
  }
  glBindTexture(GL_TEXTURE_3D, 0);
  return texture;
}

}  // namespace tavrin
