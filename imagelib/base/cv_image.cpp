/*
 * Checks image records and lays the planes of a picture out one after the other in a single
 * buffer. One layout function gives stride, rows and total size, both for the allocation and for
 * placing the planes, so the two can't disagree. Whatever can't be laid out has size 0, which
 * passes through as null memory and a record of zeros.
 */
#include "imagelib/base/cv_image.h"

#include "imagelib/base/cv_log.h"
#include "imagelib/base/plane.h"

namespace kelo {
namespace {

constexpr int32_t kLongestSide = 32760;

bool validSize(int32_t width, int32_t height) {
  return width >= 1 && width <= kLongestSide && height >= 1 && height <= kLongestSide;
}

// Whether chroma of half the size covers the same pixels.
bool halves(const PixelFormat& format, int32_t width, int32_t height) {
  return !format.needsEvenSize() || (width % 2 == 0 && height % 2 == 0);
}

bool usable(const ozkImage& image) {
  if (!validSize(image.i32Width, image.i32Height)) return false;
  const PixelFormat& format = pixelFormat(image.u32PixelArrayFormat);
  if (!(format.users & (kCvBase | kCvInput))) return true;
  // Asked only of formats with a known layout; for them odd sizes, missing planes and short
  // pitches are found here.
  return halves(format, image.i32Width, image.i32Height) && hasPixels(image);
}

struct Layout {
  int32_t stride = 0;  // pixels from one row to the next
  int32_t rows = 0;
  int64_t size = 0;  // bytes of all planes; 0 for what can't be laid out
};

Layout layoutOf(int32_t width, int32_t height, const PixelFormat& format, ImageBorder border) {
  const bool validBorder = border.x >= 0 && border.x < kLongestSide && border.y >= 0 && border.y < kLongestSide;
  if (!(format.users & kCvBase) || !validSize(width, height) || !validBorder) return {};
  // An odd border would let the picture begin in the middle of a chroma sample.
  if (!halves(format, width, height) || !halves(format, border.x, border.y)) return {};

  Layout layout = {width, height + 2 * border.y};
  // Only a border at the sides rounds the stride up to a multiple of 8: 640 with 2 on each side is
  // 644 and becomes 648. Without one the stride is the width itself.
  if (border.x) layout.stride = (width + 2 * border.x + 7) / 8 * 8;
  for (int i = 0; i < format.planes; ++i)
    layout.size += int64_t{format.rowBytes(i, layout.stride)} * format.rows(i, layout.rows);
  return layout;
}

}  // namespace

bool checkCvImage(const ozkImage* image) {
  // Null is refused without a log line, as there is nothing to print.
  if (!image) return false;
  if (usable(*image)) return true;
  cvPrint(
      kLogError,
      "ozkImageCheck %d,ozkImage.format = %d,width = %d,height = %d,stride[0]=%d,stride[1]=%d,stride[2]=%d,data[0]=%p,"
      "data[1]=%p,data[2]=%p\n",
      __LINE__, image->u32PixelArrayFormat, image->i32Width, image->i32Height, image->pi32Pitch[0], image->pi32Pitch[1],
      image->pi32Pitch[2], static_cast<void*>(image->ppu8Plane[0]), static_cast<void*>(image->ppu8Plane[1]),
      static_cast<void*>(image->ppu8Plane[2]));
  return false;
}

// The end is excluded, and an empty range is refused.
bool areRows(int32_t height, int32_t start, int32_t end) {
  return start >= 0 && start < end && end <= height && end <= kLongestSide;
}

ozkImage imageInBuffer(int32_t width, int32_t height, uint32_t code, uint8_t* buffer, int64_t bufferSize,
                       ImageBorder border) {
  const PixelFormat& format = pixelFormat(code);
  const Layout layout = layoutOf(width, height, format, border);
  if (!buffer || layout.size < 1 || layout.size > bufferSize) return {};

  // First the record of the picture with its border; the last step then moves each plane's pointer
  // inwards. With a border of 2 and 4 at stride 648, luma begins at byte 4 * 648 + 2 = 2594.
  ozkImage whole = {code, layout.stride, layout.rows};
  for (int i = 0; i < format.planes; ++i) {
    whole.ppu8Plane[i] = buffer;
    whole.pi32Pitch[i] = format.rowBytes(i, layout.stride);
    buffer += int64_t{whole.pi32Pitch[i]} * format.rows(i, layout.rows);
  }
  return imagePart(whole, border.x, border.y, width, height);
}

CvImage createCvImage(void* manager, int32_t width, int32_t height, uint32_t format, ImageBorder border) {
  const int64_t size = layoutOf(width, height, pixelFormat(format), border).size;
  CvImage image;
  // The memory has to come first, as the record points into it. If there is none, the next call
  // sees null and leaves the record all zero.
  image.memory = cvBuffer<uint8_t>(manager, size, "keloCV_3_1_43_1_ozkImageCreateV2");
  image.picture = imageInBuffer(width, height, format, image.memory.get(), size, border);
  return image;
}

}  // namespace kelo
