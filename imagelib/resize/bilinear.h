// Bilinear resampling with whole-number weights, for every sample type and channel layout.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/cv_memory.h"
#include "imagelib/base/plane.h"
#include "imagelib/resize/byte_line.h"
#include "imagelib/resize/taps.h"

namespace kelo {

// The modes differ at halves and below zero: 2.5 becomes 2, 3 and 3 in this order, -2.5 becomes
// -3, -2 and -3.
enum class Rounding { kDown, kHalfUp, kHalfAwayFromZero };

// A line holds exact products of samples and weights, a sum of two lines' products exact ones again: the only rounding
// is the last step's.
template <class SampleType, class LineType, class SumType, Rounding kRounding>
struct Arithmetic {
  using Sample = SampleType;
  using Line = LineType;
  using Sum = SumType;

  template <int kShift>
  static constexpr Sample store(Sum sum) {
    constexpr Sum kHalf = Sum{1} << (kShift - 1);
    if constexpr (kRounding == Rounding::kDown) return static_cast<Sample>(sum >> kShift);
    // A right shift rounds towards minus infinity, so negative sums are negated first to mirror
    // the positive ones. With a shift of 2, -6 stands for -1.5 and gives -((2 + 6) >> 2) = -2.
    if constexpr (kRounding == Rounding::kHalfAwayFromZero)
      if (sum < 0) return static_cast<Sample>(-((kHalf - sum) >> kShift));
    return static_cast<Sample>((sum + kHalf) >> kShift);
  }
};

using RoundedU8 = Arithmetic<uint8_t, uint16_t, uint32_t, Rounding::kHalfUp>;
using RoundedU16 = Arithmetic<uint16_t, uint32_t, uint32_t, Rounding::kHalfUp>;
using RoundedS16 = Arithmetic<int16_t, int32_t, int64_t, Rounding::kHalfAwayFromZero>;
using RoundedU32 = Arithmetic<uint32_t, uint64_t, uint64_t, Rounding::kHalfUp>;
using RoundedS32 = Arithmetic<int32_t, int64_t, int64_t, Rounding::kHalfUp>;
using TruncatedU8 = Arithmetic<uint8_t, uint16_t, uint32_t, Rounding::kDown>;
using TruncatedU8Wide = Arithmetic<uint8_t, uint32_t, uint32_t, Rounding::kDown>;  // for 12-bit weights

// Which channel of a source pixel each channel of a target pixel comes from.
template <int kChannels>
struct SameChannels {
  static constexpr int kSource = kChannels;
  static constexpr int kTarget = kChannels;
  static constexpr int source(int channel) { return channel; }
};
// Target channels 0, 1 and 2 read source channels 2, 1 and 0; the fourth source channel is
// dropped.
struct RgbaToBgr {
  static constexpr int kSource = 4;
  static constexpr int kTarget = 3;
  static constexpr int source(int channel) { return 2 - channel; }
};

// Fills lines with the products of one source row.
template <class Axis, class Type, class Channels>
class LineResampler {
 public:
  // Extra elements that a line needs behind its samples. This version writes exactly its count, so
  // none.
  static constexpr int kSlack = 0;
  using Sample = typename Type::Sample;
  using Line = typename Type::Line;

  // Has to succeed before resample is called. The taps depend only on the two widths, so they are
  // worked out once and serve all rows.
  bool create(void* manager, int sourcePixels, int targetPixels) {
    count_ = targetPixels;
    taps_ = cvBuffer<Tap>(manager, targetPixels, "LineResampler");
    if (!taps_) return false;
    const Axis axis(sourcePixels, targetPixels);
    for (int x = 0; x < targetPixels; ++x) taps_[x] = axis(x);
    return true;
  }

  // The two weights add up to kOne, so a result never exceeds the largest sample times kOne, and
  // Line has to hold that. With 8 weight bits a byte gives at most 255 * 256 = 65280, which fits
  // 16 bits; 12 bits need the wider line.
  void resample(const Sample* row, Line* line) const {
    constexpr Line kOne = Line{1} << Axis::kWeightBits;
    for (int x = 0; x < count_; ++x) {
      // Taps count pixels, the row counts samples, hence the factor.
      const Sample* first = row + taps_[x].first * Channels::kSource;
      const Sample* second = row + taps_[x].second * Channels::kSource;
      const auto weight = static_cast<Line>(taps_[x].weight);
      for (int k = 0; k < Channels::kTarget; ++k)
        *line++ =
            static_cast<Line>((kOne - weight) * first[Channels::source(k)] + weight * second[Channels::source(k)]);
    }
  }

 private:
  CvBuffer<Tap> taps_;
  int count_ = 0;
};

// Bytes with 16-bit products go through ByteLine instead, with the same interface, so
// BilinearResize need not know which version it holds.
template <class Axis, class Type, class Channels>
requires std::is_same_v<typename Type::Sample, uint8_t> && std::is_same_v<typename Type::Line, uint16_t>
class LineResampler<Axis, Type, Channels> {
 public:
  static constexpr int kSlack = ByteLine::kSlack;

  bool create(void* manager, int sourcePixels, int targetPixels) {
    // ByteLine is told only the first sample of each pair, the second lying one step further. A
    // source of one pixel has no neighbour, and a step of 0 makes it pair with itself.
    const int step = sourcePixels > 1 ? Channels::kSource : 0;
    if (!line_.create(manager, targetPixels * Channels::kTarget, step, sourcePixels * Channels::kSource)) return false;
    const Axis axis(sourcePixels, targetPixels);
    for (int x = 0; x < targetPixels; ++x) {
      const Tap tap = pairOf(axis(x), sourcePixels);
      for (int k = 0; k < Channels::kTarget; ++k)
        line_.set(x * Channels::kTarget + k, tap.first * Channels::kSource + Channels::source(k), tap.weight);
    }
    // Comes after the last set and before the first resample.
    line_.prepare();
    return true;
  }

  void resample(const uint8_t* row, uint16_t* line) const { line_.resample(row, line); }

 private:
  ByteLine line_;
};

// From one plane into another; their widths count samples. Has all memory from the start, so that an image of several
// planes is resized as a whole or not at all.
template <class Axis, class Type, class Channels>
class BilinearResize {
 public:
  using Source = PlaneOf<const typename Type::Sample>;
  using Target = PlaneOf<typename Type::Sample>;

  // Members are initialised in the order of their declaration: lineLength_ has to come before
  // memory_, and isReady_ last, since it tests memory_ and calls create on resampler_. Widths are
  // divided by the channels because the resampler counts pixels.
  BilinearResize(void* manager, Source source, Target target)
      : source_(source),
        target_(target),
        lineLength_(target.width + int64_t{resampler_.kSlack}),
        memory_(cvBuffer<Line>(manager, 2 * lineLength_, "resizeBilinear")),
        isReady_(memory_ &&
                 resampler_.create(manager, source.width / Channels::kSource, target.width / Channels::kTarget)) {}
  explicit operator bool() const { return isReady_; }

  // Rows [firstRow, endRow) of the target.
  void fill(int firstRow, int endRow) const {
    using Sum = typename Type::Sum;
    constexpr int kBits = Axis::kWeightBits;
    // Built from the full heights, not the range, so that bands filled separately join without a
    // seam.
    const Axis down(source_.height, target_.height);
    const int width = target_.width;
    // Though fill is const, it writes its lines into memory_. Two calls at the same time on one
    // object would spoil each other's lines, so parallel bands need an object each.
    LinePair<Line> lines(memory_.get(), memory_.get() + lineLength_);
    for (int y = firstRow; y < endRow; ++y) {
      const Tap tap = down(y);
      lines.moveTo(tap.first, tap.second, [&](int row, Line* line) { resampler_.resample(source_.row(row), line); });
      const Line *upper = lines.upper(), *lower = lines.lower();
      // Both axes scale by 2 to the power of kBits, so store shifts by twice that: a flat area of
      // value s gives s << 2 * kBits and comes out as s.
      const Sum lowerWeight = static_cast<Sum>(tap.weight), upperWeight = (Sum{1} << kBits) - lowerWeight;
      typename Type::Sample* out = target_.row(y);
      for (int x = 0; x < width; ++x)
        out[x] = Type::template store<2 * kBits>(upper[x] * upperWeight + lower[x] * lowerWeight);
    }
  }

 private:
  using Line = typename Type::Line;
  Source source_;
  Target target_;
  LineResampler<Axis, Type, Channels> resampler_;
  int64_t lineLength_;
  CvBuffer<Line> memory_;
  bool isReady_;
};

template <class Axis, class Type, class Channels>
Status resizeBilinear(void* manager, PlaneOf<const typename Type::Sample> source, PlaneOf<typename Type::Sample> target,
                      int firstRow, int endRow) {
  // Every call has its own buffers, and nothing is written to the target if they can't be had.
  const BilinearResize<Axis, Type, Channels> resize(manager, source, target);
  if (!resize) return cvAllocationFailure();
  resize.fill(firstRow, endRow);
  return {};
}

}  // namespace kelo
