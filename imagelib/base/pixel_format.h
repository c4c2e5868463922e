// What every pixel format looks like in memory: the one table behind each create, check, copy, view and dump.
#pragma once

#include <cstdint>

#include "imagelib/base/saturate.h"
#include "kelo/image.h"

namespace kelo {

// Which family of functions lays images of a format out; the others refuse it or leave it without planes.
enum FormatUsers : uint8_t {
  kImageLibrary = 1,
  kCvBase = 2,
  kMainInterface = 4,
  kCvInput = 8,  // the computer-vision base takes such images and makes none
};

// Formats that only the computer-vision base knows, by the channels of a pixel.
enum CvPixelFormat : uint32_t {
  kPixelS32x3 = 38,
  kPixelS32x4 = 39,
  kPixelBytePair = 41,  // chroma on its own
  kPixelU16x4 = 52,
  kPixelU16x4Alias = 53,
  kPixelU16x3 = 54,
  kPixelU16x3Alias = 55,
  kPixelRaw14x4 = 16387,
};

struct PixelFormat {
  uint32_t code;
  const char* name;
  uint8_t planes;
  uint8_t pixelBits;         // of plane 0
  uint8_t chromaWidthShift;  // row bytes of planes 1 and 2: those of plane 0 >> shift
  uint8_t chromaRowsShift;   // rows of planes 1 and 2: those of plane 0 >> shift
  uint8_t users;

  // Chroma that serves 2 x 2 pixels doesn't reach a last odd column or row.
  int rowBytes(int plane, int width) const {
    if (plane && needsEvenSize()) width &= ~1;
    return saturate<int>(int64_t{width} * pixelBits / 8) >> (plane ? chromaWidthShift : 0);
  }
  int rows(int plane, int height) const { return plane ? height >> chromaRowsShift : height; }
  // What stays together when a plane turns: chroma in pairs keeps the order of its samples.
  int elementBytes(int plane) const { return pixelBits / 8 * (plane == 1 && planes == 2 ? 2 : 1); }
  // 4:2:0 formats halve both directions.
  bool needsEvenSize() const { return chromaRowsShift != 0; }
};

// Never null: an unknown code has the name "UNKNOWN" and no planes.
const PixelFormat& pixelFormat(uint32_t code);

// Bytes from one row of a plane to the next.
inline int64_t pitchBytes(const VImage& image, int plane) {
  const int64_t sampleBytes = image.u32PixelArrayFormat == kPixelNV21_16 ? 2 : 1;
  return image.pi32Pitch[plane] * sampleBytes;
}

}  // namespace kelo
