/*
 * Formats rectangles and images into arrays of fixed size with snprintf, which cuts a text that is
 * too long instead of writing past the end, and returns them as strings. The two image variants
 * serve different descriptions of an image and share only the lookup of the format's name.
 */
#include "fenx/base/image_text.h"

#include <cstdio>

#include "imagelib/base/pixel_format.h"

namespace oqe {

// Right and bottom count as just outside: 10 to 110 is a width of 100. Numbers of more than four
// characters widen their column rather than being cut.
std::string rectToString(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  char text[128];
  snprintf(text, sizeof text, "ltrd %4d %4d %4d %4d w %4d h %4d", left, top, right, bottom, right - left, bottom - top);
  return text;
}

std::string imageToString(const VImage& image) {
  char text[128];
  snprintf(text, sizeof text, "wid %4d hei %4d str %4d data %p %p fmt %s", image.i32Width, image.i32Height,
           image.pi32Pitch[0], static_cast<void*>(image.ppu8Plane[0]), static_cast<void*>(image.ppu8Plane[1]),
           kelo::pixelFormat(image.u32PixelArrayFormat).name);
  return text;
}

}  // namespace oqe

namespace kelo {

std::string imageToString(const VImageF& image) {
  char text[256];
  snprintf(text, sizeof text, "wid %d hei %d str[%d, %d, %d, %d] data[%p, %p, %p, %p] fd %d fmt %s", image.width,
           image.height, image.stride[0], image.stride[1], image.stride[2], image.stride[3],
           static_cast<void*>(image.data[0]), static_cast<void*>(image.data[1]), static_cast<void*>(image.data[2]),
           static_cast<void*>(image.data[3]), image.fd[0], pixelFormat(image.format).name);
  return text;
}

}  // namespace kelo
