// For tests: the frames of every format as samples of luma and both chromas.
#pragma once

#include <algorithm>
#include <vector>

#include "kelo/image.h"

namespace kelo::testing {

// The samples of one colour; of those in two bytes the upper one.
struct Channel {
  uint8_t* data;
  int64_t pitch;
  int step, width, height;
};

inline std::vector<Channel> channelsOf(const VImage& image) {
  const int width = image.i32Width, height = image.i32Height;
  const auto luma = [&](int offset, int step) {
    return Channel{image.ppu8Plane[0] + offset, image.pi32Pitch[0], step, width, height};
  };
  const auto chroma = [&](int plane, int offset, int step) {
    return Channel{image.ppu8Plane[plane] + offset, image.pi32Pitch[plane], step, width / 2, height / 2};
  };
  switch (image.u32PixelArrayFormat) {
    case kPixelNV21:
      return {luma(0, 1), chroma(1, 1, 2), chroma(1, 0, 2)};
    case kPixelNV12:
      return {luma(0, 1), chroma(1, 0, 2), chroma(1, 1, 2)};
    case kPixelI420:
      return {luma(0, 1), chroma(1, 0, 1), chroma(2, 0, 1)};
    case kPixelYV12:
      return {luma(0, 1), chroma(2, 0, 1), chroma(1, 0, 1)};
    case kPixelP010:
      return {luma(1, 2), chroma(1, 1, 4), chroma(1, 3, 4)};
    default:
      return {luma(0, 1)};
  }
}

// Between any two formats of frames.
inline void copyPicture(const VImage& from, const VImage& to) {
  const std::vector<Channel> source = channelsOf(from), target = channelsOf(to);
  for (size_t i = 0; i < std::min(source.size(), target.size()); ++i)
    for (int y = 0; y < source[i].height; ++y)
      for (int x = 0; x < source[i].width; ++x)
        target[i].data[y * target[i].pitch + x * target[i].step] =
            source[i].data[y * source[i].pitch + x * source[i].step];
}

}  // namespace kelo::testing
