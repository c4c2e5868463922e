// Frames and templates for tests of what merges them.
#pragma once

#include "kelo/blend.h"
#include "testing/guarded_image.h"

namespace kelo::testing {

// Values as stored, with chroma centred on 128. As ints they print as numbers when an assertion
// fails.
struct YuvPixel {
  int y, u, v;
};

// The four pixels of a 2 x 2 block share their chroma: (5, 3) reads row 1 of the chroma plane,
// from byte 4 on in the interleaved formats. A format other than YV12 and NV21 is read as NV12.
inline YuvPixel pixelAt(const VImage& image, int x, int y) {
  const int luma = plane(image).row(y)[x];
  const uint8_t* chroma = plane(image, 1).row(y / 2);
  if (image.u32PixelArrayFormat == kPixelYV12) return {luma, plane(image, 2).row(y / 2)[x / 2], chroma[x / 2]};
  const uint8_t* pair = chroma + x / 2 * 2;
  return image.u32PixelArrayFormat == kPixelNV21 ? YuvPixel{luma, pair[1], pair[0]} : YuvPixel{luma, pair[0], pair[1]};
}

// Chroma of 128 makes the frame gray.
inline GuardedImage frameOf(int width, int height, int y) {
  GuardedImage frame(kPixelNV21, width, height);
  frame.fill(0, static_cast<uint8_t>(y)).fill(1, 128);
  return frame;
}

inline GuardedImage blackTemplate(int width, int height) {
  GuardedImage templ(kPixelBGRA, width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < 4 * width; ++x) plane(*templ).row(y)[x] = x % 4 == 3 ? 255 : 0;
  return templ;
}

// A third of its pixels covers nothing and a third all; some channels are empty.
inline GuardedImage randomTemplate(int width, int height, std::mt19937& random, uint32_t format = kPixelBGRA) {
  GuardedImage templ(format, width, height);
  templ.fillRandom(random);
  const Plane bytes = plane(*templ);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < bytes.width; ++x) {
      const bool isAlpha = format == kPixelGray || x % 4 == 3;
      // A third of the alphas becomes 0 here. Half of the rest becomes 255 below, where the test
      // for zero keeps the cleared ones clear, so the last third stays partly transparent.
      if (random() % (isAlpha ? 3 : 8) == 0) bytes.row(y)[x] = 0;
      if (isAlpha && random() % 2) bytes.row(y)[x] |= bytes.row(y)[x] ? 255 : 0;
    }
  return templ;
}

// Over the whole frame, in place.
inline int64_t mergeWhole(GuardedImage& image, GuardedImage& templ, int level, uint32_t mode, uint32_t meanColor = 0) {
  return _MergeImgTempl_ROI(nullptr, nullptr, image.get(), templ.get(), 1, level, mode, image.get(), 1, nullptr,
                            meanColor, nullptr);
}

}  // namespace kelo::testing
