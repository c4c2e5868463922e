#include "imagelib/warp/warp_spans.h"

#include <array>
#include <climits>
#include <cmath>
#include <cstring>

namespace kelo {
namespace {

// Places in the source count 1/65536 pixel, rounded to the 1/128 pixel of the weights: a map that moves nothing, or by
// whole pixels, copies.
constexpr int kPlaceBits = 16;
constexpr int kWeightBits = 7;
constexpr int kWeightOne = 1 << kWeightBits;
constexpr int kRounding = 1 << (kPlaceBits - kWeightBits - 1);
constexpr int kLargestSide = INT16_MAX;  // whose places fit 32 bits

// Pixels placed by steps from a common start: so few that the rounding of a step adds up to less than kMargin, in
// pixels.
constexpr int kRun = 128;
constexpr double kMargin = 1.0 / 64;
// Pixels sampled and blended at a time, from as many short runs as fit.
constexpr int kBatch = 512;
// Places are computed in whole vectors; the next span overwrites what is too much.
constexpr int kGroup = 8;

constexpr int whole(int32_t place) { return place >> kPlaceBits; }
constexpr uint16_t weight(int32_t place) {
  return static_cast<uint16_t>(place >> (kPlaceBits - kWeightBits) & (kWeightOne - 1));
}
int32_t fixed(double pixels) { return saturate<int32_t>(std::floor(pixels * (1 << kPlaceBits) + 0.5)); }
// Of a place in the source, which is never negative, rounded to the weights.
uint32_t fixedInner(double pixels) {
  return static_cast<uint32_t>(static_cast<int32_t>(pixels * (1 << kPlaceBits) + 0.5)) + kRounding;
}

template <int kChannels>
class SpanWarper {
 public:
  SpanWarper(const ConstPlane& source, const AffineMap& map)
      : source_(source), map_(map), columns_(source.width / kChannels), stepX_(fixed(map.xx)), stepY_(fixed(map.yx)) {
    const bool isHuge = std::max(columns_, source.height) > kLargestSide || source.pitch * source.height > INT32_MAX;
    // Pixels of a huge source are filled one by one.
    innerRight_ = isHuge ? 0 : columns_ - 1 - kMargin;
    innerBottom_ = source.height - 1 - kMargin;
  }

  // Whether all pixels of a rectangle are inner ones: what lies between inner pixels is inner, too.
  bool isInner(Span columns, int top, int bottom) const {
    return isInner(columns.first, top) && isInner(columns.last, top) && isInner(columns.first, bottom) &&
           isInner(columns.last, bottom);
  }

  void fill(uint8_t* row, int y, Span span, bool allInner) {
    auto [first, last] = span;
    if (!allInner) {
      while (first <= last && !isInner(first, y)) fillAlone(row, first++, y);
      while (first < last && !isInner(last, y)) fillAlone(row, last--, y);
    }
    for (; first <= last; first += kRun) {
      const int count = std::min(last - first + 1, kRun);
      if (pixels_ + count > kBatch) flush();
      place(first, y, count);
      runs_[runCount_++] = {row + int64_t{first} * kChannels, count};
      pixels_ += count;
    }
  }

  void flush() {
    sample(source_.data, source_.pitch, offsets_.data(), upper_.data(), lower_.data(), pixels_);
    blend(upper_.data(), lower_.data(), repeated(weightsX_.data(), pixels_, slotWeightsX_.data()),
          repeated(weightsY_.data(), pixels_, slotWeightsY_.data()), result_.data(), pixels_ * kSlot);
    const uint8_t* from = result_.data();
    for (int i = 0; i < runCount_; ++i) {
      store(from, runs_[i].count, runs_[i].target);
      from += runs_[i].count * kSlot;
    }
    pixels_ = runCount_ = 0;
  }

 private:
  // Three channels take the room of four on their way: those blend in vectors.
  static constexpr int kSlot = kChannels == 3 ? 4 : kChannels;

  struct Run {
    uint8_t* target;
    int count;
  };

  // Whether all four neighbours are in the source.
  bool isInner(int x, int y) const {
    const double sourceX = map_.sourceX(x, y), sourceY = map_.sourceY(x, y);
    return sourceX >= kMargin && sourceY >= kMargin && sourceX < innerRight_ && sourceY < innerBottom_;
  }

  void fillAlone(uint8_t* row, int x, int y) const {
    const double sourceX = map_.sourceX(x, y), sourceY = map_.sourceY(x, y);
    if (!(sourceX > -1 && sourceY > -1 && sourceX < columns_ && sourceY < source_.height)) return;
    const double fromX = std::max(sourceX, 0.0) + 0.5 / kWeightOne, fromY = std::max(sourceY, 0.0) + 0.5 / kWeightOne;
    const int column = std::min(static_cast<int>(fromX), columns_ - 1);
    const int line = std::min(static_cast<int>(fromY), source_.height - 1);
    const uint8_t* top = source_.row(line) + int64_t{column} * kChannels;
    uint8_t* out = row + int64_t{x} * kChannels;
    if (column == columns_ - 1 || line == source_.height - 1) {
      std::copy_n(top, kChannels, out);
      return;
    }
    const uint16_t weightX = weight(static_cast<int32_t>((fromX - column) * (1 << kPlaceBits)));
    const uint16_t weightY = weight(static_cast<int32_t>((fromY - line) * (1 << kPlaceBits)));
    Neighbours upper, lower;
    std::array<uint8_t, kSlot> pixel;
    load(top, upper.data());
    load(top + source_.pitch, lower.data());
    std::array<uint16_t, kSlot> slotX, slotY;
    blend(upper.data(), lower.data(), repeated(&weightX, 1, slotX.data()), repeated(&weightY, 1, slotY.data()),
          pixel.data(), kSlot);
    std::copy_n(pixel.data(), kChannels, out);
  }

  static void store(const uint8_t* slots, int count, uint8_t* target) {
    if constexpr (kSlot == kChannels) {
      std::memcpy(target, slots, static_cast<size_t>(count) * kChannels);
    } else {
      // The next pixel overwrites what is too much.
      for (int i = 0; i < count - 1; ++i) std::memcpy(target + i * kChannels, slots + i * kSlot, kSlot);
      std::memcpy(target + (count - 1) * kChannels, slots + (count - 1) * kSlot, kChannels);
    }
  }

  void place(int first, int y, int count) {
    const uint32_t startX = fixedInner(map_.sourceX(first, y)), startY = fixedInner(map_.sourceY(first, y));
    place(startX, stepX_, startY, stepY_, static_cast<int>(source_.pitch), (count + kGroup - 1) / kGroup * kGroup,
          &offsets_[pixels_], &weightsX_[pixels_], &weightsY_[pixels_]);
  }

  // Unsigned, because what is too much may wrap around.
  static void place(uint32_t startX, uint32_t stepX, uint32_t startY, uint32_t stepY, uint32_t pitch, int count,
                    int32_t* __restrict offsets, uint16_t* __restrict weightsX, uint16_t* __restrict weightsY) {
    for (int i = 0; i < count; ++i) {
      const auto x = static_cast<int32_t>(startX + static_cast<uint32_t>(i) * stepX);
      const auto y = static_cast<int32_t>(startY + static_cast<uint32_t>(i) * stepY);
      offsets[i] =
          static_cast<int32_t>(static_cast<uint32_t>(whole(y)) * pitch + static_cast<uint32_t>(whole(x)) * kChannels);
      weightsX[i] = weight(x);
      weightsY[i] = weight(y);
    }
  }

  // The left and right neighbours of a row of places: side by side where that is the faster copy, or else first all
  // left ones.
  static constexpr bool kSideBySide = kSlot == 1;
  static constexpr int kStep = kSideBySide ? 2 : 1;
  static constexpr int kToRight = kSideBySide ? 1 : kBatch * kSlot;
  using Neighbours = std::array<uint8_t, 2 * kBatch * kSlot>;

  static void sample(const uint8_t* source, ptrdiff_t pitch, const int32_t* __restrict offsets,
                     uint8_t* __restrict upper, uint8_t* __restrict lower, int count) {
    for (int i = 0; i < count; ++i, upper += kStep * kSlot, lower += kStep * kSlot) {
      const uint8_t* pair = source + offsets[i];
      load(pair, upper);
      load(pair + pitch, lower);
    }
  }

  static void load(const uint8_t* pair, uint8_t* left) {
    std::memcpy(left, pair, kSlot);
    if constexpr (kSlot == kChannels) {
      std::memcpy(left + kToRight, pair + kChannels, kSlot);
    } else {
      uint32_t right;  // from a byte earlier, so as not to read past the plane's end
      std::memcpy(&right, pair + kChannels - 1, kSlot);
      right >>= 8;
      std::memcpy(left + kToRight, &right, kSlot);
    }
  }

  // One weight for each slot of a pixel; `room` has as many.
  static const uint16_t* repeated(const uint16_t* __restrict weights, int count, uint16_t* __restrict room) {
    if constexpr (kSlot == 1) return weights;
    for (int i = 0; i < count; ++i)
      for (int c = 0; c < kSlot; ++c) room[i * kSlot + c] = weights[i];
    return room;
  }

  // All in 16 bits, which doubles what a vector holds.
  static void blend(const uint8_t* __restrict upperRow, const uint8_t* __restrict lowerRow,
                    const uint16_t* __restrict weightsX, const uint16_t* __restrict weightsY, uint8_t* __restrict out,
                    int slots) {
    for (int k = 0; k < slots; ++k) {
      const int toRight = weightsX[k], toLeft = kWeightOne - toRight;
      const auto toBottom = static_cast<uint16_t>(weightsY[k] << 8);
      const auto toTop = static_cast<uint16_t>((kWeightOne - weightsY[k]) << 8);
      const auto upper = static_cast<uint16_t>(upperRow[k * kStep] * toLeft + upperRow[k * kStep + kToRight] * toRight);
      const auto lower = static_cast<uint16_t>(lowerRow[k * kStep] * toLeft + lowerRow[k * kStep + kToRight] * toRight);
      const auto upperShare = static_cast<uint16_t>(uint32_t{upper} * toTop >> 16);
      const auto lowerShare = static_cast<uint16_t>(uint32_t{lower} * toBottom >> 16);
      // The 1 makes up for what both shares lost, so that a flat source stays flat.
      out[k] = static_cast<uint8_t>(static_cast<uint16_t>(upperShare + lowerShare + 1) >> 6);
    }
  }

  ConstPlane source_;
  AffineMap map_;
  int columns_;
  int32_t stepX_, stepY_;
  double innerRight_, innerBottom_;

  int pixels_ = 0;
  int runCount_ = 0;
  std::array<Run, kBatch> runs_;
  std::array<int32_t, kBatch + kGroup> offsets_;
  std::array<uint16_t, kBatch + kGroup> weightsX_, weightsY_;
  std::array<uint16_t, kBatch * kSlot> slotWeightsX_, slotWeightsY_;
  Neighbours upper_, lower_;
  std::array<uint8_t, kBatch * kSlot> result_;
};

template <int kChannels>
void warp(const ConstPlane& source, const AffineMap& map, const Plane& target, int y, std::span<const Span> spans) {
  SpanWarper<kChannels> warper(source, map);
  Span all = {INT_MAX, INT_MIN};
  for (const Span& span : spans) all = {std::min(all.first, span.first), std::max(all.last, span.last)};
  const bool allInner = warper.isInner(all, y, y + static_cast<int>(spans.size()) - 1);
  for (const Span& span : spans) {
    warper.fill(target.row(y), y, span, allInner);
    ++y;
  }
  warper.flush();
}

}  // namespace

void warpSpans(ConstPlane source, int channels, const AffineMap& map, Plane target, int y,
               std::span<const Span> spans) {
  switch (channels) {
    case 1:
      return warp<1>(source, map, target, y, spans);
    case 2:
      return warp<2>(source, map, target, y, spans);
    case 3:
      return warp<3>(source, map, target, y, spans);
    default:
      return warp<4>(source, map, target, y, spans);
  }
}

}  // namespace kelo
