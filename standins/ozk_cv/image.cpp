/*
 * Creates, frees and resizes images whose planes lie one after another in a single block of
 * memory. ozkImageCreate adds up the plane sizes, takes the block from ozkMMap and points each
 * plane at its part, so ozkImageFree gives back the first plane's pointer alone. ozkResize fills a
 * target the caller has already created.
 */
#include <algorithm>
#include <array>
#include <cstdlib>

#include "phone/ozk_cv.h"

namespace {

constexpr int32_t kOk = 0;
constexpr int32_t kInvalid = 3;
constexpr int32_t kUnsupported = 4;

constexpr size_t kAlignment = 64;
constexpr int32_t kLongestSide = 32760;
constexpr int32_t kBilinear = 2;
constexpr int kBgrChannels = 3;

struct PlaneSize {
  int32_t pitch;
  int32_t rows;
};

std::array<PlaneSize, 3> planeSizes(int32_t width, int32_t height, uint32_t format) {
  // Odd sides round up so that the last column and row get colour samples too: 7 x 5 has 4 x 3 of
  // them.
  const int32_t halfWidth = (width + 1) / 2, halfHeight = (height + 1) / 2;
  switch (format) {
    case kPixelGray:
      return {{{width, height}}};
    case kPixelBGR:
      return {{{width * kBgrChannels, height}}};
    case kPixelNV21:
      // The two colour values of a sample lie side by side, so a width of 7 gives a pitch of 8.
      return {{{width, height}, {halfWidth * 2, halfHeight}}};
    case kPixelYV12:
      return {{{width, height}, {halfWidth, halfHeight}, {halfWidth, halfHeight}}};
    default:
      // Planes without rows add up to 0 bytes, which ozkMMap refuses, so the caller gets an empty
      // image.
      return {};
  }
}

// The two samples between which a target sample lies, and the share of the second.
struct Neighbours {
  int first;
  int second;
  float share;
};

// Samples stand at the centres of their pixels.
Neighbours neighbours(int target, int targetSize, int sourceSize) {
  const float scale = static_cast<float>(sourceSize) / static_cast<float>(targetSize);
  const float last = static_cast<float>(sourceSize - 1);
  // From 4 samples to 2, target 0 stands at 0.5 * 2 - 0.5 = 0.5, halfway between samples 0 and 1.
  // When enlarging, the outermost targets would fall outside the source, and the clamp keeps them
  // on its edge.
  const float position = std::clamp((static_cast<float>(target) + 0.5f) * scale - 0.5f, 0.0f, last);
  const int first = static_cast<int>(position);
  // The last sample has no successor, so it stands in as its own neighbour and nothing is read
  // past the end.
  return {first, std::min(first + 1, sourceSize - 1), position - static_cast<float>(first)};
}

float mix(float a, float b, float share) { return a + (b - a) * share; }

}  // namespace

void* ozkMMap(int64_t size) {
  void* memory = nullptr;
  // The sign is checked before the cast, which would make a negative size huge.
  return size > 0 && posix_memalign(&memory, kAlignment, static_cast<size_t>(size)) == 0 ? memory : nullptr;
}

void ozkMUnMap(void* memory) { free(memory); }

ozkImage ozkImageCreate(int32_t width, int32_t height, uint32_t format) {
  if (width < 1 || width > kLongestSide || height < 1 || height > kLongestSide) return {};
  const std::array<PlaneSize, 3> planes = planeSizes(width, height, format);
  int64_t size = 0;
  // 64 bits are needed: 32760 x 32760 in BGR takes 3,219,652,800 bytes.
  for (const PlaneSize& plane : planes) size += int64_t{plane.pitch} * plane.rows;
  auto* memory = static_cast<uint8_t*>(ozkMMap(size));
  if (!memory) return {};

  ozkImage image = {format, width, height};
  // Unused planes have no rows and come last, so their pointers stay null.
  for (size_t i = 0; i < planes.size() && planes[i].rows; ++i) {
    image.ppu8Plane[i] = memory;
    image.pi32Pitch[i] = planes[i].pitch;
    memory += int64_t{planes[i].pitch} * planes[i].rows;
  }
  return image;
}

int32_t ozkImageFree(ozkImage* image) {
  if (!image || !image->ppu8Plane[0]) return kInvalid;
  // The image is cleared after this, so freeing it again gives kInvalid and doesn't release the
  // block twice.
  ozkMUnMap(image->ppu8Plane[0]);
  *image = {};
  return kOk;
}

int32_t ozkResize(const ozkImage* source, ozkImage* target, int32_t mode) {
  for (const ozkImage* image : {source, static_cast<const ozkImage*>(target)}) {
    if (!image || !image->ppu8Plane[0] || image->i32Width < 1 || image->i32Height < 1) return kInvalid;
    if (image->u32PixelArrayFormat != kPixelBGR || mode != kBilinear) return kUnsupported;
  }
  for (int y = 0; y < target->i32Height; ++y) {
    const Neighbours rows = neighbours(y, target->i32Height, source->i32Height);
    const uint8_t* above = source->ppu8Plane[0] + rows.first * int64_t{source->pi32Pitch[0]};
    const uint8_t* below = source->ppu8Plane[0] + rows.second * int64_t{source->pi32Pitch[0]};
    uint8_t* out = target->ppu8Plane[0] + y * int64_t{target->pi32Pitch[0]};
    for (int x = 0; x < target->i32Width; ++x) {
      const Neighbours columns = neighbours(x, target->i32Width, source->i32Width);
      for (int channel = 0; channel < kBgrChannels; ++channel) {
        const int left = columns.first * kBgrChannels + channel, right = columns.second * kBgrChannels + channel;
        // Mixes along both rows, then between them. The shares lie between 0 and 1, so the value
        // stays within 0 to 255, and adding 0.5 before the cast rounds it to the nearest.
        const float value = mix(mix(above[left], above[right], columns.share),
                                mix(below[left], below[right], columns.share), rows.share);
        *out++ = static_cast<uint8_t>(value + 0.5f);
      }
    }
  }
  return kOk;
}
