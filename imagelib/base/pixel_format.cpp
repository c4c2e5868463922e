#include "imagelib/base/pixel_format.h"

#include <algorithm>
#include <iterator>

namespace kelo {
namespace {

constexpr uint8_t kAll = kImageLibrary | kCvBase | kMainInterface;
constexpr uint8_t kBases = kCvBase | kMainInterface;

// Sorted by code.
constexpr PixelFormat kFormats[] = {
    // code, name, planes, bits, chroma width shift, chroma rows shift, users
    {kPixelBGR, "B8G8R8", 1, 24, 0, 0, kAll},
    {kPixelRGB, "R8G8B8", 1, 24, 0, 0, kAll},
    {kPixelBGRA, "B8G8R8A8", 1, 32, 0, 0, kAll},
    {kPixelARGB, "A8R8G8B8", 1, 32, 0, 0, kBases},
    {kPixelRGBA, "R8G8B8A8", 1, 32, 0, 0, kAll},
    {kPixelI420, "I420", 3, 8, 1, 1, kBases},
    {kPixelGray, "Gray", 1, 8, 0, 0, kAll},
    {10, "UNKNOWN", 2, 16, 0, 1, kCvBase},
    {11, "UNKNOWN", 2, 16, 0, 1, kCvBase},
    {kPixelNV12, "NV12", 2, 8, 0, 1, kAll},
    {kPixelNV21, "NV21", 2, 8, 0, 1, kAll},
    {kPixelYUV444, "YUV", 3, 8, 0, 0, kAll},
    {kPixelYV12, "YV12", 3, 8, 1, 1, kAll},
    {kPixelS32, "GrayS32", 1, 32, 0, 0, kAll},
    {kPixelS16, "GrayS16", 1, 16, 0, 0, kBases},
    {kPixelS32Alias, "GrayS16", 1, 32, 0, 0, kBases},
    {kPixelU16, "GrayU16", 1, 16, 0, 0, kBases},
    {kPixelF32, "GrayFLOAT", 1, 32, 0, 0, kBases},
    {26, "UNKNOWN", 1, 64, 0, 0, kCvBase},
    {33, "UNKNOWN", 1, 24, 0, 0, kCvBase},
    {34, "UNKNOWN", 3, 8, 0, 0, kCvBase},
    {35, "UNKNOWN", 3, 8, 0, 0, kCvBase},
    {36, "UNKNOWN", 1, 64, 0, 0, kCvBase},
    {kPixelS32x3, "UNKNOWN", 1, 96, 0, 0, kCvBase},
    {kPixelS32x4, "UNKNOWN", 1, 128, 0, 0, kCvBase},
    {40, "UNKNOWN", 2, 32, 0, 1, kCvBase},
    {kPixelBytePair, "UNKNOWN", 1, 16, 0, 0, kCvBase},
    {42, "UNKNOWN", 1, 64, 0, 0, kCvBase},
    {43, "UNKNOWN", 1, 32, 0, 0, kCvBase},
    {44, "UNKNOWN", 1, 16, 0, 0, kCvBase},
    {45, "UNKNOWN", 1, 96, 0, 0, kCvBase},
    {46, "UNKNOWN", 3, 16, 0, 0, kCvBase},
    {47, "UNKNOWN", 1, 64, 0, 0, kCvBase},
    {kPixelU16x4, "UNKNOWN", 1, 64, 0, 0, kCvBase},
    {kPixelU16x4Alias, "UNKNOWN", 1, 64, 0, 0, kCvBase},
    {kPixelU16x3, "UNKNOWN", 1, 48, 0, 0, kCvBase},
    {kPixelU16x3Alias, "UNKNOWN", 1, 48, 0, 0, kCvBase},
    {4096, "B8G8R8_P", 3, 8, 0, 0, kMainInterface},
    {4097, "R8G8B8_P", 3, 8, 0, 0, kMainInterface},
    {4098, "R16G16B16_P", 3, 16, 0, 0, kMainInterface},
    {4099, "R12G12B12P_P", 3, 12, 0, 0, kMainInterface},
    {kPixelRGB16, "R16G16B16", 1, 48, 0, 0, kMainInterface},
    {4102, "RF32GF32BF32", 1, 96, 0, 0, kMainInterface},
    {4352, "YUV_422_SP", 2, 8, 0, 0, kMainInterface},
    {4353, "YVU_422_SP", 2, 8, 0, 0, kMainInterface},
    {4354, "YUYV_422", 1, 16, 0, 0, kMainInterface},
    {4355, "YVYU_422", 1, 16, 0, 0, kMainInterface},
    {kPixelP010, "P010", 2, 16, 0, 1, kBases},
    {kPixelP016, "P016", 2, 16, 0, 1, kBases},
    {8195, "UBWC", 0, 0, 0, 0, 0},
    {12289, "UNKNOWN", 1, 16, 0, 0, kCvBase},
    {kPixelRaw14x4, "RawUnpacked14C4", 1, 64, 0, 0, kCvInput},
    {kPixelNV21_16, "UNKNOWN", 2, 16, 0, 1, kImageLibrary},
};

constexpr PixelFormat kUnknown = {0, "UNKNOWN", 0, 0, 0, 0, 0};

constexpr bool codeLess(const PixelFormat& format, uint32_t code) { return format.code < code; }

}  // namespace

const PixelFormat& pixelFormat(uint32_t code) {
  const PixelFormat* found = std::lower_bound(std::begin(kFormats), std::end(kFormats), code, codeLess);
  return found != std::end(kFormats) && found->code == code ? *found : kUnknown;
}

}  // namespace kelo
