// output = mean(a) * guide + mean(b), as in by_luma.cpp, but the coefficients are floats.
#include "imagelib/base/saturate.h"
#include "imagelib/filters/guided/by_channels.h"

namespace kelo {
namespace {

struct FloatCoefficients {
  using Value = float;
  using Sum = double;
  static constexpr bool kSplits = false;

  float count;  // samples in a window

  float slope(float value) const { return value; }
  float offset(float value) const { return value; }
  float mean(double sum) const { return static_cast<float>(sum / count); }
  float start(float offset) const { return offset; }
  uint8_t end(float sum) const { return saturate<uint8_t>(sum + 0.5f); }
};

}  // namespace

Status filterByLumaExactly(Threads threads, const ConstPlane& guide, const ConstPlane& input, const Plane& output,
                           const GuidedSetup& setup) {
  return filterByChannels(threads, std::array{guide}, input, output, setup, FloatCoefficients{setup.count()});
}

}  // namespace kelo
