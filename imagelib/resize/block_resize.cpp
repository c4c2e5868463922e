/*
 * Resizes a byte plane in one of four modes. resizeBlock checks sizes and pointers for all of
 * them, then picks the nearest samples, interpolates, averages an area through a table of sums, or
 * averages 3 x 3 samples. Interpolation has shortcuts for a few whole ratios and otherwise blends
 * two resampled lines for each target row. VBlkResize gives two of the failures result codes of
 * their own.
 */
#include <algorithm>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/summed_area.h"
#include "imagelib/resize/exact_ratio.h"
#include "imagelib/resize/nearest.h"
#include "imagelib/resize/resize.h"
#include "imagelib/resize/taps.h"

namespace kelo {
namespace {

// The samples that an area mean covers on one axis: about as many as the scale, on both sides of the position.
struct Window {
  int begin, end;
  Window(int position, float scale, int count) {
    // For a scale of 2.5 the reach is 4 >> 1 = 2, so position 3 with its centre at 7.5 covers 5.5
    // to 9.5, cut to samples 5 up to but not including 9.
    const auto reach = static_cast<float>(static_cast<int>(scale + 2) >> 1),
               centre = scale * static_cast<float>(position);
    // Windows at the edges shrink instead of repeating samples: with the same scale, position 0
    // covers only samples 0 and 1.
    begin = static_cast<int>(std::clamp(centre - reach, 0.0f, static_cast<float>(count)));
    end = static_cast<int>(std::clamp(centre + reach, 0.0f, static_cast<float>(count)));
  }
};

Status resizeByAreaMean(void* pool, ConstPlane source, Plane target) {
  SummedArea sums;
  if (!sums.build(pool, source, "_Resize_Block_U8"))
    return imageLog.allocationFailure((int64_t{source.height} + 1) * (source.width + 1));
  const Scale scale(source, target);
  for (int y = 0; y < target.height; ++y) {
    const Window rows(y, scale.y, source.height);
    for (int x = 0; x < target.width; ++x) {
      const Window columns(x, scale.x, source.width);
      // Counted after clamping, so a mean at the edge is divided by the samples it really has.
      const int area = (columns.end - columns.begin) * (rows.end - rows.begin);
      const uint32_t sum = sums.sum(columns.begin, rows.begin, columns.end, rows.end);
      // Means are cut off, not rounded, and the test for 0 avoids a division by zero for an empty
      // window.
      target.row(y)[x] = static_cast<uint8_t>(area ? sum / static_cast<uint32_t>(area) : 0);
    }
  }
  return {};
}

void resizeByMean3x3(ConstPlane source, Plane target) {
  const Scale scale(source, target);
  const auto centre = [](int position, float step, int count) {
    // The float product may round up to count, so it is held to the last index.
    return std::min(static_cast<int>(step * static_cast<float>(position)), count - 1);
  };
  for (int y = 0; y < target.height; ++y) {
    const int row = centre(y, scale.y, source.height);
    // Rows and columns beyond the edge are replaced by the edge itself, so there are nine samples
    // in every case and 9 is the right divisor. Row 0 uses rows 0, 0 and 1.
    const uint8_t* rows[] = {source.row(std::max(row - 1, 0)), source.row(row),
                             source.row(std::min(row + 1, source.height - 1))};
    for (int x = 0; x < target.width; ++x) {
      const int column = centre(x, scale.x, source.width);
      const int columns[] = {std::max(column - 1, 0), column, std::min(column + 1, source.width - 1)};
      int sum = 0;
      for (const uint8_t* samples : rows)
        for (int i : columns) sum += samples[i];
      target.row(y)[x] = static_cast<uint8_t>(sum / 9);
    }
  }
}

// Whole groups of 8 columns add the lines' difference to the upper one, the columns after them weigh both lines.
void blendLines(const float* upper, const float* lower, float weight, int width, uint8_t* out) {
  // Of 20 columns, 16 take the first formula and 4 the second. They agree on paper but may round
  // differently in float, so merging the loops could change samples.
  const int grouped = width / 8 * 8;
  for (int x = 0; x < grouped; ++x)
    out[x] = static_cast<uint8_t>(std::clamp((upper[x] + 0.5f) + weight * (lower[x] - upper[x]), 0.0f, 255.0f));
  for (int x = grouped; x < width; ++x)
    out[x] = static_cast<uint8_t>((weight * lower[x] + (1 - weight) * upper[x]) + 0.5f);
}

Status resizeGeneral(ConstPlane source, Plane target) {
  const OwnedBuffer<float> memory(nullptr, 2 * int64_t{target.width}, "_Resize_Bilinear_U8_neon");
  const OwnedBuffer<ExactTap> columns(nullptr, target.width, "_Resize_Bilinear_U8_neon");
  // Both buffers are checked before the first row is written. VBlkResize relies on kNoMemory to
  // report this case.
  if (!memory || !columns) return Cause::kNoMemory;
  const CentreAxis across(source.width, target.width), down(source.height, target.height);
  for (int x = 0; x < target.width; ++x) columns[x] = across.exact(x);
  LinePair<float> lines(memory.get(), memory.get() + target.width);
  // The last row of an odd height repeats the one above it.
  const int computed = target.height == 1 ? 1 : target.height / 2 * 2;
  for (int y = 0; y < computed; ++y) {
    const ExactTap rows = down.exact(y);
    lines.moveTo(rows.first, rows.second, [&](int row, float* line) {
      const uint8_t* samples = source.row(row);
      for (int x = 0; x < target.width; ++x) {
        const ExactTap& tap = columns[x];
        // Subtracted as int, since the second sample may be the smaller one.
        const auto difference = static_cast<float>(samples[tap.second] - samples[tap.first]);
        line[x] = static_cast<float>(samples[tap.first]) + tap.weight * difference;
      }
    });
    blendLines(lines.upper(), lines.lower(), rows.weight, target.width, target.row(y));
  }
  // For height 5, rows 0 to 3 are computed and row 4 copies row 3. A height of 1 has no row above
  // to copy and is computed itself.
  if (computed < target.height) std::copy_n(target.row(computed - 1), target.width, target.row(computed));
  return {};
}

Status resizeBilinear(ConstPlane source, Plane target) {
  // The general way runs only if no special ratio fits, so a size next to one of them may give
  // slightly different samples.
  switch (exactRatio(source.width, source.height, target.width, target.height)) {
    case Ratio::kDouble:
      enlargeTwice<1, NestedMeans>(source, target, 0, target.height);
      return {};
    case Ratio::kFourfold:
      return enlargeFourTimes<1, RoundedOnce>(nullptr, source, target, 0, target.height);
    case Ratio::kHalf:
      halve<1>(source, target, 0, target.height);
      return {};
    case Ratio::kQuarter:
      quarterByCentre<1>(source, target, 0, target.height, 2);
      return {};
    default:
      return resizeGeneral(source, target);
  }
}

}  // namespace

Status resizeBlock(void* pool, ConstPlane source, Plane target, uint32_t mode) {
  // Comes before the test for data, so an empty plane without samples counts as kInvalid, not
  // kMissing. It also keeps the division of the widths below from dividing by zero.
  if (source.width < 1 || source.height < 1 || target.width < 1 || target.height < 1) return Cause::kInvalid;
  if (!source.data || !target.data) return Cause::kMissing;
  switch (mode) {
    case kResizeNearest:
      return pickAll(CornerPicker<uint8_t>(source, target, {source, target}));
    case kResizeBilinear:
      return resizeBilinear(source, target);
    case kResizeAreaMean:
      // The quotient is a whole number: a width of 399 to 200 gives 1 and is refused, 400 to 200
      // gives 2 and is averaged.
      return source.width / target.width < 2 ? Cause::kUnsupported : resizeByAreaMean(pool, source, target);
    case kResizeMean3x3:
      resizeByMean3x3(source, target);
      return {};
    default:
      return Cause::kInvalid;
  }
}

}  // namespace kelo

using namespace kelo;

// Both blocks are dereferenced before any check, so neither pointer may be null; only their sample
// pointers are tested.
int64_t VBlkResize(void* pool, const VBLK* source, VBLK* target, uint32_t mode) {
  constexpr int64_t kRatioTooSmall = 3, kNoLineMemory = 4;
  const Status status = resizeBlock(pool, plane(*source), plane(*target), mode);
  if (status == Cause::kUnsupported) return kRatioTooSmall;
  // Lack of memory has its own code in bilinear mode alone; other modes report it through
  // resultOf.
  return mode == kResizeBilinear && status == Cause::kNoMemory ? kNoLineMemory : resultOf(status);
}

int64_t _Resize_Bilinear_U8_neon(void* pool, const VBLK* source, VBLK* target) {
  return VBlkResize(pool, source, target, kResizeBilinear);
}
