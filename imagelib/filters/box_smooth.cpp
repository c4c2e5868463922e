// Box means. Where a window isn't clipped at the sides, each function divides by a reciprocal of its own, which may
// round otherwise than the division near the edges.
#include "imagelib/filters/box_smooth.h"

#include <algorithm>
#include <cstdint>

#include "imagelib/base/log.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/mask_level.h"
#include "imagelib/filters/reciprocal.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

// Smoothing reads rows that it has already written when both blocks share memory.
bool overlap(const ConstPlane& a, const ConstPlane& b) {
  return a.data < b.data + b.height * b.pitch && b.data < a.data + a.height * a.pitch;
}

// The end of the groups of columns that start at `first` and then below `limit`.
int endOfGroups(int first, int limit, int size) {
  return first < limit ? first + (limit - first + size - 1) / size * size : first;
}

// The sums of the windows around a row's samples, and what it takes to divide them.
struct SummedRow {
  const uint32_t* sums;
  int width;
  int radius;
  int rows;  // that the windows cover

  int area(int x) const { return windowLength(x, width, radius) * rows; }
  uint8_t mean(int x) const {
    const uint32_t count = area(x);
    return static_cast<uint8_t>((sums[x] + count / 2) / count);
  }
};

// use(y, row) takes each row.
template <class Column, class Use>
Status sumWindowsBy(void* pool, Threads threads, const ConstPlane& source, int radius, const char* tag, Use&& use) {
  return parallelRows(threads, source.height, 1, [&](int first, int end) -> Status {
    BoxSums<uint32_t, Column> windows(pool, source.width, source.height, radius, Border::kNothing, tag);
    if (!windows) return imageLog.allocationFailure(2 * (int64_t{source.width} + radius));
    const auto values = [&](int y) { return [row = source.row(y)](int x) { return row[x]; }; };
    for (int y = first; y < end; ++y)
      use(y, SummedRow{windows.at(y, values), source.width, radius, windowLength(y, source.height, radius)});
    return {};
  });
}

template <class Use>
Status sumWindows(void* pool, Threads threads, const ConstPlane& source, int64_t radius, const char* tag, Use&& use) {
  constexpr int kLowWindow = 128;  // radius up to which a column's sum fits into 16 bits
  const int reach = static_cast<int>(std::min<int64_t>(radius, std::max(source.width, source.height)));
  return reach <= kLowWindow ? sumWindowsBy<uint16_t>(pool, threads, source, reach, tag, use)
                             : sumWindowsBy<uint32_t>(pool, threads, source, reach, tag, use);
}

// Runs smooth(plane) on the source, or on a copy where the destination would overwrite it.
template <class Smooth>
Status withSource(void* pool, const ConstPlane& source, const Plane& destination, Smooth&& smooth) {
  if (!overlap(source, destination)) return smooth(source);
  OwnedBlock copy;
  KELO_RETURN_IF_ERROR(copy.create(pool, source.width, source.height));
  copyPlane(source, plane(*copy));
  return smooth(plane(*copy));
}

// Means by a 31-bit reciprocal, rounded half up.
void divideWhole(const SummedRow& row, int first, int end, uint8_t* __restrict out) {
  constexpr uint32_t kHalf = 1u << 30;
  constexpr int kLargestSplit = (UINT32_MAX - kHalf) / 256 / 255;  // window whose product fits into two 32-bit halves
  const int area = (2 * row.radius + 1) * row.rows;
  const auto share = static_cast<uint32_t>(2147483648.0f / static_cast<float>(area));
  const uint32_t high = share >> 8, low = share & 255;
  const uint32_t* __restrict sums = row.sums;
  if (area <= kLargestSplit)
    for (int x = first; x < end; ++x)
      out[x] = static_cast<uint8_t>((sums[x] * high + ((sums[x] * low + kHalf) >> 8)) >> 23);
  else
    for (int x = first; x < end; ++x) out[x] = static_cast<uint8_t>((uint64_t{sums[x]} * share + kHalf) >> 31);
}

// Means by the vector units' reciprocal.
void divideStepped(const SummedRow& row, int first, int end, uint8_t* __restrict out) {
  const int area = (2 * row.radius + 1) * row.rows;
  const float share = steppedReciprocal(static_cast<float>(area));
  const uint32_t* __restrict sums = row.sums;
  if (area <= INT32_MAX / 256)  // signed numbers convert faster
    for (int x = first; x < end; ++x)
      out[x] = static_cast<uint8_t>(static_cast<int>(static_cast<float>(static_cast<int>(sums[x] + area / 2)) * share));
  else
    for (int x = first; x < end; ++x) out[x] = row.mean(x);
}

// Columns whose windows aren't clipped are divided in groups, as long as a group ends `margin` columns before the first
// clipped one.
template <class Divide>
void smoothRow(const SummedRow& row, int groupSize, int margin, Divide&& divide, uint8_t* out) {
  const int first = std::min(row.radius, row.width);
  const int end = endOfGroups(first, row.width - margin - row.radius, groupSize);
  for (int x = 0; x < first; ++x) out[x] = row.mean(x);
  divide(row, first, end, out);
  for (int x = end; x < row.width; ++x) out[x] = row.mean(x);
}

}  // namespace

Status smoothBox(void* pool, Threads threads, const ConstPlane& source, const Plane& destination, int64_t radius,
                 Quotient quotient) {
  return withSource(pool, source, destination, [&](const ConstPlane& from) {
    return sumWindows(pool, threads, from, radius, "VBlkSmooth", [&](int y, const SummedRow& row) {
      uint8_t* out = destination.row(y);
      if (quotient == Quotient::kRounded)
        smoothRow(row, 8, 7, divideWhole, out);
      else
        smoothRow(row, 4, 5, divideStepped, out);
    });
  });
}

Status smoothBoxUnder(void* pool, Threads threads, const VBLK& mask, int top, const ConstPlane& source,
                      const Plane& destination, int64_t radius) {
  const MaskLevel level(mask, source.width);
  // At full size a group is smoothed for the mask's next eight pixels, its own four and those of the group after it.
  const int reach = level.level() == MaskLevel::kFullSize ? 8 : 1;
  return withSource(pool, source, destination, [&](const ConstPlane& unsmoothed) {
    return sumWindows(pool, threads, unsmoothed, radius, "VBlkSmooth_neon_ext", [&](int y, const SummedRow& row) {
      const uint8_t* masked = level.row(top + y);
      uint8_t* out = destination.row(y);
      const int first = std::min((row.radius + 3) / 4 * 4, row.width);
      const int end = endOfGroups(first, row.width - 5 - row.radius, 4);
      const auto single = [&](int x) {
        if (masked[level.column(x)]) out[x] = row.mean(x);
      };
      for (int x = 0; x < first; ++x) single(x);
      for (int x = first; x < end; x += 4) {
        const uint8_t* from = masked + level.column(x);
        const uint8_t* to = std::min(from + reach, masked + mask.i32Width);
        if (std::any_of(from, to, [](uint8_t value) { return value != 0; })) divideStepped(row, x, x + 4, out);
      }
      for (int x = end; x < row.width; ++x) single(x);
    });
  });
}

}  // namespace kelo

using namespace kelo;

namespace {

int64_t checkPair(const VBLK* source, const VBLK* destination) {
  if (!source || !destination || !source->pu8Data || !destination->pu8Data) return kNullArgument;
  const bool sameSize = source->i32Width == destination->i32Width && source->i32Height == destination->i32Height;
  return sameSize ? kOk : kInvalidValue;
}

}  // namespace

int64_t VBlkSmooth(void* pool, const VBLK* source, VBLK* destination, int64_t radius, uint64_t mode) {
  return VBlkSmooth_opt(pool, source, destination, radius, mode);
}

int64_t VBlkSmooth_opt(void* pool, const VBLK* source, VBLK* destination, int64_t radius, uint64_t mode) {
  constexpr int64_t kWindowMisfit = 4;
  if (const int64_t result = checkPair(source, destination); result != kOk) return result;
  if (radius < 1) return kNullArgument;
  if (mode > 1 || radius > source->i32Width || 2 * radius + 1 > source->i32Width || 2 * radius + 1 >= source->i32Height)
    return kWindowMisfit;
  return resultOf(smoothBox(pool, {}, plane(*source), plane(*destination), radius, Quotient::kRounded));
}

int64_t VBlkSmoothProcess(void* pool, const VBLK* source, VBLK* destination, int64_t radius, uint64_t mode) {
  constexpr int64_t kSameBlock = 4;
  if (radius < 1) return kNullArgument;
  if (const int64_t result = checkPair(source, destination); result != kOk) return result;
  if (source->pu8Data == destination->pu8Data) return kSameBlock;
  return VBlkSmooth_opt(pool, source, destination, radius, mode);
}

int64_t VBlkSmooth_neon(void* pool, const VBLK* source, VBLK* destination, int64_t radius) {
  if (const int64_t result = checkPair(source, destination); result != kOk) return result;
  if (radius < 0) return kInvalidValue;
  return resultOf(smoothBox(pool, {}, plane(*source), plane(*destination), radius, Quotient::kStepped));
}

int64_t VBlkSmooth_neon_ext(void* pool, const VBLK* source, const VBLK* mask, const VRECT* position, VBLK* destination,
                            int64_t radius) {
  if (radius < 1 || !mask || !position || !mask->pu8Data) return kNullArgument;
  if (const int64_t result = checkPair(source, destination); result != kOk) return result;
  if (mask->i32Width < 1 || mask->i32Height < 1) return kInvalidValue;
  return resultOf(smoothBoxUnder(pool, {}, *mask, position->top, plane(*source), plane(*destination), radius));
}

int64_t VImgSmooth(void* pool, const VImage* source, VImage* destination, int64_t radius) {
  constexpr int kChannels = 3;
  if (!source || !destination || !source->ppu8Plane[0] || !destination->ppu8Plane[0]) return kNullArgument;
  if (source->i32Width != destination->i32Width || source->i32Height != destination->i32Height || radius < 0)
    return kInvalidValue;
  if (source->u32PixelArrayFormat != destination->u32PixelArrayFormat ||
      (source->u32PixelArrayFormat != kPixelBGR && source->u32PixelArrayFormat != kPixelRGB))
    return kFormatMismatch;

  OwnedBlock channel;
  OwnedImage smooth;  // the destination changes when all of it is there, and may be the source
  Status status = channel.create(pool, source->i32Width, source->i32Height);
  if (status.ok()) status = smooth.create(pool, source->i32Width, source->i32Height, source->u32PixelArrayFormat);
  const Plane from = plane(*source), to = plane(*smooth), samples = plane(*channel);
  for (int c = 0; c < kChannels && status.ok(); ++c) {
    for (int y = 0; y < samples.height; ++y)
      for (int x = 0; x < samples.width; ++x) samples.row(y)[x] = from.row(y)[kChannels * x + c];
    status = sumWindows(pool, {}, samples, radius, "VImgSmooth", [&](int y, const SummedRow& row) {
      for (int x = 0; x < row.width; ++x)
        to.row(y)[kChannels * x + c] = static_cast<uint8_t>(row.sums[x] / static_cast<uint32_t>(row.area(x)));
    });
  }
  if (status.ok()) copyPlane(plane(*smooth), plane(*destination));
  return resultOf(status);
}
