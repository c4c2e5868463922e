/*
 * Resizes a byte plane by area in one of three ways. Whole ratios on both sides average equal
 * blocks; other reductions list for each axis which source positions a target position covers and
 * how much, then add up weighted rows. As soon as one side grows, both are interpolated between
 * two neighbours with whole-number weights. The last two ways get their working memory before they
 * write, so a failed allocation leaves the target untouched.
 */
#include "imagelib/resize/area_resize.h"

#include <algorithm>
#include <cmath>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/cv_memory.h"
#include "imagelib/base/saturate.h"
#include "imagelib/resize/taps.h"

namespace kelo {
namespace {

// Of a mean. Halves are rounded up.
uint8_t roundToByte(float value) {
  // The cast cuts off the fraction, which is then compared with a half: 2.5 gives 2 + 1 = 3. This
  // holds for values from 0 up, as means of bytes are.
  const int whole = static_cast<int>(value);
  return saturateU8(whole + (value - static_cast<float>(whole) >= 0.5f));
}

// Each target pixel covers the same whole number of source pixels.
void averageWholeCells(ConstPlane source, Plane target, int cellWidth, int cellHeight) {
  const float share = 1.0f / static_cast<float>(cellWidth * cellHeight);
  for (int y = 0; y < target.height; ++y)
    for (int x = 0; x < target.width; ++x) {
      // An int holds the sum for cells of up to about 8.4 million pixels of value 255.
      int sum = 0;
      for (int row = 0; row < cellHeight; ++row) {
        const uint8_t* cell = source.row(y * cellHeight + row) + x * cellWidth;
        for (int column = 0; column < cellWidth; ++column) sum += cell[column];
      }
      target.row(y)[x] = roundToByte(static_cast<float>(sum) * share);
    }
}

// A source position that a target position covers, wholly or in part.
struct Cover {
  int source;
  int target;
  float weight;
};

// Sorted by target, then by source; at most two entries for each source position.
int ozkResizeAreaTable(int source, int target, double scale, Cover* covers) {
  // Shares below a thousandth of a pixel are mostly rounding noise of the scale and get no entry.
  // For 5 to 2 the scale is 2.5: target 0 takes sources 0, 1 and 2 with 0.4, 0.4 and 0.2, target 1
  // takes 2, 3 and 4 with 0.2, 0.4 and 0.4.
  constexpr double kNegligible = 0.001;
  Cover* next = covers;
  for (int position = 0; position < target; ++position) {
    const double start = position * scale, end = start + scale;
    // The last cell may reach past the source through rounding, so weights are divided by the part
    // that lies inside.
    const double cell = std::min(scale, source - start);
    // last is kept inside the source, and first never passes it, so no entry names a position
    // beyond the end.
    const int last = std::min(static_cast<int>(end), source - 1);
    const int first = std::min(static_cast<int>(start) + 1, last);
    if (first - start > kNegligible) *next++ = {first - 1, position, static_cast<float>((first - start) / cell)};
    for (int k = first; k < last; ++k) *next++ = {k, position, static_cast<float>(1 / cell)};
    if (end - last > kNegligible)
      *next++ = {last, position, static_cast<float>(std::min({end - last, 1.0, cell}) / cell)};
  }
  return static_cast<int>(next - covers);
}

// What the target positions cover of a row, each the same number of samples, so that no processor has to guess.
class CoveredSamples {
 public:
  CoveredSamples(const Cover* covers, int count, int source, int target) : width_(target) {
    // The longest run of entries for one target sets the number of samples for all; shorter runs
    // are padded with zero weights.
    for (int i = 0, run = 0; i < count; ++i) {
      run = i > 0 && covers[i].target == covers[i - 1].target ? run + 1 : 1;
      samples_ = std::max(samples_, run);
    }
    firsts_ = cvBuffer<int32_t>(nullptr, width_, "resizeArea");
    weights_ = cvBuffer<float>(nullptr, int64_t{width_} * samples_, "resizeArea");
    if (!*this) return;
    std::fill_n(firsts_.get(), width_, 0);
    std::fill_n(weights_.get(), int64_t{width_} * samples_, 0.0f);
    for (int i = 0; i < count; ++i) {
      const auto& [position, target, weight] = covers[i];
      // The start moves left where a full set of samples would run past the row. For 5 to 3,
      // samples_ is 3 and target 2 covers sources 3 and 4, so it starts at 2 with weights 0, 0.4
      // and 0.6.
      if (i == 0 || target != covers[i - 1].target) firsts_[target] = std::min(position, source - samples_);
      weights_[int64_t{target} * samples_ + position - firsts_[target]] = weight;
    }
  }
  explicit operator bool() const { return firsts_ && weights_; }

  void sum(const uint8_t* row, float* sums) const {
    switch (samples_) {  // so few that loops over them cost more than they do
      case 2:
        return sumOf<2>(row, sums);
      case 3:
        return sumOf<3>(row, sums);
      case 4:
        return sumOf<4>(row, sums);
      default:
        return sumOf<0>(row, sums);
    }
  }

 private:
  // Of any number of samples for 0.
  template <int kSamples>
  void sumOf(const uint8_t* row, float* __restrict sums) const {
    // A count fixed at compile time lets the inner loop be unrolled.
    const int width = width_, count = kSamples ? kSamples : samples_;
    const int32_t* __restrict first = firsts_.get();
    const float* __restrict weight = weights_.get();
    for (int x = 0; x < width; ++x, weight += count) {
      const uint8_t* samples = row + first[x];
      float sum = 0;
      for (int i = 0; i < count; ++i) sum += static_cast<float>(samples[i]) * weight[i];
      sums[x] = sum;
    }
  }

  int width_, samples_ = 0;
  CvBuffer<int32_t> firsts_;
  CvBuffer<float> weights_;
};

Status averagePartialCells(ConstPlane source, Plane target, double scaleX, double scaleY) {
  // A source position has at most two entries as long as the scale is at least 1, which resizeArea
  // ensures. The columns' table comes first, the rows' table after 2 * source.width entries.
  const CvBuffer<Cover> memory = cvBuffer<Cover>(nullptr, 2 * (int64_t{source.width} + source.height), "resizeArea");
  if (!memory) return cvAllocationFailure();
  Cover* const rows = memory.get() + 2 * source.width;
  Cover* const lastRow = rows + ozkResizeAreaTable(source.height, target.height, scaleY, rows);
  const int columnCount = ozkResizeAreaTable(source.width, target.width, scaleX, memory.get());
  const CoveredSamples columns(memory.get(), columnCount, source.width, target.width);
  if (!columns) return cvAllocationFailure();

  const CvBuffer<float> lines = cvBuffer<float>(nullptr, 2 * int64_t{target.width}, "resizeArea");
  if (!lines) return cvAllocationFailure();
  float* __restrict line = lines.get();
  float* __restrict sum = line + target.width;
  const Cover* row = rows;
  // row never goes back, since the table is sorted by target.
  for (int y = 0, summed = -1; y < target.height; ++y) {
    std::fill_n(sum, target.width, 0.0f);
    for (; row != lastRow && row->target == y; ++row) {
      // A source row split between two target rows ends one and begins the next, so its line is
      // still there and is not summed again. The -1 at the start matches no row.
      if (row->source != summed) columns.sum(source.row(row->source), line);
      summed = row->source;
      const float weight = row->weight;
      for (int x = 0; x < target.width; ++x) sum[x] += weight * line[x];
    }
    std::transform(sum, sum + target.width, target.row(y), roundToByte);
  }
  return {};
}

// Weights of an enlargement count 2048ths.
constexpr int kOne = 2048;

struct CellTap {
  int first;
  int firstWeight;
  int secondWeight;

  // In whole numbers, as a cell may begin exactly where a source sample does.
  CellTap(int64_t position, int64_t source, int64_t target) : first(static_cast<int>(position * source / target)) {
    // Counts how far the target cell reaches beyond the next source sample's start, in units where
    // the cell is source wide. For 2 to 3, position 1 has first 0 and beyond 4 - 3 = 1, so past is
    // 0.5 and both weights are 1024. past stays below 1 because the cell begins before that start.
    const int64_t beyond = std::max<int64_t>((position + 1) * source - (first + 1) * target, 0);
    const auto past = static_cast<float>(static_cast<double>(beyond) / static_cast<double>(source));
    firstWeight = static_cast<int>(std::round((1 - past) * kOne));
    secondWeight = static_cast<int>(std::round(past * kOne));
  }
};

Status enlargeCells(ConstPlane source, Plane target) {
  const CvBuffer<CellTap> columns = cvBuffer<CellTap>(nullptr, target.width, "resizeArea");
  const CvBuffer<int32_t> memory = cvBuffer<int32_t>(nullptr, 2 * int64_t{target.width}, "resizeArea");
  if (!columns || !memory) return cvAllocationFailure();
  for (int x = 0; x < target.width; ++x) {
    CellTap tap(x, source.width, target.width);
    // The last sample has no right neighbour, so it gets the full weight.
    if (tap.first >= source.width - 1) {
      tap.first = source.width - 1;
      tap.firstWeight = kOne;
      tap.secondWeight = 0;
    }
    columns[x] = tap;
  }

  LinePair<int32_t> lines(memory.get(), memory.get() + target.width);
  for (int y = 0; y < target.height; ++y) {
    const CellTap tap(y, source.height, target.height);
    const int last = source.height - 1;
    // Rows are limited here instead of changing the weights: at the lower edge both lines come
    // from the last row.
    lines.moveTo(std::min(tap.first, last), std::min(tap.first + 1, last), [&](int row, int32_t* line) {
      const uint8_t* samples = source.row(row);
      for (int x = 0; x < target.width; ++x) {
        const CellTap& column = columns[x];
        // Skips the read past the row's end that a last column with zero weight would otherwise
        // make.
        const int second = column.secondWeight ? samples[column.first + 1] : 0;
        line[x] = samples[column.first] * column.firstWeight + second * column.secondWeight;
      }
    });
    const int32_t *upper = lines.upper(), *lower = lines.lower();
    uint8_t* out = target.row(y);
    // The shifts by 4, 16 and 2 take out both factors of 2048. The first keeps the product within
    // 32 bits: 255 * 2048 >> 4 is 32640, times 2048 >> 16 is 1020, and (1020 + 2) >> 2 is 255
    // again.
    for (int x = 0; x < target.width; ++x)
      out[x] = saturateU8(
          (((tap.firstWeight * (upper[x] >> 4)) >> 16) + ((tap.secondWeight * (lower[x] >> 4)) >> 16) + 2) >> 2);
  }
  return {};
}

}  // namespace

Status resizeArea(ConstPlane source, Plane target) {
  const double scaleX = static_cast<double>(source.width) / target.width;
  const double scaleY = static_cast<double>(source.height) / target.height;
  // One growing side is enough, so a plane made wider but lower is interpolated on both axes.
  if (scaleX < 1 || scaleY < 1) return enlargeCells(source, target);
  // 640 x 480 to 320 x 160 has no remainders and averages cells of 2 x 3; a remainder on one axis
  // sends both through the tables.
  if (source.width % target.width || source.height % target.height)
    return averagePartialCells(source, target, scaleX, scaleY);
  averageWholeCells(source, target, source.width / target.width, source.height / target.height);
  return {};
}

}  // namespace kelo
