#include <algorithm>

#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "kelo/color.h"

using namespace kelo;

namespace {

// Bytes from one sample of a channel to the next, which is also the count of channels.
int channelsOf(const VImage& image) {
  switch (image.u32PixelArrayFormat) {
    case kPixelNV12:
    case kPixelNV21:
      return 1;
    case kPixelBGR:
    case kPixelRGB:
      return 3;
    case kPixelBGRA:
    case kPixelRGBA:
      return 4;
    default:
      return 0;
  }
}

// Calls `move` with each pair of samples that image and block have in common.
template <class Move>
Status forEachSample(const VImage& image, const VBLK& block, uint64_t channel, Move move) {
  const int channels = channelsOf(image);
  if (channel >= static_cast<uint64_t>(channels)) return Cause::kInvalid;
  if (!image.ppu8Plane[0] || !block.pu8Data) return Cause::kMissing;
  const int width = std::min(image.i32Width, block.i32Width), height = std::min(image.i32Height, block.i32Height);
  for (int y = 0; y < height; ++y) {
    uint8_t* samples = plane(image).row(y) + channel;
    uint8_t* row = plane(block).row(y);
    for (int x = 0; x < width; ++x) move(samples[x * channels], row[x]);
  }
  return {};
}

}  // namespace

int64_t VImgGetChannel(const VImage* image, VBLK* block, uint64_t channel) {
  return resultOf(forEachSample(*image, *block, channel, [](uint8_t& sample, uint8_t& out) { out = sample; }));
}

int64_t VImgSetChannel(VImage* image, const VBLK* block, uint64_t channel) {
  return resultOf(forEachSample(*image, *block, channel, [](uint8_t& sample, uint8_t& in) { sample = in; }));
}
