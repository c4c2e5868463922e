#pragma once

#include "imagelib/base/saturate.h"
#include "imagelib/filters/guided/methods.h"

namespace kelo {

// Coefficients of 16 bits for filterByChannels. In small windows their means are as exact as a reciprocal of meanBits,
// on which callers rely; in wide ones that would darken the picture, up to black.
class WholeCoefficients {
 public:
  using Value = int16_t;
  using Sum = int32_t;
  static constexpr bool kSplits = true;

  WholeCoefficients(const GuidedSetup& setup, const GuidedPrecision& precision)
      : slopeBits_(precision.slopeBits),
        meanBits_(precision.meanBits),
        slopeHalf_(precision.half(slopeBits_)),
        meanHalf_(precision.half(meanBits_)),
        share_(static_cast<int>(static_cast<float>(1 << meanBits_) / setup.count())),
        wideShare_(setup.count() > kSmallWindow ? (int64_t{1} << kWideBits) / static_cast<int64_t>(setup.count()) : 0),
        wideHalf_(precision.rounded ? int64_t{1} << (kWideBits - 1) : 0),
        one_(static_cast<float>(1 << slopeBits_)) {}

  Value slope(float value) const { return saturate<int16_t>(value * one_); }
  Value offset(float value) const { return saturate<int16_t>(value * (one_ / 256)); }
  Value mean(Sum sum) const {
    if (wideShare_ != 0) return saturate<int16_t>((sum * wideShare_ + wideHalf_) >> kWideBits);
    return saturate<int16_t>((sum * share_ + meanHalf_) >> meanBits_);
  }
  int start(Value offset) const { return 256 * offset + slopeHalf_; }
  uint8_t end(int sum) const { return saturateU8(sum >> slopeBits_); }

 private:
  static constexpr int kSmallWindow = 100, kWideBits = 32;
  int slopeBits_, meanBits_, slopeHalf_, meanHalf_;
  int share_;  // of one window sample
  int64_t wideShare_, wideHalf_;
  float one_;
};

}  // namespace kelo
