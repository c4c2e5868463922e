#include "phone/ozk_mem_share.h"

#include <memory>
#include <vector>

#include "gl_engines/framework/framebuffer.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/plane.h"
#include "standins/calls/calls.h"

using namespace kelo;

namespace {

// An ordinary texture with luma, V and U of each pixel as its red, green and blue.
struct Buffer : standins::Living {
  Framebuffer framebuffer;
  bool hasTenBits = false;
};

std::vector<uint32_t> texelsOf(const Buffer& buffer) {
  const auto& [id, width, height, target] = buffer.framebuffer.texture();
  // Both texture formats take four bytes per pixel, so one uint32_t holds a texel of either kind.
  std::vector<uint32_t> texels(static_cast<size_t>(width) * static_cast<size_t>(height));
  buffer.framebuffer.bind();
  glReadPixels(0, 0, width, height, GL_RGBA, buffer.hasTenBits ? GL_UNSIGNED_INT_2_10_10_10_REV : GL_UNSIGNED_BYTE,
               texels.data());
  return texels;
}

// 2 x 2 pixels have the chroma of their first one.
void writeNv21(const std::vector<uint32_t>& texels, const VImage& nv21) {
  const Plane luma = plane(nv21), chroma = plane(nv21, 1);
  // Rows of texels are found by the width of the picture, which therefore has to be that of the
  // texture.
  const auto texelAt = [&](int x, int y) { return texels[static_cast<size_t>(y) * luma.width + x]; };
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) luma.row(y)[x] = static_cast<uint8_t>(texelAt(x, y));
  for (int y = 0; y < chroma.height; ++y)
    for (int x = 0; x < chroma.width; ++x)
      chroma.row(y)[x] = static_cast<uint8_t>(texelAt(x & ~1, 2 * y) >> (x % 2 ? 16 : 8));
}

void writeP010(const std::vector<uint32_t>& texels, const VImage& p010) {
  const auto put = [](uint8_t* word, uint32_t value) {  // in the upper bits
    // Ten bits fill a 16-bit word from the top, low byte first: 1023 becomes the bytes C0 FF, and
    // 512 becomes 00 80. Higher bits of the texel are cut off here and by the mask below.
    word[0] = static_cast<uint8_t>(value << 6);
    word[1] = static_cast<uint8_t>((value & 1023) >> 2);
  };
  const Plane luma = plane(p010), chroma = plane(p010, 1);
  const auto texelAt = [&](int x, int y) { return texels[static_cast<size_t>(y) * p010.i32Width + x]; };
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < p010.i32Width; ++x) put(luma.row(y) + 2 * x, texelAt(x, y));
  for (int y = 0; y < chroma.height; ++y)
    for (int x = 0; x < chroma.width / 2; ++x) put(chroma.row(y) + 2 * x, texelAt(x & ~1, 2 * y) >> (x % 2 ? 10 : 20));
}

}  // namespace

void* ozkMemShareCreate(int32_t width, int32_t height, uint32_t format) {
  if (!standins::noteCall("ozkMemShareCreate %dx%d format %u", width, height, format)) return nullptr;
  if (format != kPixelNV21 && format != kPixelP010) return nullptr;
  auto buffer = std::unique_ptr<Buffer>(new (std::nothrow) Buffer);
  if (!buffer) return nullptr;
  buffer->hasTenBits = format == kPixelP010;
  const auto texture = static_cast<GLenum>(buffer->hasTenBits ? GL_RGB10_A2 : GL_RGBA8);
  const Status status = buffer->framebuffer.create({.width = width, .height = height, .format = texture});
  // Ownership passes to the caller on success alone; otherwise the unique_ptr deletes the buffer.
  return status.ok() ? buffer.release() : nullptr;
}

int32_t ozkMemShareDestroy(void* buffer) {
  (void)standins::noteCall("ozkMemShareDestroy");
  delete static_cast<Buffer*>(buffer);
  return 0;
}

int32_t ozkMemShareGetTextureID(void* buffer) {
  if (!standins::noteCall("ozkMemShareGetTextureID")) return 0;
  return static_cast<int32_t>(static_cast<Buffer*>(buffer)->framebuffer.texture().id);
}

int32_t ozkMemShareGetData(void* handle, const VImage* image) {
  const bool works = standins::noteCall("ozkMemShareGetData");
  const bool hidesFailure = standins::findingOr("hidden failure of ozkMemShareGetData", 0) != 0;
  // OpenGL ES hasn't got that: failures of libraries show there too, and sometimes only there.
  if (!works || hidesFailure) glEnable(GL_TEXTURE_2D);
  // Leaves the image untouched and returns 0, so that just the OpenGL error tells of the failure.
  if (hidesFailure) return 0;
  const auto& buffer = *static_cast<Buffer*>(handle);
  const Status status = guarded([&]() -> Status {
    (buffer.hasTenBits ? writeP010 : writeNv21)(texelsOf(buffer), *image);
    return {};
  });
  return standins::resultOf(works && status.ok());
}

void ozkMemShareSetData() {}
void ozkMemShareGetFramebufferID() {}
void ozkMemShareLockData() {}
void ozkMemShareUnlockData() {}
void ozkMemShareGetBufferFD() {}
void ozkMemShareGetVersion() {}
