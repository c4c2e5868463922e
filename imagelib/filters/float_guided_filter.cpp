#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

#include "imagelib/base/log.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/enlarged_rows.h"
#include "kelo/filters.h"

using namespace kelo;

namespace {

constexpr char kTag[] = "vozkGuidedfilter_F32Blk";
constexpr int kOne = 256;

// A mask that covers a frame at a scale of its own. `region` is the block's place in that frame; its left edge doesn't
// count, and neither does its top for a mask that fits the block.
class RegionMask {
 public:
  RegionMask(const VBLK& mask, const VRECT& region, const VVAR& block) : mask_(mask), top_(region.top) {
    const int64_t width = int64_t{region.right} - region.left;
    scale_ = width > 0 ? int64_t{mask.i32Width} * kOne / width : 0;
    if (scale_ == kOne && mask.i32Width == block.i32Width && mask.i32Height == block.i32Height) top_ = 0;
  }
  const uint8_t* row(int y) const { return plane(mask_).row(at(int64_t{top_} + y, mask_.i32Height)); }
  int column(int x) const { return at(x, mask_.i32Width); }

 private:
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

  explicit Window(int side) : radius((side - (side % 2 == 0)) / 2) {
    border = radius == 1 ? Border::kMirrored : Border::kMirroredTwice;
  }
};

}  // namespace

int64_t VGuidedfilter_F32Blk(void* pool, const VVAR* guide, const VVAR* input, const VBLK* mask, const VRECT* region,
                             VVAR* output, int32_t radius, int32_t factor, float eps) {
  const int64_t result = vozkGuidedfilter_F32Blk(pool, guide, input, mask, region, output, radius, factor, eps);
  return result == kOk ? result : imageLog.failure("VGuidedfilter_F32Blk", result);
}

int64_t vozkGuidedfilter_F32Blk(void* pool, const VVAR* guide, const VVAR* input, const VBLK* mask, const VRECT* region,
                                VVAR* output, int32_t radius, int32_t factor, float eps) {
  if (!guide || !input || !output || !guide->pData || !output->pData) return kNullArgument;
  const int width = guide->i32Width, height = guide->i32Height;
  for (const VVAR* other : {input, static_cast<const VVAR*>(output)})
    if (other->i32Width != width || other->i32Height != height) return kInvalidValue;
  if (radius < 0 || factor < 1 || width < factor || height < factor) return kInvalidValue;

  OwnedBlockF32 reduced;
  int64_t result = reduced.create(pool, width / factor, height / factor);
  if (result == kOk) result = _Resize_Bilinear_F32_neon(pool, guide, reduced.get());
  if (result != kOk) return imageLog.failure(kTag, result);

  const PlaneOf<float> small = planeOf<float>(*reduced), full = planeOf<float>(*guide), out = planeOf<float>(*output);
  const Window window(radius / factor);
  BoxSums<double> sums(pool, small.width, small.height, window.radius, window.border, kTag);
  BoxSums<double> squares(pool, small.width, small.height, window.radius, window.border, kTag);
  if (!sums || !squares) return imageLog.allocationFailure(2 * (int64_t{small.width} + window.radius));
  const double area = (2.0 * window.radius + 1) * (2.0 * window.radius + 1);

  using Lines = std::array<float*, 2>;
  const auto coefficients = [&](int y, const Lines& lines) {
    const double* sum = sums.at(y, [&](int r) { return [row = small.row(r)](int x) { return double{row[x]}; }; });
    const double* square =
        squares.at(y, [&](int r) { return [row = small.row(r)](int x) { return double{row[x]} * row[x]; }; });
    for (int x = 0; x < small.width; ++x) {
      const double mean = sum[x] / area, variance = std::max(square[x] / area - mean * mean, 0.0);
      const double slope = variance + eps > 0 ? variance / (variance + eps) : 0;
      lines[0][x] = static_cast<float>(slope);
      lines[1][x] = static_cast<float>(mean * (1 - slope));
    }
  };

  std::optional<RegionMask> place;
  if (mask && region && mask->pu8Data && mask->i32Width > 0 && mask->i32Height > 0)
    place.emplace(*mask, *region, *guide);
  const auto apply = [&](int y, const Lines& lines) {
    const float* samples = full.row(y);
    float* target = out.row(y);
    if (!place) {
      for (int x = 0; x < width; ++x) target[x] = lines[0][x] * samples[x] + lines[1][x];
      return;
    }
    const uint8_t* weights = place->row(y);
    for (int x = 0; x < width; ++x) {
      const float filtered = lines[0][x] * samples[x] + lines[1][x], weight = weights[place->column(x)];
      target[x] = (target[x] * 255 + (filtered - target[x]) * weight) * (1.0f / 255);
    }
  };
  return enlargeRows<float, 2>(small.width, small.height, width, height, kTag, coefficients, apply)
             ? int64_t{kOk}
             : imageLog.allocationFailure(width);
}
