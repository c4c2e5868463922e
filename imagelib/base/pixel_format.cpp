/*
 * Finds the memory layout of a pixel format by its code. A binary search over one constant table,
 * sorted by code, yields a row whose plane count, bits and shifts feed the size calculations of
 * PixelFormat; a code that isn't in the table yields a shared row without planes. For NV12 at 5 x
 * 5, luma has 5 rows of 5 bytes, and chroma 5 >> 1 = 2 rows of 4 bytes.
 */
#include "imagelib/base/pixel_format.h"

#include <algorithm>
#include <iterator>

namespace kelo {
namespace {

// The bits 1, 2 and 4. kCvInput isn't among them, so a format that is only taken as input has to
// name that bit itself.
constexpr uint8_t kAll = kImageLibrary | kCvBase | kMainInterface;
constexpr uint8_t kBases = kCvBase | kMainInterface;

// Formats that only the main interface lays out. Where chroma has the same rows as luma, it is 4:2:2.
enum MainPixelFormat : uint32_t {
  kPixelBGRPlanes = 0x1000,
  kPixelRGBPlanes = 0x1001,
  kPixelRGB16Planes = 0x1002,
  // Bits needn't be whole bytes: 4 samples take 4 * 12 / 8 = 6 bytes.
  kPixelRGB12Planes = 0x1003,
  kPixelRGBF32 = 0x1006,
  // Both shifts are 0 for this one, so at 6 x 4 the chroma plane has 4 rows of 6 bytes like luma,
  // and needsEvenSize() is false.
  kPixelNV16 = 0x1100,
  kPixelNV61 = 0x1101,
  kPixelYUYV = 0x1102,
  kPixelYVYU = 0x1103,
  // Its row has no planes and no users: loops over planes do nothing, and a test of any user bit
  // fails.
  kPixelCompressed = 0x2003,  // nobody but the phone's hardware knows where its pixels lie
};

// Of codes without a name the library knows nothing but the room that their pixels take.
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
    {kPixelBGRPlanes, "B8G8R8_P", 3, 8, 0, 0, kMainInterface},
    {kPixelRGBPlanes, "R8G8B8_P", 3, 8, 0, 0, kMainInterface},
    {kPixelRGB16Planes, "R16G16B16_P", 3, 16, 0, 0, kMainInterface},
    {kPixelRGB12Planes, "R12G12B12P_P", 3, 12, 0, 0, kMainInterface},
    {kPixelRGB16, "R16G16B16", 1, 48, 0, 0, kMainInterface},
    {kPixelRGBF32, "RF32GF32BF32", 1, 96, 0, 0, kMainInterface},
    {kPixelNV16, "YUV_422_SP", 2, 8, 0, 0, kMainInterface},
    {kPixelNV61, "YVU_422_SP", 2, 8, 0, 0, kMainInterface},
    {kPixelYUYV, "YUYV_422", 1, 16, 0, 0, kMainInterface},
    {kPixelYVYU, "YVYU_422", 1, 16, 0, 0, kMainInterface},
    {kPixelP010, "P010", 2, 16, 0, 1, kBases},
    {kPixelP016, "P016", 2, 16, 0, 1, kBases},
    {kPixelCompressed, "UBWC", 0, 0, 0, 0, 0},
    {12289, "UNKNOWN", 1, 16, 0, 0, kCvBase},
    {kPixelRaw14x4, "RawUnpacked14C4", 1, 64, 0, 0, kCvInput},
    {kPixelNV21_16, "UNKNOWN", 2, 16, 0, 1, kImageLibrary},
};

// The search in pixelFormat() relies on this order, so a new row goes where its code belongs.
// Equal codes would pass this check, but only the first of them would ever be found.
static_assert(std::ranges::is_sorted(kFormats, {}, &PixelFormat::code));

// Zero planes, not the code, mark a format as unknown to callers.
constexpr PixelFormat kUnknown = {0, "UNKNOWN", 0, 0, 0, 0, 0};

}  // namespace

// The reference points into constants that live as long as the program, so callers may keep it.
const PixelFormat& pixelFormat(uint32_t code) {
  const PixelFormat* found = std::ranges::lower_bound(kFormats, code, {}, &PixelFormat::code);
  // The search stops at the first code that isn't smaller: 50 lands on the row of 52, hence the
  // comparison. A code above the last one lands on the end, which mustn't be read.
  return found != std::end(kFormats) && found->code == code ? *found : kUnknown;
}

}  // namespace kelo
