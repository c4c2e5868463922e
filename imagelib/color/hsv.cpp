/*
 * Converts colours between YUV or BGR bytes and HSV floats, with BGR as the step in between. toHsv
 * and toBgr do the arithmetic for one pixel; the functions below run them over single colours,
 * over NV21 images with h, s, v side by side, and over separate planes. A colour returns unchanged
 * just when both directions use the same hue shift and the same YUV factors.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "imagelib/color/color_model.h"
#include "imagelib/color/hsv_planes.h"
#include "kelo/color.h"
#include "kelo/masks.h"

using namespace kelo;

namespace {

// The NV21 functions use these factors in both directions, while the plane functions use the
// defaults of toBgr and toYuv. Mixing the two in one round trip would shift colours.
constexpr ColorFactors kFactors = {0.169f, 0.331f, 0.419f, 0.081f, 0.344f, 0.714f};
// Puts red, and with it skin, in the middle of the hues.
constexpr float kImageHueShift = 0.5f;

struct Hsv {
  float h, s, v;
};

inline Hsv toHsv(const Bgr& color, float hueShift) {
  constexpr float kEpsilon = std::numeric_limits<float>::epsilon();
  const auto [b, g, r] = color;
  const float largest = std::max(r, std::max(g, b));
  const float range = largest - std::min(r, std::min(g, b));
  // The epsilon keeps greys, whose range is 0, from dividing by zero: their degrees and saturation
  // come out as 0.
  const float scale = 60.0f / (range + kEpsilon);
  // The largest channel picks the third of the circle, red winning ties, then green. For b 100, g
  // 50, r 200 the scale is 0.4 and the angle -20, so 340 degrees or 0.944; a shift of 0.5 gives
  // 1.444, wrapped to 0.444. Saturation is 150 / 200 = 0.75 and value 200 / 255.
  float degrees = largest == r ? (g - b) * scale : largest == g ? (b - r) * scale + 120.0f : (r - g) * scale + 240.0f;
  if (degrees < 0.0f) degrees += 360.0f;
  float hue = degrees * (1.0f / 360.0f) + hueShift;
  // A single step wraps far enough for shifts between -1 and 1.
  if (hue < 0.0f) hue += 1.0f;
  if (hue > 1.0f) hue -= 1.0f;
  return {hue, range / (std::abs(largest) + kEpsilon), largest / 255.0f};
}

// Along the hue every channel is full for a third of the circle, empty for a third, and slopes between.
inline Bgr toBgr(const Hsv& color, float hueShift) {
  const float turns = color.h - hueShift;
  // Subtracting the floor drops whole turns and lifts negative hues, so 2.25 and -0.75 both count
  // as 0.25, or 1.5 sixths.
  const float sixths = 6.0f * (turns - std::floor(turns));
  // The start places the empty stretch, which lasts while along is between 1 and 3. For pure red,
  // sixths is 0: blue is at 1 and green at 3, both empty, and red at 5, where nothing is missing.
  const auto channel = [&](float start) {
    const float along = sixths + start < 6.0f ? sixths + start : sixths + start - 6.0f;
    const float missing = std::min(1.0f, std::max(0.0f, std::min(along, 4.0f - along)));
    return 255.0f * (color.v * (1.0f - color.s * missing));
  };
  return {channel(1.0f), channel(3.0f), channel(5.0f)};
}

// A strip of pixels, each with a chroma sample of its own.
struct Strip {
  static constexpr int kWidth = 512;
  uint8_t v[kWidth], u[kWidth];

  // Width must be even and at most kWidth, since samples are written in twos. Entries past width
  // stay uninitialised.
  Strip(const uint8_t* vu, int width) {
    for (int x = 0; x < width; x += 2) {
      v[x] = v[x + 1] = vu[x];
      u[x] = u[x + 1] = vu[x + 1];
    }
  }
};

void toHsvRow(const uint8_t* __restrict luma, const Strip& strip, int width, float* __restrict hsv) {
  for (int x = 0; x < width; ++x) {
    const Yuv yuv = {static_cast<float>(luma[x]), static_cast<float>(strip.u[x]), static_cast<float>(strip.v[x])};
    const Hsv color = toHsv(toBgr(yuv, kFactors), kImageHueShift);
    hsv[3 * x] = color.h;
    hsv[3 * x + 1] = color.s;
    hsv[3 * x + 2] = color.v;
  }
}

// Each 2 x 2 block shares its chroma.
Status checkNv21(const VImage& image) {
  // The order decides the result: an odd image in another format is reported as unsupported, not
  // as invalid.
  if (image.u32PixelArrayFormat != kPixelNV21) return Cause::kUnsupported;
  if (image.i32Width % 2 || image.i32Height % 2) return Cause::kInvalid;
  return image.ppu8Plane[0] && image.ppu8Plane[1] ? Cause::kNone : Cause::kMissing;
}

inline Yuv yuvAt(const float* hsv) { return toYuv(toBgr(Hsv{hsv[0], hsv[1], hsv[2]}, kImageHueShift), kFactors); }

}  // namespace

void bgr2hsv(float* h, float* s, float* v, float b, float g, float r, float hueShift) {
  const Hsv hsv = toHsv({b, g, r}, hueShift);
  *h = hsv.h;
  *s = hsv.s;
  *v = hsv.v;
}

void hsv2bgr(float* b, float* g, float* r, float h, float s, float v, float hueShift) {
  const Bgr bgr = toBgr(Hsv{h, s, v}, hueShift);
  *b = bgr.b;
  *g = bgr.g;
  *r = bgr.r;
}

int64_t _NV212HSV_NEON(const VImage* nv21, float* hsv) {
  if (const Status status = checkNv21(*nv21); !status.ok()) return resultOf(status);
  const int width = nv21->i32Width;
  for (int y = 0; y < nv21->i32Height; ++y)
    for (int x = 0; x < width; x += Strip::kWidth) {
      const int part = std::min(Strip::kWidth, width - x);
      toHsvRow(plane(*nv21).row(y) + x, Strip(plane(*nv21, 1).row(y / 2) + x, part), part,
               hsv + 3 * (int64_t{y} * width + x));
    }
  return kOk;
}

// A block takes the chroma of its top left pixel.
int64_t _HSV2NV21_NEON(const float* hsv, VImage* nv21) {
  if (const Status status = checkNv21(*nv21); !status.ok()) return resultOf(status);
  const int width = nv21->i32Width;
  for (int y = 0; y < nv21->i32Height; ++y) {
    // The floats have no padding between rows. Multiplying in 64 bits keeps the offset from
    // overflowing in large images.
    const float* __restrict in = hsv + int64_t{3} * y * width;
    uint8_t* __restrict luma = plane(*nv21).row(y);
    for (int x = 0; x < width; ++x) luma[x] = toByte(yuvAt(in + 3 * x).y);
    // Odd rows share the chroma row that the row above has already written.
    if (y % 2) continue;
    uint8_t* __restrict vu = plane(*nv21, 1).row(y / 2);
    for (int x = 0; x < width; x += 2) {
      const Yuv color = yuvAt(in + 3 * x);
      vu[x] = toByte(color.v);
      vu[x + 1] = toByte(color.u);
    }
  }
  return kOk;
}

int64_t VImgNV212HSV(const VImage* nv21, float* hsv) { return _NV212HSV_NEON(nv21, hsv); }

int64_t VImgHSV2NV21(const float* hsv, VImage* nv21) { return _HSV2NV21_NEON(hsv, nv21); }

// The hue plane sets the size, and the other planes must be at least as large. Nothing is clamped,
// so YUV triples beyond the range of BGR survive as saturation or value outside 0 to 1.
void kelo::yuvToHsv(const YuvPlanes& yuv, const HsvPlanes& hsv) {
  for (int row = 0; row < hsv.h.height; ++row) {
    const uint8_t* __restrict y = yuv.y.row(row), * __restrict u = yuv.u.row(row), * __restrict v = yuv.v.row(row);
    float* __restrict hue = hsv.h.row(row), * __restrict saturation = hsv.s.row(row), * __restrict value = hsv.v.row(row);
    for (int x = 0; x < hsv.h.width; ++x) {
      const Yuv color = {static_cast<float>(y[x]), static_cast<float>(u[x]), static_cast<float>(v[x])};
      const Hsv tuned = toHsv(toBgr(color), kImageHueShift);
      hue[x] = tuned.h;
      saturation[x] = tuned.s;
      value[x] = tuned.v;
    }
  }
}

void kelo::hsvToYuv(const HsvPlanes& hsv, const YuvPlanes& yuv) {
  const int width = hsv.h.width;
  for (int row = 0; row < hsv.h.height; ++row) {
    const float* __restrict hue = hsv.h.row(row), * __restrict saturation = hsv.s.row(row), * __restrict value = hsv.v.row(row);
    uint8_t* __restrict y = yuv.y.row(row), * __restrict u = yuv.u.row(row), * __restrict v = yuv.v.row(row);
    for (int x = 0; x < width; ++x) {
      // Has to mirror yuvToHsv, with the same shift and default factors; toByte then rounds away
      // the small float errors.
      const Yuv color = toYuv(toBgr(Hsv{hue[x], saturation[x], value[x]}, kImageHueShift));
      y[x] = toByte(color.y);
      u[x] = toByte(color.u);
      v[x] = toByte(color.v);
    }
  }
}
