#include <algorithm>
#include <cmath>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/summed_area.h"
#include "imagelib/resize/exact_ratio.h"
#include "imagelib/resize/nearest.h"
#include "kelo/resize.h"

using namespace kelo;

namespace {

constexpr int64_t kRatioTooSmall = 3;
constexpr int64_t kNoLineMemory = 4;

float scaleOf(int source, int target) { return static_cast<float>(source) / static_cast<float>(target); }

int64_t resizeNearest(ConstPlane source, Plane target) {
  const float scaleX = scaleOf(source.width, target.width), scaleY = scaleOf(source.height, target.height);
  for (int y = 0; y < target.height; ++y) {
    const uint8_t* row = source.row(static_cast<int>(static_cast<float>(y) * scaleY));
    for (int x = 0; x < target.width; ++x) target.row(y)[x] = row[static_cast<int>(static_cast<float>(x) * scaleX)];
  }
  return kOk;
}

// The samples that an area mean covers on one axis: about as many as the scale, on both sides of the position.
struct Window {
  int begin, end;
  Window(int position, float scale, int count) {
    const auto reach = static_cast<float>(static_cast<int>(scale + 2) >> 1),
               centre = scale * static_cast<float>(position);
    begin = static_cast<int>(std::clamp(centre - reach, 0.0f, static_cast<float>(count)));
    end = static_cast<int>(std::clamp(centre + reach, 0.0f, static_cast<float>(count)));
  }
};

int64_t resizeByAreaMean(void* pool, ConstPlane source, Plane target) {
  if (source.width / target.width < 2) return kRatioTooSmall;
  SummedArea sums;
  if (!sums.build(pool, source, "_Resize_Block_U8"))
    return imageLog.allocationFailure((int64_t{source.height} + 1) * (source.width + 1));
  const float scaleX = scaleOf(source.width, target.width), scaleY = scaleOf(source.height, target.height);
  for (int y = 0; y < target.height; ++y) {
    const Window rows(y, scaleY, source.height);
    for (int x = 0; x < target.width; ++x) {
      const Window columns(x, scaleX, source.width);
      const int area = (columns.end - columns.begin) * (rows.end - rows.begin);
      const uint32_t sum = sums.sum(columns.begin, rows.begin, columns.end, rows.end);
      target.row(y)[x] = static_cast<uint8_t>(area ? sum / static_cast<uint32_t>(area) : 0);
    }
  }
  return kOk;
}

int64_t resizeByMean3x3(ConstPlane source, Plane target) {
  const float scaleX = scaleOf(source.width, target.width), scaleY = scaleOf(source.height, target.height);
  const auto centre = [](int position, float scale, int count) {
    return std::min(static_cast<int>(scale * static_cast<float>(position)), count - 1);
  };
  for (int y = 0; y < target.height; ++y) {
    const int row = centre(y, scaleY, source.height);
    const uint8_t* rows[] = {source.row(std::max(row - 1, 0)), source.row(row),
                             source.row(std::min(row + 1, source.height - 1))};
    for (int x = 0; x < target.width; ++x) {
      const int column = centre(x, scaleX, source.width);
      const int columns[] = {std::max(column - 1, 0), column, std::min(column + 1, source.width - 1)};
      int sum = 0;
      for (const uint8_t* samples : rows)
        for (int i : columns) sum += samples[i];
      target.row(y)[x] = static_cast<uint8_t>(sum / 9);
    }
  }
  return kOk;
}

struct FloatTap {
  int first, second;
  float weight;
  FloatTap(int position, float scale, int count) {
    const float at = scale * (static_cast<float>(position) + 0.5f) - 0.5f;
    first = static_cast<int>(std::max(at, 0.0f));
    second = at < 0 ? 0 : std::min(first + 1, count - 1);
    weight = std::abs(at - static_cast<float>(first));
  }
};

// Whole groups of 8 columns add the lines' difference to the upper one, the columns after them weigh both lines.
void blendLines(const float* upper, const float* lower, float weight, int width, uint8_t* out) {
  const int grouped = width / 8 * 8;
  for (int x = 0; x < grouped; ++x)
    out[x] = static_cast<uint8_t>(std::clamp((upper[x] + 0.5f) + weight * (lower[x] - upper[x]), 0.0f, 255.0f));
  for (int x = grouped; x < width; ++x)
    out[x] = static_cast<uint8_t>((weight * lower[x] + (1 - weight) * upper[x]) + 0.5f);
}

int64_t resizeGeneral(ConstPlane source, Plane target) {
  const OwnedBuffer<float> memory(nullptr, 2 * int64_t{target.width}, "_Resize_Bilinear_U8_neon");
  if (!memory) return kNoLineMemory;
  const float scaleX = scaleOf(source.width, target.width), scaleY = scaleOf(source.height, target.height);
  LinePair<float> lines(memory.get(), memory.get() + target.width);
  // The last row of an odd height repeats the one above it.
  const int computed = target.height == 1 ? 1 : target.height / 2 * 2;
  for (int y = 0; y < computed; ++y) {
    const FloatTap rows(y, scaleY, source.height);
    lines.moveTo(rows.first, rows.second, [&](int row, float* line) {
      const uint8_t* samples = source.row(row);
      for (int x = 0; x < target.width; ++x) {
        const FloatTap tap(x, scaleX, source.width);
        const auto difference = static_cast<float>(samples[tap.second] - samples[tap.first]);
        line[x] = static_cast<float>(samples[tap.first]) + tap.weight * difference;
      }
    });
    blendLines(lines.upper(), lines.lower(), rows.weight, target.width, target.row(y));
  }
  if (computed < target.height) std::copy_n(target.row(computed - 1), target.width, target.row(computed));
  return kOk;
}

}  // namespace

int64_t VBlkResize(void* pool, const VBLK* source, VBLK* target, uint32_t mode) {
  if (mode > kResizeMean3x3) return kInvalidValue;
  const Plane from = plane(*source), to = plane(*target);
  if (from.width < 1 || from.height < 1 || to.width < 1 || to.height < 1) return kInvalidValue;
  switch (mode) {
    case kResizeNearest:
      return resizeNearest(from, to);
    case kResizeBilinear:
      return _Resize_Bilinear_U8_neon(pool, source, target);
    case kResizeAreaMean:
      return resizeByAreaMean(pool, from, to);
    default:
      return resizeByMean3x3(from, to);
  }
}

int64_t _Resize_Bilinear_U8_neon(void*, const VBLK* source, VBLK* target) {
  const ConstPlane from = plane(*source);
  const Plane to = plane(*target);
  switch (exactRatio(from.width, from.height, to.width, to.height)) {
    case Ratio::kDouble:
      enlargeTwice<1, NestedMeans>(from, to, 0, to.height);
      return kOk;
    case Ratio::kFourfold:
      return enlargeFourTimes<1, RoundedOnce>(nullptr, from, to, 0, to.height) == kCvOk ? int64_t{kOk} : kNoLineMemory;
    case Ratio::kHalf:
      halve<1>(from, to, 0, to.height);
      return kOk;
    case Ratio::kQuarter:
      quarterByCentre<1>(from, to, 0, to.height, 2);
      return kOk;
    default:
      return resizeGeneral(from, to);
  }
}
