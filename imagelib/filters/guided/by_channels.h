// A plane guided by the channels of another picture: one of luma, or three colours. The kind of coefficients says how
// they are kept, averaged and applied:
//
//   struct Coefficients {
//     using Value, Sum;                               // of one coefficient, and of those in a window
//     static constexpr bool kSplits;                  // whether sums are the same wherever they begin
//     Value slope(float), offset(float) const;        // to be kept
//     Value mean(Sum) const;                          // of a window's sum
//     auto start(Value offset) const;                 // what slope * sample is added to
//     uint8_t end(auto sum) const;
//   };
#pragma once

#include <array>
#include <optional>

#include "imagelib/base/cv_log.h"
#include "imagelib/filters/guided/reduced_plane.h"

namespace kelo {

// Both solve matrix * slopes = target for a symmetric matrix; zero where it has no single solution.
inline std::array<float, 1> solve(const float (&m)[1][1], const float (&v)[1]) {
  return {m[0][0] > 0 ? v[0] / m[0][0] : 0};
}
inline std::array<float, 3> solve(const float (&m)[3][3], const float (&v)[3]) {
  const float c00 = m[1][1] * m[2][2] - m[1][2] * m[1][2], c01 = m[0][2] * m[1][2] - m[0][1] * m[2][2],
              c02 = m[0][1] * m[1][2] - m[0][2] * m[1][1], c11 = m[0][0] * m[2][2] - m[0][2] * m[0][2],
              c12 = m[0][1] * m[0][2] - m[0][0] * m[1][2], c22 = m[0][0] * m[1][1] - m[0][1] * m[0][1];
  const float determinant = m[0][0] * c00 + m[0][1] * c01 + m[0][2] * c02;
  if (!(determinant > 0)) return {};
  return {(c00 * v[0] + c01 * v[1] + c02 * v[2]) / determinant, (c01 * v[0] + c11 * v[1] + c12 * v[2]) / determinant,
          (c02 * v[0] + c12 * v[1] + c22 * v[2]) / determinant};
}

// Window statistics of a guide of several channels and of the input behind them.
template <int kChannels>
class GuideStatistics {
 public:
  GuideStatistics(const GuidedSetup& setup, const std::array<ReducedPlane, kChannels + 1>& planes)
      : setup_(setup), planes_(planes) {
    for (int i = 0; i < kSums; ++i) sums_[i].emplace(windowsOf(setup));
  }
  bool ready() const {
    return std::all_of(sums_.begin(), sums_.end(), [](const auto& sums) { return static_cast<bool>(*sums); });
  }

  // store(x, slopes, offset) takes each window of a row.
  template <class Store>
  void row(int y, Store&& store) {
    std::array<const uint32_t*, kSums> at;
    int next = 0;
    for (int i = 0; i <= kChannels; ++i, ++next) at[next] = sums_[next]->at(y, valuesOf(planes_[i].plane()));
    for (int i = 0; i < kChannels; ++i)
      for (int j = i; j <= kChannels; ++j, ++next)
        at[next] = sums_[next]->at(y, productsOf(planes_[i].plane(), planes_[j].plane()));

    const float count = setup_.count(), share = 1 / count, regular = count * setup_.variance;
    for (int x = 0; x < setup_.reducedWidth; ++x) {
      float sum[kChannels + 1], matrix[kChannels][kChannels], target[kChannels];
      for (int i = 0; i <= kChannels; ++i) sum[i] = static_cast<float>(at[i][x]);
      int pair = kChannels + 1;
      for (int i = 0; i < kChannels; ++i) {
        for (int j = i; j < kChannels; ++j)
          matrix[i][j] = matrix[j][i] = static_cast<float>(at[pair++][x]) - sum[i] * share * sum[j];
        matrix[i][i] += regular;
        target[i] = static_cast<float>(at[pair++][x]) - sum[i] * share * sum[kChannels];
      }
      const std::array<float, kChannels> slopes = solve(matrix, target);
      float offset = sum[kChannels];
      for (int i = 0; i < kChannels; ++i) offset -= slopes[i] * sum[i];
      store(x, slopes, offset * share);
    }
  }

 private:
  static constexpr int kSums = kChannels + 1 + kChannels * (kChannels + 3) / 2;
  const GuidedSetup& setup_;
  const std::array<ReducedPlane, kChannels + 1>& planes_;
  std::array<std::optional<BoxSums<uint32_t>>, kSums> sums_;
};

// Has copies of all that it reads, which the bytes that it writes can't change.
template <class Coefficients, class Lines, size_t kChannels>
void applyRow(Coefficients kind, Lines lines, std::array<const uint8_t*, kChannels> guide, int width, uint8_t* out) {
  for (int x = 0; x < width; ++x) {
    auto sum = kind.start(lines[kChannels][x]);
    for (size_t i = 0; i < kChannels; ++i) sum += lines[i][x] * guide[i][x];
    out[x] = kind.end(sum);
  }
}

template <class Coefficients, size_t kChannels>
Status filterByChannels(Threads threads, const std::array<ConstPlane, kChannels>& guide, const ConstPlane& input,
                        const Plane& output, const GuidedSetup& setup, const Coefficients& kind) {
  using Value = typename Coefficients::Value;
  using Lines = std::array<Value*, kChannels + 1>;
  std::array<ReducedPlane, kChannels + 1> reduced;
  for (size_t i = 0; i <= kChannels; ++i)
    if (!reduced[i].create(setup) || !reduced[i].reduce(threads, i < kChannels ? guide[i] : input))
      return cvAllocationFailure();

  const int width = setup.reducedWidth, height = setup.reducedHeight;
  const int64_t size = int64_t{width} * height;
  const OwnedBuffer<Value> memory(nullptr, (kChannels + 1) * size, kGuidedTag);
  if (!memory) return cvAllocationFailure();
  const auto coefficients = [&](size_t i, int row) { return memory.get() + i * size + int64_t{row} * width; };
  KELO_RETURN_IF_ERROR(parallelRows(threads, height, 1, [&](int first, int end) -> Status {
    GuideStatistics<kChannels> statistics(setup, reduced);
    if (!statistics.ready()) return cvAllocationFailure();
    for (int y = first; y < end; ++y)
      statistics.row(y, [&](int x, const std::array<float, kChannels>& slopes, float offset) {
        for (size_t i = 0; i < kChannels; ++i) coefficients(i, y)[x] = kind.slope(slopes[i]);
        coefficients(kChannels, y)[x] = kind.offset(offset);
      });
    return {};
  }));

  const auto apply = [&](int y, const Lines& lines) {
    std::array<const uint8_t*, kChannels> in;
    for (size_t i = 0; i < kChannels; ++i) in[i] = guide[i].row(y);
    applyRow(kind, lines, in, setup.width, output.row(y));
  };
  return parallelRows(Coefficients::kSplits ? threads : Threads(), setup.height, 1, [&](int first, int end) -> Status {
    using Windows = BoxSums<typename Coefficients::Sum>;
    std::array<std::optional<Windows>, kChannels + 1> windows;
    for (auto& sums : windows)
      if (!sums.emplace(nullptr, width, height, setup.radius, Border::kMirrored, kGuidedTag))
        return cvAllocationFailure();
    const auto meanRows = [&](int y, const Lines& lines) {
      for (size_t i = 0; i <= kChannels; ++i) {
        const auto* sum = windows[i]->at(y, [&](int row) {
          return [values = coefficients(i, row)](int x) { return typename Coefficients::Sum{values[x]}; };
        });
        for (int x = 0; x < width; ++x) lines[i][x] = kind.mean(sum[x]);
      }
    };
    const bool done = enlargeRows<Value, kChannels + 1>(enlargedSize(setup), first, end, kGuidedTag, meanRows, apply);
    return done ? Status() : cvAllocationFailure();
  });
}

}  // namespace kelo
