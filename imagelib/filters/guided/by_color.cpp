// A plane guided by the three channels of a colour picture, I. With means and covariances over a window,
//
//   a = (covariance(I, I) + eps * identity)^-1 * covariance(I, input),  b = mean(input) - a . mean(I),
//   output = mean(a) . I + mean(b),
//
// where the last means are those over all windows that cover a sample. The coefficients are whole numbers.
#include "imagelib/filters/guided/by_channels.h"
#include "imagelib/filters/guided/whole_coefficients.h"

namespace kelo {

Status filterByColor(Threads threads, const VImage& guide, const ConstPlane& input, const Plane& output,
                     const GuidedSetup& setup, const GuidedPrecision& precision) {
  const int pixelBytes = pixelFormat(guide.u32PixelArrayFormat).pixelBits / 8;
  const int skipped = guide.u32PixelArrayFormat == kPixelARGB ? 1 : 0;  // alpha doesn't guide
  std::array<ConstPlane, 3> channels;
  const int64_t size = int64_t{setup.width} * setup.height;
  const OwnedBuffer<uint8_t> memory(nullptr, std::ssize(channels) * size, kGuidedTag);
  if (!memory) return cvAllocationFailure();
  for (int i = 0; i < std::ssize(channels); ++i) {
    const Plane channel = {memory.get() + i * size, setup.width, setup.height, setup.width};
    parallelRows(threads, setup.height, 1, [&](int first, int end) {
      for (int y = first; y < end; ++y) {
        const uint8_t* pixels = plane(guide).row(y) + skipped + i;
        for (int x = 0; x < setup.width; ++x) channel.row(y)[x] = pixels[int64_t{x} * pixelBytes];
      }
    });
    channels[i] = channel;
  }
  return filterByChannels(threads, channels, input, output, setup, WholeCoefficients(setup, precision));
}

}  // namespace kelo
