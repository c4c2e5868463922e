// A plane guided by another one. With means and covariances over a window,
//
//   a = covariance(guide, input) / (variance(guide) + eps),  b = mean(input) - a * mean(guide),
//   output = mean(a) * guide + mean(b),
//
// where the last means are those over all windows that cover a sample. The coefficients are whole numbers.
#include "imagelib/filters/guided/by_channels.h"
#include "imagelib/filters/guided/whole_coefficients.h"

namespace kelo {

Status filterByLuma(Threads threads, const ConstPlane& guide, const ConstPlane& input, const Plane& output,
                    const GuidedSetup& setup, const GuidedPrecision& precision) {
  return filterByChannels(threads, std::array{guide}, input, output, setup, WholeCoefficients(setup, precision));
}

}  // namespace kelo
