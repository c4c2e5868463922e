#include "imagelib/warp/warp_spans.h"

#include <array>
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
constexpr int kBatch = 256;
// Places are computed in whole vectors; the next span overwrites what is too much.
constexpr int kGroup = 8;

constexpr int whole(int32_t place) { return place >> kPlaceBits; }
constexpr uint16_t weight(int32_t place) {
  return static_cast<uint16_t>(place >> (kPlaceBits - kWeightBits) & (kWeightOne - 1));
}
int32_t fixed(double pixels) { return saturate<int32_t>(std::floor(pixels * (1 << kPlaceBits) + 0.5)); }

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

  void fill(uint8_t* row, int y, Span span) {
    auto [first, last] = span;
    // What lies between two inner pixels is inner, too.
    while (first <= last && !isInner(first, y)) fillAlone(row, first++, y);
    while (first < last && !isInner(last, y)) fillAlone(row, last--, y);
    for (; first <= last; first += kRun) {
      const int count = std::min(last - first + 1, kRun);
      if (pixels_ + count > kBatch) flush();
      place(first, y, count);
      runs_[runCount_++] = {row + int64_t{first} * kChannels, count};
      pixels_ += count;
    }
  }

  void flush() {
    sample(source_.data, static_cast<int>(source_.pitch), offsets_.data(), top_.data(), bottom_.data(), pixels_);
    blend(top_.data(), bottom_.data(), weightsX_.data(), weightsY_.data(), result_.data(), pixels_);
    if constexpr (kSlot != kChannels)
      for (int i = 1; i < pixels_; ++i) std::memmove(&result_[i * kChannels], &result_[i * kSlot], kSlot);
    const uint8_t* from = result_.data();
    for (int i = 0; i < runCount_; ++i) {
      const size_t bytes = static_cast<size_t>(runs_[i].count) * kChannels;
      std::memcpy(runs_[i].target, from, bytes);
      from += bytes;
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
    std::array<uint8_t, 2 * kSlot> upper, lower;
    std::array<uint8_t, kSlot> pixel;
    loadPair(top, upper.data());
    loadPair(top + source_.pitch, lower.data());
    blend(upper.data(), lower.data(), &weightX, &weightY, pixel.data(), 1);
    std::copy_n(pixel.data(), kChannels, out);
  }

  void place(int first, int y, int count) {
    const auto startX = static_cast<uint32_t>(fixed(map_.sourceX(first, y)) + kRounding);
    const auto startY = static_cast<uint32_t>(fixed(map_.sourceY(first, y)) + kRounding);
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

  // `top` and `bottom` receive two neighbouring pixels for each offset.
  static void sample(const uint8_t* source, int pitch, const int32_t* offsets, uint8_t* __restrict top,
                     uint8_t* __restrict bottom, int count) {
    for (int i = 0; i < count; ++i) {
      loadPair(source + offsets[i], top + i * 2 * kSlot);
      loadPair(source + offsets[i] + pitch, bottom + i * 2 * kSlot);
    }
  }

  static void loadPair(const uint8_t* pair, uint8_t* slots) {
    if constexpr (kSlot == kChannels) {
      std::memcpy(slots, pair, 2 * kChannels);
    } else {
      uint32_t left, right;  // the right one from a byte earlier, so as not to read past the plane's end
      std::memcpy(&left, pair, 4);
      std::memcpy(&right, pair + 2, 4);
      const uint64_t both = left | uint64_t{right >> 8} << 32;
      std::memcpy(slots, &both, 8);
    }
  }

  // All in 16 bits, which doubles what a vector holds.
  static void blend(const uint8_t* top, const uint8_t* bottom, const uint16_t* weightsX, const uint16_t* weightsY,
                    uint8_t* __restrict out, int count) {
    for (int i = 0; i < count; ++i) {
      const int toRight = weightsX[i], toLeft = kWeightOne - toRight;
      const auto toBottom = static_cast<uint16_t>(weightsY[i] << 8);
      const auto toTop = static_cast<uint16_t>((kWeightOne - weightsY[i]) << 8);
      for (int c = 0; c < kSlot; ++c) {
        const int left = i * 2 * kSlot + c, right = left + kSlot;
        const auto upper = static_cast<uint16_t>(top[left] * toLeft + top[right] * toRight);
        const auto lower = static_cast<uint16_t>(bottom[left] * toLeft + bottom[right] * toRight);
        const auto upperShare = static_cast<uint16_t>(uint32_t{upper} * toTop >> 16);
        const auto lowerShare = static_cast<uint16_t>(uint32_t{lower} * toBottom >> 16);
        // The 1 makes up for what both shares lost, so that a flat source stays flat.
        out[i * kSlot + c] = static_cast<uint8_t>(static_cast<uint16_t>(upperShare + lowerShare + 1) >> 6);
      }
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
  std::array<uint8_t, kBatch * 2 * kSlot> top_, bottom_;
  std::array<uint8_t, kBatch * kSlot> result_;
};

template <int kChannels>
void warp(const ConstPlane& source, const AffineMap& map, const Plane& target, int y, std::span<const Span> spans) {
  SpanWarper<kChannels> warper(source, map);
  for (const Span& span : spans) {
    warper.fill(target.row(y), y, span);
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
