/*
 * Smooths a plane of floats guided by itself. The source is reduced, window sums of its samples
 * and squares give a slope and an offset for each reduced sample, and both are enlarged row by row
 * to the full size, where slope * sample + offset is written or blended in under a mask. The
 * reduced copy is complete before the first output row is written, so source and output may be the
 * same plane. With several threads, all coefficients are made first and then only read.
 */
#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

#include "imagelib/base/log.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/enlarged_rows.h"
#include "imagelib/filters/float_resize.h"
#include "imagelib/filters/guided_filter.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

constexpr char kTag[] = "vozkGuidedfilter_F32Blk";
// Scale 1 in the fixed-point steps between block and mask positions.
constexpr int kOne = 256;

// A mask that covers a frame at a scale of its own. `region` is the block's place in that frame; its left edge doesn't
// count, and neither does its top for a mask that fits the block.
class RegionMask {
 public:
  // One scale, taken from the widths, serves columns and rows. A mask 20 wide over a region 40
  // wide gives 128, so column 30 reads 15. An empty region gives 0, and then every position reads
  // the first mask sample. The mask is kept by reference and must outlive this object.
  RegionMask(const VBLK& mask, const VRECT& region, const PlaneOf<const float>& block) : mask_(mask), top_(region.top) {
    const int64_t width = int64_t{region.right} - region.left;
    scale_ = width > 0 ? int64_t{mask.i32Width} * kOne / width : 0;
    if (scale_ == kOne && mask.i32Width == block.width && mask.i32Height == block.height) top_ = 0;
  }
  const uint8_t* row(int y) const { return plane(mask_).row(at(int64_t{top_} + y, mask_.i32Height)); }
  int column(int x) const { return at(x, mask_.i32Width); }

 private:
  // The size must be at least 1, or the clamp has no valid range; filterGuided turns smaller masks
  // away before one of these is made. Positions outside the mask read its nearest edge.
  int at(int64_t position, int size) const {
    return static_cast<int>(std::clamp<int64_t>(position * scale_ / kOne, 0, size - 1));
  }

  const VBLK& mask_;
  int top_;
  int64_t scale_;
};

// One odd-sided window at the reduced size; the smallest has a border of its own.
struct Window {
  int radius;
  Border border;

  // An even side is lowered to the odd one below: 3 and 4 give radius 1, 5 gives 2. Sides 0 to 2
  // give radius 0, a window of a single sample.
  explicit Window(int side) : radius((side - (side % 2 == 0)) / 2) {
    border = radius == 1 ? Border::kMirrored : Border::kMirroredTwice;
  }
};

// The output must be as large as the source, whose width and height are used for both. Under a
// mask the output must already hold the samples to blend with.
Status filter(void* pool, Threads threads, const PlaneOf<const float>& source, const PlaneOf<float>& output,
              const GuidedFilter& filter, const std::optional<RegionMask>& place) {
  const auto [radius, factor, eps] = filter;
  const int width = source.width, height = source.height;
  // These limits leave at least one reduced sample each way and keep the divisions by factor
  // valid.
  if (radius < 0 || factor < 1 || width < factor || height < factor) return Cause::kInvalid;
  OwnedBlockF32 reduced;
  Status status = reduced.create(pool, width / factor, height / factor);
  if (status.ok()) status = resizeFloats(pool, threads, source, planeOf<float>(*reduced));
  KELO_RETURN_IF_ERROR(status);

  const PlaneOf<float> small = planeOf<float>(*reduced);
  const Window window(radius / factor);
  BoxSums<double> sums(pool, small.width, small.height, window.radius, window.border, kTag);
  BoxSums<double> squares(pool, small.width, small.height, window.radius, window.border, kTag);
  if (!sums || !squares) return imageLog.allocationFailure(2 * (int64_t{small.width} + window.radius));
  const double area = (2.0 * window.radius + 1) * (2.0 * window.radius + 1);

  using Lines = std::array<float*, 2>;
  // Moves the running sums in `sums` and `squares`, so two threads must not call it at once.
  const auto coefficients = [&](int y, const Lines& lines) {
    const double* sum = sums.at(y, [&](int r) { return [row = small.row(r)](int x) { return double{row[x]}; }; });
    const double* square =
        squares.at(y, [&](int r) { return [row = small.row(r)](int x) { return double{row[x]} * row[x]; }; });
    for (int x = 0; x < small.width; ++x) {
      // Rounding can bring the difference slightly below zero in a flat window, hence the lower
      // bound.
      const double mean = sum[x] / area, variance = std::max(square[x] / area - mean * mean, 0.0);
      // A flat window with eps 0 would divide 0 by 0; slope 0 makes it the plain mean. With mean
      // 100, variance 100 and eps 300 the slope is 0.25 and the offset 75, so a sample of 120
      // becomes 105.
      const double slope = variance + eps > 0 ? variance / (variance + eps) : 0;
      lines[0][x] = static_cast<float>(slope);
      lines[1][x] = static_cast<float>(mean * (1 - slope));
    }
  };
  const auto apply = [&](int y, const Lines& lines) {
    const float* samples = source.row(y);
    float* target = output.row(y);
    if (!place) {
      for (int x = 0; x < width; ++x) target[x] = lines[0][x] * samples[x] + lines[1][x];
      return;
    }
    const uint8_t* weights = place->row(y);
    for (int x = 0; x < width; ++x) {
      const float filtered = lines[0][x] * samples[x] + lines[1][x], weight = weights[place->column(x)];
      // Weight 0 keeps the old value and 255 takes the filtered one. From 100 towards 120 with
      // weight 51: (25500 + 1020) / 255 = 104.
      target[x] = (target[x] * 255 + (filtered - target[x]) * weight) * (1.0f / 255);
    }
  };
  const EnlargedSize size = {small.width, small.height, width, height};
  const auto enlarge = [&](int first, int end, auto&& produce) -> Status {
    return enlargeRows<float, 2>(size, first, end, kTag, produce, apply) ? Status() : imageLog.allocationFailure(width);
  };
  // A single thread makes each coefficient row when the enlargement asks for it and needs no
  // memory for whole planes.
  if (threads.count() == 1) return enlarge(0, height, coefficients);

  // Running sums of floats depend on where they begin: one thread makes all coefficients.
  const int64_t samples = int64_t{small.width} * small.height;
  const OwnedBuffer<float> memory(pool, 2 * samples, kTag);
  if (!memory) return imageLog.allocationFailure(2 * samples);
  // All slopes come first, then all offsets. For 10 x 8 reduced samples, row 3 has its slopes at
  // 30 and its offsets at 110.
  const auto linesAt = [&](int y) -> Lines {
    float* const slopes = memory.get() + int64_t{y} * small.width;
    return {slopes, slopes + samples};
  };
  for (int y = 0; y < small.height; ++y) coefficients(y, linesAt(y));
  return parallelRows(threads, height, 1, [&](int first, int end) {
    // Neighbouring bands can need the same reduced row, so each copies it into lines of its own.
    return enlarge(first, end, [&](int y, const Lines& lines) {
      for (int i = 0; i < 2; ++i) std::copy_n(linesAt(y)[i], small.width, lines[i]);
    });
  });
}

}  // namespace

Status filterGuided(void* pool, Threads threads, const PlaneOf<const float>& source, const PlaneOf<float>& output,
                    const GuidedFilter& how) {
  return filter(pool, threads, source, output, how, {});
}

Status filterGuided(void* pool, Threads threads, const PlaneOf<const float>& source, const PlaneOf<float>& output,
                    const GuidedFilter& how, const VBLK& mask, const VRECT& region) {
  // A mask without data or size counts as no mask: the whole output is then overwritten.
  if (!mask.pu8Data || mask.i32Width < 1 || mask.i32Height < 1) return filter(pool, threads, source, output, how, {});
  return filter(pool, threads, source, output, how, RegionMask(mask, region, source));
}

}  // namespace kelo

using namespace kelo;

int64_t VGuidedfilter_F32Blk(void* pool, const VVAR* guide, const VVAR* input, const VBLK* mask, const VRECT* region,
                             VVAR* output, int32_t radius, int32_t factor, float eps) {
  const int64_t result = vozkGuidedfilter_F32Blk(pool, guide, input, mask, region, output, radius, factor, eps);
  return result == kOk ? result : imageLog.failure("VGuidedfilter_F32Blk", result);
}

int64_t vozkGuidedfilter_F32Blk(void* pool, const VVAR* guide, const VVAR* input, const VBLK* mask, const VRECT* region,
                                VVAR* output, int32_t radius, int32_t factor, float eps) {
  if (!guide || !input || !output || !guide->pData || !output->pData) return kNullArgument;
  for (const VVAR* other : {input, static_cast<const VVAR*>(output)})
    if (other->i32Width != guide->i32Width || other->i32Height != guide->i32Height) return kInvalidValue;
  const PlaneOf<float> from = planeOf<float>(*guide), to = planeOf<float>(*output);
  const GuidedFilter how = {radius, factor, eps};
  // A mask needs its region to be placed; if either is null, the filter runs unmasked.
  return resultOf(mask && region ? filterGuided(pool, {}, from, to, how, *mask, *region)
                                 : filterGuided(pool, {}, from, to, how));
}
