// Resizing by exactly a half, a quarter, two and four, straight from the source rows. The three families of resizes
// choose among these, since callers rely on their values:
//
//                        half   quarter             double               fourfold
//   computer-vision base mean   centre, truncated   nested               rounded twice
//   ozkResizeFix         mean   mean of means       nested               rounded twice
//   blocks               mean   centre, rounded     nested               rounded once
//   chroma of NV21       mean   as its luma         one rounding         rounded twice
//
// Planes hold kChannels interleaved channels, and their widths count samples. Each target row depends on source rows
// alone, so that any split into ranges of rows gives the same result.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/cv_memory.h"
#include "imagelib/base/plane.h"
#include "imagelib/resize/halve_bytes.h"
#include "imagelib/resize/taps.h"

namespace kelo {

enum class Ratio { kOther, kHalf, kQuarter, kDouble, kFourfold };

inline Ratio exactRatio(int sourceWidth, int sourceHeight, int targetWidth, int targetHeight) {
  const auto times = [&](int factor) {
    return targetWidth == factor * sourceWidth && targetHeight == factor * sourceHeight;
  };
  const auto parts = [&](int factor) {
    return sourceWidth == factor * targetWidth && sourceHeight == factor * targetHeight;
  };
  return parts(2)   ? Ratio::kHalf
         : parts(4) ? Ratio::kQuarter
         : times(2) ? Ratio::kDouble
         : times(4) ? Ratio::kFourfold
                    : Ratio::kOther;
}

// Wide enough for the weighted sums of a sample type.
template <class T>
using SumOf = std::conditional_t<sizeof(T) == 4, int64_t, int32_t>;

template <class Sum>
constexpr Sum mean4(Sum a, Sum b, Sum c, Sum d) {
  return (a + b + c + d + 2) >> 2;
}

// Each target pixel is the rounded mean of its 2 x 2 block.
template <int kChannels, class T>
void halve(PlaneOf<const T> source, PlaneOf<T> target, int firstRow, int endRow) {
  if constexpr (std::is_same_v<T, uint8_t> && kChannels <= 2)
    return halveBytes<kChannels>(source, target, firstRow, endRow);
  const int width = target.width / kChannels;
  for (int y = firstRow; y < endRow; ++y) {
    const T *top = source.row(2 * y), *bottom = source.row(2 * y + 1);
    T* out = target.row(y);
    for (int x = 0; x < width; ++x)
      for (int k = 0; k < kChannels; ++k) {
        const int left = 2 * kChannels * x + k, right = left + kChannels;
        out[kChannels * x + k] = static_cast<T>(mean4<SumOf<T>>(top[left], top[right], bottom[left], bottom[right]));
      }
  }
}

// Each target pixel is the mean of the centre 2 x 2 pixels of its 4 x 4 block; a bias of 2 rounds, 0 truncates.
template <int kChannels, class T>
void quarterByCentre(PlaneOf<const T> source, PlaneOf<T> target, int firstRow, int endRow, int bias) {
  const int width = target.width / kChannels;
  for (int y = firstRow; y < endRow; ++y) {
    const T *top = source.row(4 * y + 1), *bottom = source.row(4 * y + 2);
    T* out = target.row(y);
    for (int x = 0; x < width; ++x)
      for (int k = 0; k < kChannels; ++k) {
        const int left = kChannels * (4 * x + 1) + k, right = left + kChannels;
        out[kChannels * x + k] =
            static_cast<T>((SumOf<T>{top[left]} + top[right] + bottom[left] + bottom[right] + bias) >> 2);
      }
  }
}

// Each target pixel is the rounded mean of the rounded means of the four 2 x 2 blocks that it covers.
template <int kChannels>
void quarterByMeans(ConstPlane source, Plane target) {
  const int width = target.width / kChannels;
  const ptrdiff_t pitch = source.pitch;
  for (int y = 0; y < target.height; ++y) {
    const uint8_t* rows = source.row(4 * y);
    uint8_t* out = target.row(y);
    for (int x = 0; x < width; ++x)
      for (int k = 0; k < kChannels; ++k) {
        const auto block = [&](int row, int column) {
          const uint8_t* top = rows + row * pitch + kChannels * (4 * x + column) + k;
          const uint8_t* bottom = top + pitch;
          return mean4<int>(top[0], top[kChannels], bottom[0], bottom[kChannels]);
        };
        out[kChannels * x + k] = static_cast<uint8_t>(mean4(block(0, 0), block(0, 2), block(2, 0), block(2, 2)));
      }
  }
}

// A target pixel of a doubled plane lies a quarter away from the nearest source pixel, towards the next column and row.
// Both functions take the samples in the nearer row, then in the farther one, the nearer column first.
template <class Sum>
constexpr Sum meanUp(Sum a, Sum b) {
  return (a + b + 1) >> 1;
}
struct NestedMeans {
  template <class Sum>
  static constexpr Sum blend(Sum near, Sum nearNext, Sum far, Sum farNext) {
    const Sum nearRow = meanUp(near, meanUp(near, nearNext)), farRow = meanUp(far, meanUp(far, farNext));
    return meanUp(nearRow, meanUp(nearRow, farRow));
  }
};
struct OneRounding {
  template <class Sum>
  static constexpr Sum blend(Sum near, Sum nearNext, Sum far, Sum farNext) {
    return (9 * near + 3 * nearNext + 3 * far + farNext + 8) >> 4;
  }
};

template <int kChannels, class Blend, class T>
void doubleRow(const T* near, const T* far, int samples, T* out) {
  for (int k = 0; k < kChannels; ++k) {
    out[k] = near[k];
    out[2 * samples - kChannels + k] = near[samples - kChannels + k];
  }
  for (int x = 0; x + kChannels < samples; x += kChannels)
    for (int k = 0; k < kChannels; ++k) {
      const SumOf<T> a = near[x + k], b = near[x + kChannels + k], c = far[x + k], d = far[x + kChannels + k];
      out[2 * x + kChannels + k] = static_cast<T>(Blend::blend(a, b, c, d));
      out[2 * x + 2 * kChannels + k] = static_cast<T>(Blend::blend(b, a, d, c));
    }
}

// The first and last rows have no farther one and are always blended by nested means; edge columns copy the nearer row.
template <int kChannels, class Blend, class T>
void enlargeTwice(PlaneOf<const T> source, PlaneOf<T> target, int firstRow, int endRow) {
  for (int y = firstRow; y < endRow; ++y) {
    const int near = y / 2, far = std::clamp(y % 2 ? near + 1 : near - 1, 0, source.height - 1);
    if (near == far)
      doubleRow<kChannels, NestedMeans>(source.row(near), source.row(far), source.width, target.row(y));
    else
      doubleRow<kChannels, Blend>(source.row(near), source.row(far), source.width, target.row(y));
  }
}

// Target positions 4m + 2 to 4m + 5 lie one, three, five and seven eighths of the way from source position m to the
// next; outside the first and last pixel centres the edge repeats.
struct EighthTap {
  int first, second, weight;
  EighthTap(int position, int last) {
    const int before = (position + 2) / 4 - 1;
    first = std::max(before, 0);
    second = std::min(before + 1, last);
    weight = 2 * ((position + 2) % 4) + 1;
  }
};

// RoundedTwice rounds the lines as well as their blend, RoundedOnce the blend alone.
template <class T>
struct RoundedTwice {
  using Line = T;
  static constexpr T round(SumOf<T> sum) { return static_cast<T>((sum + 4) >> 3); }
  static constexpr Line line(SumOf<T> sum) { return round(sum); }
  static constexpr T blend(SumOf<T> sum) { return round(sum); }
};
struct RoundedOnce {
  using Line = uint16_t;
  static constexpr Line line(int32_t sum) { return static_cast<Line>(sum); }
  static constexpr uint8_t blend(int32_t sum) { return static_cast<uint8_t>((sum + 32) >> 6); }
};

// Has all memory from the start, as BilinearResize.
template <int kChannels, class Rounded, class T>
class FourfoldResize {
 public:
  FourfoldResize(void* manager, PlaneOf<const T> source, PlaneOf<T> target)
      : source_(source),
        target_(target),
        memory_(cvBuffer<Line>(manager, 2 * int64_t{target.width}, "enlargeFourTimes")) {}
  explicit operator bool() const { return static_cast<bool>(memory_); }

  // Rows [firstRow, endRow) of the target.
  void fill(int firstRow, int endRow) const {
    const int width = target_.width;
    LinePair<Line> lines(memory_.get(), memory_.get() + width);
    for (int y = firstRow; y < endRow; ++y) {
      const EighthTap tap(y, source_.height - 1);
      lines.moveTo(tap.first, tap.second, [this](int row, Line* line) { resample(source_.row(row), line); });
      const Line *upper = lines.upper(), *lower = lines.lower();
      const Sum weight = tap.weight;
      T* out = target_.row(y);
      for (int x = 0; x < width; ++x) out[x] = Rounded::blend((8 - weight) * upper[x] + weight * lower[x]);
    }
  }

 private:
  using Line = typename Rounded::Line;
  using Sum = SumOf<T>;

  void resample(const T* samples, Line* line) const {
    const auto edge = [&](int x, int k) { return Rounded::line(Sum{8} * samples[x + k]); };
    const int lastPixel = source_.width - kChannels, width = target_.width;
    for (int k = 0; k < kChannels; ++k) {
      line[k] = line[kChannels + k] = edge(0, k);
      line[width - 2 * kChannels + k] = line[width - kChannels + k] = edge(lastPixel, k);
    }
    for (int x = 0; x < lastPixel; x += kChannels)
      for (int phase = 0; phase < 4; ++phase)
        for (int k = 0; k < kChannels; ++k) {
          const Sum weight = 2 * phase + 1;
          line[4 * x + (2 + phase) * kChannels + k] =
              Rounded::line((8 - weight) * samples[x + k] + weight * samples[x + kChannels + k]);
        }
  }

  PlaneOf<const T> source_;
  PlaneOf<T> target_;
  CvBuffer<Line> memory_;
};

template <int kChannels, class Rounded, class T>
Status enlargeFourTimes(void* manager, PlaneOf<const T> source, PlaneOf<T> target, int firstRow, int endRow) {
  const FourfoldResize<kChannels, Rounded, T> resize(manager, source, target);
  if (!resize) return cvAllocationFailure();
  resize.fill(firstRow, endRow);
  return {};
}

}  // namespace kelo
