// Work on images in memory, without the graphics processor.
#include <algorithm>
#include <cstdlib>

#include "gl_engines/tavrin/tavrin_log.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/saturate.h"
#include "kelo/tavrin_glutils.h"

using namespace kelo;

namespace {

// Results of addDetail. They share no bits, so AddDetail can join those of two planes: 3 | 4 is 7.
enum { kNoPlane = 3, kNarrowPitch = 4 };

// Of an even size, in one block of memory.
VImage newImage(uint32_t format, int width, int height) {
  // Rounded down, so 11x7 becomes 10x6, as chroma has half the size.
  VImage image = {.u32PixelArrayFormat = format, .i32Width = width & ~1, .i32Height = height & ~1};
  if (image.i32Width < 2 || image.i32Height < 2) return {};
  const PixelFormat& planes = pixelFormat(format);
  size_t bytes = 0, starts[4] = {};
  // The planes are laid out one after another. YV12 of 10x6 has pitches of 12, 8 and 8, so they
  // start at 0, 72 and 96 of 120 bytes.
  for (int i = 0; i < planes.planes; ++i) {
    image.pi32Pitch[i] = (planes.rowBytes(i, image.i32Width) + 3) & ~3;
    starts[i] = bytes;
    bytes += static_cast<size_t>(image.pi32Pitch[i]) * static_cast<size_t>(planes.rows(i, image.i32Height));
  }
  // Zeroed, and owned by the caller, who frees plane 0 since it starts the block.
  auto* const memory = static_cast<uint8_t*>(calloc(bytes, 1));
  if (!memory) return {};
  for (int i = 0; i < planes.planes; ++i) image.ppu8Plane[i] = memory + starts[i];
  return image;
}

int addDetail(const Plane& detailed, const Plane& smooth, const Plane& image) {
  if (!detailed.data || !smooth.data || !image.data) return kNoPlane;
  // Compared with the full width, even where the last column will be left out.
  if (std::min({detailed.pitch, smooth.pitch, image.pitch}) < detailed.width) return kNarrowPitch;
  const int width = detailed.width & ~1;  // chroma comes in pairs, and luma is treated alike
  for (int y = 0; y < detailed.height; ++y) {
    // The three planes mustn't overlap, as __restrict promises the compiler.
    const uint8_t* __restrict more = detailed.row(y), * __restrict less = smooth.row(y);
    uint8_t* __restrict out = image.row(y);
    // Adds to what is in the image: 250 + 30 - 20 would be 260 and becomes 255.
    for (int x = 0; x < width; ++x) out[x] = saturateU8(out[x] + more[x] - less[x]);
  }
  return 0;
}

}  // namespace

namespace tavrin {

VImage TavrinGlutils::CreateNV21(int width, int height) { return newImage(kPixelNV21, width, height); }

VImage TavrinGlutils::CreateYV12(int width, int height) { return newImage(kPixelYV12, width, height); }

// The records are copied, but their planes point to the caller's pixels. Both images must exist
// already, with equal sizes.
void TavrinGlutils::NV212YV12(VImage nv21, VImage yv12) {
  if (nv21.i32Width != yv12.i32Width || nv21.i32Height != yv12.i32Height) {
    tavrinLog.error("Fail to %s, line:%d, input size is not same as output", __func__, __LINE__);
    return;
  }
  copyPlane<uint8_t>(plane(nv21), plane(yv12));
  const Plane pairs = plane(nv21, 1), v = plane(yv12, 1), u = plane(yv12, 2);
  for (int y = 0; y < nv21.i32Height / 2; ++y)
    for (int x = 0; x < nv21.i32Width / 2; ++x) {
      // NV21 puts V before U in each pair.
      v.row(y)[x] = pairs.row(y)[2 * x];
      u.row(y)[x] = pairs.row(y)[2 * x + 1];
    }
}

// The size is taken from `detailed` for all three images, so the others must be at least as large.
// Chroma has half the rows, but as many bytes in each as luma.
int TavrinGlutils::AddDetail(const VImage& detailed, const VImage& smooth, VImage& image) {
  int result = 0;
  for (int i = 0; i < 2; ++i) {
    const auto planeOf = [&](const VImage& of) {
      return Plane{of.ppu8Plane[i], detailed.i32Width, i == 0 ? detailed.i32Height : detailed.i32Height / 2,
                   of.pi32Pitch[i]};
    };
    // A plane that is refused doesn't keep the other from being worked on.
    result |= addDetail(planeOf(detailed), planeOf(smooth), planeOf(image));
  }
  return result;
}

}  // namespace tavrin
