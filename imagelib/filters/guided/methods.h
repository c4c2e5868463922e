// The ways of the guided filter for bytes. In each window the output is a line through the guide's values,
// a * guide + b: steep where the guide varies, flat where it doesn't.
#pragma once

#include <optional>

#include "imagelib/filters/guided_filter.h"

namespace kelo {

struct GuidedSetup {
  int width, height;                // of the result
  int reducedWidth, reducedHeight;  // of the statistics
  int radius;                       // of the windows there
  float variance;                   // that a window needs to keep half of its contrast

  // Nothing for a filter that fits no picture of this size.
  static std::optional<GuidedSetup> of(int width, int height, const GuidedFilter& filter);
  float count() const { return static_cast<float>((2 * radius + 1) * (2 * radius + 1)); }
};

// Coefficients of 16 bits: `a` has slopeBits fraction bits, b eight fewer. Window means multiply by 1 / count with
// meanBits.
struct GuidedPrecision {
  int slopeBits;
  int meanBits;
  bool rounded;  // else every step rounds down

  int half(int bits) const { return rounded ? 1 << (bits - 1) : 0; }
};

Status filterBySelf(Threads threads, const ConstPlane& source, const Plane& output, const GuidedSetup& setup);
Status filterByLuma(Threads threads, const ConstPlane& guide, const ConstPlane& input, const Plane& output,
                    const GuidedSetup& setup, const GuidedPrecision& precision);
Status filterByLumaExactly(Threads threads, const ConstPlane& guide, const ConstPlane& input, const Plane& output,
                           const GuidedSetup& setup);
Status filterByColor(Threads threads, const VImage& guide, const ConstPlane& input, const Plane& output,
                     const GuidedSetup& setup, const GuidedPrecision& precision);

}  // namespace kelo
