/*
 * Makes textures with a single level of fixed storage and fills them from rows in memory. A table
 * links each format to the layout of its pixels in memory. Both constructors leave the new texture
 * bound to the active unit, and the upload expects no pixel unpack buffer, with which GL would
 * take the address for an offset.
 */
#include "gl_engines/framework/texture.h"

#include <algorithm>

namespace kelo {
namespace {

struct PixelKind {
  GLenum texture, pixels, samples;
  int bytes;  // of a pixel
};

constexpr PixelKind kKinds[] = {
    {GL_R8, GL_RED, GL_UNSIGNED_BYTE, 1},
    {GL_RG8, GL_RG, GL_UNSIGNED_BYTE, 2},
    {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, 4},
    {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, 8},
    {GL_R11F_G11F_B10F, GL_RGB, GL_FLOAT, 12},
    {GL_R16UI, GL_RED_INTEGER, GL_UNSIGNED_SHORT, 2},
    {GL_RG16UI, GL_RG_INTEGER, GL_UNSIGNED_SHORT, 4},
};

// The format has to be one of the table's, since the result of the search is used untested.
const PixelKind& kindOf(GLenum format) { return *std::ranges::find(kKinds, format, &PixelKind::texture); }

}  // namespace

Texture::Texture(int width, int height, GLenum format) : view_{0, width, height} {
  // GL can't filter whole numbers: with GL_LINEAR such a texture would count as incomplete.
  const bool isWhole = format == GL_R16UI || format == GL_RG16UI;
  glGenTextures(1, &view_.id);
  glBindTexture(GL_TEXTURE_2D, view_.id);
  for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
    glTexParameteri(GL_TEXTURE_2D, filter, isWhole ? GL_NEAREST : GL_LINEAR);
  for (const GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
    glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
  glTexStorage2D(GL_TEXTURE_2D, 1, format, width, height);
}

Texture::Texture(int width, GLenum format, const ConstPlane& rows) : Texture(width, rows.height, format) {
  const PixelKind& kind = kindOf(format);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  // GL counts row length in pixels: a pitch of 1280 bytes at 4 a pixel gives 320. A pitch of 1282
  // can't be expressed, so those rows go up one by one.
  if (rows.pitch % kind.bytes == 0) {
    glPixelStorei(GL_UNPACK_ROW_LENGTH, static_cast<GLint>(rows.pitch / kind.bytes));
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, rows.height, kind.pixels, kind.samples, rows.data);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
  } else {
    for (int y = 0; y < rows.height; ++y)
      glTexSubImage2D(GL_TEXTURE_2D, 0, 0, y, width, 1, kind.pixels, kind.samples, rows.row(y));
  }
  glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
}

Texture::~Texture() {
  // A texture that was moved from has 0 here.
  if (view_.id) glDeleteTextures(1, &view_.id);
}

}  // namespace kelo
