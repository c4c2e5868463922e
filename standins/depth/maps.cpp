/*
 * Turns the first plane of an image into a map of floats at a wanted size, and writes such maps
 * back into images. Reading shrinks by whole blocks first and leaves only the uneven rest to the
 * resizer; writing resizes first and then converts each sample. Nothing is kept between calls, and
 * a resize that fails leaves either way as std::bad_alloc.
 */
#include "standins/depth/maps.h"

#include <algorithm>
#include <new>
#include <utility>

#include "imagelib/base/plane.h"
#include "imagelib/base/saturate.h"
#include "imagelib/filters/float_resize.h"

namespace kelo::standins {
namespace {

// Each sample the mean of a square of `factor` x `factor`.
template <class Sample>
Map reduced(const VImage& image, int factor, float scale) {
  const int width = std::max(image.i32Width / factor, 1), height = std::max(image.i32Height / factor, 1);
  Map map(width, height);
  const float share = scale / static_cast<float>(factor * factor);
  // Rows add to their block's sum, so the map has to start at 0. Columns and rows beyond the last
  // whole block are left out.
  for (int y = 0; y < height * factor; ++y) {
    const auto* row = reinterpret_cast<const Sample*>(image.ppu8Plane[0] + pitchBytes(image, 0) * y);
    float* out = &map.values[size_t{1} * (y / factor) * width];
    for (int x = 0; x < width; ++x) {
      int sum = 0;
      for (int i = 0; i < factor; ++i) sum += row[x * factor + i];
      out[x] += static_cast<float>(sum) * share;
    }
  }
  return map;
}

Map resized(const Map& map, int width, int height) {
  Map result(width, height);
  // The last number is the distance between rows in samples, not in bytes.
  const PlaneOf<const float> source = {map.values.data(), map.width, map.height, map.width};
  if (!resizeFloats(nullptr, {}, source, {result.values.data(), width, height, width}).ok()) throw std::bad_alloc();
  return result;
}

}  // namespace

Map mapOf(const VImage& image, int width, int height) {
  if (!hasPixels(image)) return Map(width, height);
  // From 4000 x 3000 to 640 x 480 both quotients are 6, which gives 666 x 500 blocks for the
  // resizer. Where the map is larger than the image, the quotient 0 becomes 1.
  const int factor = std::clamp(std::min(image.i32Width / width, image.i32Height / height), 1, 64);
  const uint32_t format = image.u32PixelArrayFormat;
  if (format == kPixelU16) return resized(reduced<uint16_t>(image, factor, 1), width, height);
  // P010 keeps its 10 bits at the top of 16, so the middle level 512 is stored as 32768 and
  // becomes 128.
  if (format == kPixelP010) return resized(reduced<uint16_t>(image, factor, 1.0f / 256), width, height);
  return resized(reduced<uint8_t>(image, factor, 1), width, height);
}

void writeMap(const Map& map, const VImage& image) {
  const Map samples = resized(map, image.i32Width, image.i32Height);
  for (int y = 0; y < image.i32Height; ++y) {
    uint8_t* row = image.ppu8Plane[0] + int64_t{image.pi32Pitch[0]} * y;
    const float* in = &samples.values[size_t{1} * y * samples.width];
    for (int x = 0; x < image.i32Width; ++x) {
      if (image.u32PixelArrayFormat == kPixelU16)
        reinterpret_cast<uint16_t*>(row)[x] = saturate<uint16_t>(in[x] + 0.5f);
      else
        row[x] = saturate<uint8_t>(in[x] + 0.5f);
    }
  }
}

Map fitToEdges(const Map& map, Map luma) {
  constexpr int kRadius = 4;
  constexpr float kFlatness = 30;  // the variance of noise
  return EdgeFilter(std::move(luma), kRadius, kFlatness)(map);
}

void measureDepth(int width, int height, int32_t& depthWidth, int32_t& depthHeight) {
  constexpr int kMultiple = 8;
  // In 64 bits, as a length is multiplied before it is divided.
  const int64_t longer = std::max(width, height), largest = std::min<int64_t>(longer, 640);
  // Rounds to the nearest multiple of 8, but never to 0. With 4000 x 1868 the shorter side comes
  // to 298, and (298 + 4) / 8 = 37 makes it 296. A photo of 100 samples gets 104.
  const auto side = [&](int64_t length) {
    return static_cast<int32_t>(std::max<int64_t>((length * largest / longer + kMultiple / 2) / kMultiple, 1)) *
           kMultiple;
  };
  depthWidth = side(width);
  depthHeight = side(height);
}

std::string describe(const VImage& image) {
  return std::to_string(image.i32Width) + "x" + std::to_string(image.i32Height) + " of " +
         std::to_string(image.u32PixelArrayFormat);
}

}  // namespace kelo::standins
