#pragma once

#include "imagelib/base/saturate.h"
#include "imagelib/filters/guided/methods.h"

namespace kelo {

// Coefficients of 16 bits for filterByChannels.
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
        one_(static_cast<float>(1 << slopeBits_)) {}

  Value slope(float value) const { return saturate<int16_t>(value * one_); }
  Value offset(float value) const { return saturate<int16_t>(value * (one_ / 256)); }
  Value mean(Sum sum) const { return saturate<int16_t>((sum * share_ + meanHalf_) >> meanBits_); }
  int start(Value offset) const { return 256 * offset + slopeHalf_; }
  uint8_t end(int sum) const { return saturateU8(sum >> slopeBits_); }

 private:
  int slopeBits_, meanBits_, slopeHalf_, meanHalf_;
  int share_;  // of one window sample
  float one_;
};

}  // namespace kelo
