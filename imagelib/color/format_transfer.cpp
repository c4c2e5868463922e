/*
 * Converts images between pixel formats with one function per pair, chosen from a table.
 * convertImage compares the sizes, hands equal formats to copyPixels, and otherwise looks the pair
 * up and runs its function; VImgFmtTransfer adds null checks and turns the status into a result
 * code. The converters check nothing themselves: they rely on equal sizes and on planes that
 * convertImage has found present. They write through the plane pointers of a const destination, so
 * the image's description stays as it was.
 */
#include "imagelib/color/format_transfer.h"

#include <algorithm>
#include <iterator>

#include "imagelib/base/image.h"
#include "imagelib/base/interleave.h"
#include "imagelib/base/log.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "imagelib/color/color_model.h"
#include "imagelib/color/yuv420.h"
#include "kelo/color.h"

namespace kelo {
namespace {

// Destination byte i of each pixel is source byte kBytes[i]; byte 3 is opaque where the source has none.
template <int kSourceBytes, int... kBytes>
void reorderBytes(const VImage& source, const VImage& destination) {
  const int width = source.i32Width;
  for (int y = 0; y < source.i32Height; ++y) {
    const uint8_t* in = plane(source).row(y);
    uint8_t* out = plane(destination).row(y);
    for (int x = 0; x < width; ++x, in += kSourceBytes) {
      // The pixel is copied before its first byte is written, so later writes cannot disturb what
      // is still to be read. The fourth byte is read just from four-byte sources, as it would lie
      // past the row's end in others. With kBytes 2, 1, 0, 3, a BGR pixel 10 20 30 becomes 30 20
      // 10 255.
      const uint8_t pixel[] = {in[0], in[1], in[2], kSourceBytes == 4 ? in[3] : uint8_t{255}};
      ((*out++ = pixel[kBytes]), ...);
    }
  }
}

// Bytes are passed on as blue, green, red, so this fits sources that start with blue; a fourth
// byte is skipped. The rows must not overlap, because both pointers are __restrict.
template <int kSourceBytes>
void toGray(const VImage& source, const VImage& destination) {
  const int width = source.i32Width;
  for (int y = 0; y < source.i32Height; ++y) {
    const uint8_t* __restrict in = plane(source).row(y);
    uint8_t* __restrict out = plane(destination).row(y);
    for (int x = 0; x < width; ++x)
      out[x] = lumaOf(in[kSourceBytes * x], in[kSourceBytes * x + 1], in[kSourceBytes * x + 2]);
  }
}

// Luma comes from lumaOf, as in toGray, so the gray image and the luma plane of the same pixels
// agree byte for byte. Chroma is kept for each pixel at full size, and alpha is dropped.
void bgraToYuv444(const VImage& source, const VImage& destination) {
  const int width = source.i32Width;
  for (int y = 0; y < source.i32Height; ++y) {
    const uint8_t* __restrict in = plane(source).row(y);
    uint8_t* __restrict luma = plane(destination, 0).row(y);
    uint8_t* __restrict u = plane(destination, 1).row(y);
    uint8_t* __restrict v = plane(destination, 2).row(y);
    for (int x = 0; x < width; ++x) {
      const uint8_t b = in[4 * x], g = in[4 * x + 1], r = in[4 * x + 2];
      const Yuv color = toYuv({static_cast<float>(b), static_cast<float>(g), static_cast<float>(r)});
      luma[x] = lumaOf(b, g, r);
      u[x] = toByte(color.u);
      v[x] = toByte(color.v);
    }
  }
}

// The conversions below only move chroma samples; luma is copied.

void swapChroma(const VImage& source, const VImage& destination) {
  copyPlane<uint8_t>(plane(source), plane(destination));
  // Swapping pairs is its own inverse, so this one function serves both NV12 to NV21 and NV21 to
  // NV12.
  for (int y = 0; y < source.i32Height / 2; ++y)
    swapPairs(plane(source, 1).row(y), source.i32Width / 2, plane(destination, 1).row(y));
}

// NV21 stores v before u, and plane 1 of the YV12 image is v: chroma bytes 1 2 3 4 split into v 1
// 3 and u 2 4. Halves round down, so an odd last row or column brings no chroma sample.
void nv21ToYv12(const VImage& source, const VImage& destination) {
  const int width = source.i32Width;
  copyPlane<uint8_t>(plane(source), plane(destination));
  for (int y = 0; y < source.i32Height / 2; ++y) {
    const uint8_t* vu = plane(source, 1).row(y);
    uint8_t *v = plane(destination, 1).row(y), *u = plane(destination, 2).row(y);
    for (int i = 0; i < width / 2; ++i) {
      v[i] = vu[2 * i];
      u[i] = vu[2 * i + 1];
    }
  }
}

void yv12ToNv21(const VImage& source, const VImage& destination) {
  const int width = source.i32Width;
  copyPlane<uint8_t>(plane(source), plane(destination));
  for (int y = 0; y < source.i32Height / 2; ++y) {
    const uint8_t *v = plane(source, 1).row(y), *u = plane(source, 2).row(y);
    uint8_t* vu = plane(destination, 1).row(y);
    for (int i = 0; i < width / 2; ++i) {
      vu[2 * i] = v[i];
      vu[2 * i + 1] = u[i];
    }
  }
}

void nv21ToYuv444(const VImage& source, const VImage& destination) {
  const int width = source.i32Width;
  copyPlane<uint8_t>(plane(source), plane(destination));
  // The chroma row y / 2 is written to two rows and each pair to two columns. The bound rounds
  // down to whole blocks: with height 3, row 2 gets its luma but its chroma stays unwritten, and
  // an odd last column is treated alike.
  for (int y = 0; y < source.i32Height / 2 * 2; ++y) {
    const uint8_t* vu = plane(source, 1).row(y / 2);
    uint8_t *u = plane(destination, 1).row(y), *v = plane(destination, 2).row(y);
    for (int x = 0; x + 1 < width; x += 2) {
      v[x] = v[x + 1] = vu[x];
      u[x] = u[x + 1] = vu[x + 1];
    }
  }
}

// Takes the top left sample of a block instead of an average, so chroma that nv21ToYuv444 spread
// over whole blocks returns unchanged.
void yuv444ToNv21(const VImage& source, const VImage& destination) {
  const int width = source.i32Width;
  copyPlane<uint8_t>(plane(source), plane(destination));
  for (int y = 0; y + 1 < source.i32Height; y += 2) {
    const uint8_t *u = plane(source, 1).row(y), *v = plane(source, 2).row(y);
    uint8_t* vu = plane(destination, 1).row(y / 2);
    for (int x = 0; x + 1 < width; x += 2) {
      vu[x] = v[x];
      vu[x + 1] = u[x];
    }
  }
}

struct Conversion {
  uint32_t from, to;
  void (*convert)(const VImage& source, const VImage& destination);
};

// Each pair appears once, so the order of rows doesn't matter. A pair without a row, such as gray
// to BGR, is unsupported. Functions that serve several formats, such as pixelsToYuv420, get no
// hint from the table and have to read the layout from the images.
constexpr Conversion kConversions[] = {
    {kPixelBGR, kPixelRGB, reorderBytes<3, 2, 1, 0>},
    {kPixelBGR, kPixelBGRA, reorderBytes<3, 0, 1, 2, 3>},
    {kPixelBGR, kPixelRGBA, reorderBytes<3, 2, 1, 0, 3>},
    {kPixelBGR, kPixelGray, toGray<3>},
    {kPixelBGR, kPixelNV21, pixelsToYuv420},
    {kPixelBGR, kPixelYV12, pixelsToYuv420},
    {kPixelRGB, kPixelBGR, reorderBytes<3, 2, 1, 0>},
    {kPixelRGB, kPixelNV21, pixelsToYuv420},
    {kPixelRGB, kPixelYV12, pixelsToYuv420},
    {kPixelBGRA, kPixelBGR, reorderBytes<4, 0, 1, 2>},
    {kPixelBGRA, kPixelRGB, reorderBytes<4, 2, 1, 0>},
    {kPixelBGRA, kPixelRGBA, reorderBytes<4, 2, 1, 0, 3>},
    {kPixelBGRA, kPixelGray, toGray<4>},
    {kPixelBGRA, kPixelNV21, pixelsToYuv420},
    {kPixelBGRA, kPixelYUV444, bgraToYuv444},
    {kPixelBGRA, kPixelYV12, pixelsToYuv420},
    {kPixelNV12, kPixelNV21, swapChroma},
    {kPixelNV21, kPixelBGR, yuv420ToPixels},
    {kPixelNV21, kPixelRGB, yuv420ToPixels},
    {kPixelNV21, kPixelNV12, swapChroma},
    {kPixelNV21, kPixelYUV444, nv21ToYuv444},
    {kPixelNV21, kPixelYV12, nv21ToYv12},
    {kPixelYUV444, kPixelNV21, yuv444ToNv21},
    {kPixelYV12, kPixelBGR, yuv420ToPixels},
    {kPixelYV12, kPixelRGB, yuv420ToPixels},
    {kPixelYV12, kPixelNV21, yv12ToNv21},
};

// Looks at as many pointers as the format has planes; the remaining ones may be null.
bool hasPlanes(const VImage& image) {
  return std::all_of(image.ppu8Plane, image.ppu8Plane + pixelFormat(image.u32PixelArrayFormat).planes,
                     [](const uint8_t* plane) { return plane; });
}

}  // namespace

Status convertImage(const VImage& source, const VImage& target) {
  if (source.i32Width != target.i32Width || source.i32Height != target.i32Height) return Cause::kInvalid;
  if (source.u32PixelArrayFormat == target.u32PixelArrayFormat) return copyPixels(source, target);

  const Conversion* found = std::find_if(std::begin(kConversions), std::end(kConversions), [&](const Conversion& c) {
    return c.from == source.u32PixelArrayFormat && c.to == target.u32PixelArrayFormat;
  });
  // The table is asked first, so hasPlanes sees just formats that the table names. A missing plane
  // counts as an unsupported pair, and both are found before anything is written.
  if (found == std::end(kConversions) || !hasPlanes(source) || !hasPlanes(target)) return Cause::kUnsupported;
  found->convert(source, target);
  return {};
}

}  // namespace kelo

using namespace kelo;

int64_t VImgFmtTransfer(const VImage* source, VImage* destination) {
  if (!source || !destination) return kNullArgument;
  const Status status = convertImage(*source, *destination);
  // With equal formats, kUnsupported comes from copyPixels and is returned as an error. It becomes
  // a logged 0 just between different formats.
  const bool sameFormat = source->u32PixelArrayFormat == destination->u32PixelArrayFormat;
  if (status != Cause::kUnsupported || sameFormat) return resultOf(status);
  // Callers count on 0 here, and go on with the destination as it was.
  imageLog.failure("VImgFmtTransfer", status);
  return kOk;
}
