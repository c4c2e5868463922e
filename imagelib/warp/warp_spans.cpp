#include "imagelib/warp/warp_spans.h"

#include <array>
#include <climits>
#include <cmath>
#include <cstring>

#include "imagelib/base/interleave.h"

HWY_BEFORE_NAMESPACE();
namespace kelo {
namespace {

constexpr hn::ScalableTag<uint16_t> kWords;
constexpr hn::Rebind<uint8_t, decltype(kWords)> kHalfBytes;
using WordVector = hn::Vec<decltype(kWords)>;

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
// Places are computed in groups, and pixels in whole vectors; the next ones overwrite what is too much.
constexpr int kGroup = 8;
constexpr int kSlack = hn::MaxLanes(kWords);
static_assert(kSlack >= kGroup);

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
      uint8_t* target = row + int64_t{first} * kChannels;
      runs_[runCount_++] = {target, count};
      pixels_ += count;
      fetchNext(source_.data + offsets_[pixels_ - 1], target + count * kChannels);
    }
  }

  void flush() {
    sample();
    blend(upper_.data(), lower_.data(), weightsX_.data(), weightsY_.data(), pixels_, result_.data());
    const uint8_t* from = result_.data();
    for (int i = 0; i < runCount_; ++i) {
      const auto bytes = static_cast<size_t>(runs_[i].count) * kChannels;
      std::memcpy(runs_[i].target, from, bytes);
      from += bytes;
    }
    pixels_ = runCount_ = 0;
  }

 private:
  // What a pixel takes in vectors, where each of its channels has a word.
  static constexpr int kSlot = kChannels == 3 ? 4 : kChannels;
  static constexpr int kAtOnce = hn::MaxLanes(kWords) / kSlot;
  // A pixel and its right neighbour. Of three channels, two more bytes come along: in the upper row those behind, in
  // the lower row those before, which all lie in the plane.
  static constexpr int kPair = 2 * kSlot;
  static constexpr int kBefore = kPair - 2 * kChannels;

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
    std::array<uint8_t, kAtOnce * kPair> upper, lower;
    std::array<uint8_t, kAtOnce * kSlot> pixel;
    std::array<uint16_t, kSlack> weightsX = {weightX}, weightsY = {weightY};
    std::memcpy(upper.data(), top, kPair);
    std::memcpy(lower.data(), top + source_.pitch - kBefore, kPair);
    blend(upper.data(), lower.data(), weightsX.data(), weightsY.data(), 1, pixel.data());
    std::copy_n(pixel.data(), kChannels, out);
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

  // In a mesh, the next cell often lies to the right. Processors don't fetch it ahead by themselves when its rows are
  // short.
  static void fetchNext(const uint8_t* source, const uint8_t* target) {
    constexpr int kCacheLine = 64;
    for (int line = 1; line <= 2; ++line) {
      __builtin_prefetch(source + line * kCacheLine);
      __builtin_prefetch(target + line * kCacheLine, 1);
    }
  }

  void sample() {
    const uint8_t *upper = source_.data, *lower = source_.data + source_.pitch - kBefore;
    for (int i = 0; i < pixels_; ++i) {
      std::memcpy(&upper_[i * kPair], upper + offsets_[i], kPair);
      std::memcpy(&lower_[i * kPair], lower + offsets_[i], kPair);
    }
  }

  // From where in its block of 16 each byte of a vector comes.
  template <class From>
  static constexpr auto lookup(From from) {
    std::array<uint8_t, hn::MaxLanes(kByteVector)> table = {};
    for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<uint8_t>(from(static_cast<int>(i)));
    return table;
  }

  // One pixel of each pair, each channel in a word.
  template <int kFirstByte>
  static WordVector neighbour(ByteVector pairs) {
    static constexpr auto kFrom = lookup([](int i) {
      const int channel = i / 2 % kSlot;
      return i % 2 || channel >= kChannels ? 0x80 : i % 16 / kPair * kPair + kFirstByte + channel;
    });
    return hn::BitCast(kWords, hn::TableLookupBytesOr0(pairs, hn::LoadU(kByteVector, kFrom.data())));
  }

  template <int kFirstByte>
  static WordVector blendRow(const uint8_t* pairs, WordVector toRight) {
    const ByteVector bytes = hn::LoadU(kByteVector, pairs);
    const WordVector left = neighbour<kFirstByte>(bytes), right = neighbour<kFirstByte + kChannels>(bytes);
    return hn::Add(hn::ShiftLeft<kWeightBits>(left), hn::Mul(hn::Sub(right, left), toRight));
  }

  // A pixel's weight for each of its channels.
  static WordVector spread(const uint16_t* weights) {
    if constexpr (kSlot == 1) {
      return hn::LoadU(kWords, weights);
    } else {
      static constexpr auto kFrom = lookup([](int i) { return i / kPair * 2 + i % 2; });
      const auto some = hn::BitCast(kByteVector, hn::LoadDup128(kWords, weights));
      return hn::BitCast(kWords, hn::TableLookupBytes(some, hn::LoadU(kByteVector, kFrom.data())));
    }
  }

  // All in 16 bits, which doubles what a vector holds. Writes whole vectors.
  static void blend(const uint8_t* upperPairs, const uint8_t* lowerPairs, const uint16_t* weightsX,
                    const uint16_t* weightsY, int count, uint8_t* out) {
    for (int i = 0; i < count; i += kAtOnce) {
      const WordVector toRight = spread(weightsX + i), toBottom = hn::ShiftLeft<8>(spread(weightsY + i));
      const WordVector toTop = hn::Sub(hn::Set(kWords, kWeightOne << 8), toBottom);
      const WordVector upper = hn::MulHigh(blendRow<0>(upperPairs + i * kPair, toRight), toTop);
      const WordVector lower = hn::MulHigh(blendRow<kBefore>(lowerPairs + i * kPair, toRight), toBottom);
      // The 1 makes up for what both shares lost, so that a flat source stays flat.
      const WordVector sum = hn::ShiftRight<6>(hn::Add(hn::Add(upper, lower), hn::Set(kWords, 1)));
      auto pixels = hn::DemoteTo(kHalfBytes, hn::BitCast(hn::RebindToSigned<decltype(kWords)>(), sum));
      if constexpr (kChannels < kSlot) {
        static constexpr auto kFrom = lookup([](int i) { return i / kChannels * kSlot % 16 + i % kChannels; });
        pixels = hn::TableLookupBytes(pixels, hn::LoadU(kHalfBytes, kFrom.data()));
      }
      hn::StoreU(pixels, kHalfBytes, out + i * kChannels);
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
  std::array<int32_t, kBatch + kSlack> offsets_;
  std::array<uint16_t, kBatch + kSlack> weightsX_, weightsY_;
  std::array<uint8_t, (kBatch + kSlack) * kPair> upper_, lower_;
  std::array<uint8_t, (kBatch + kSlack) * kSlot> result_;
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
HWY_AFTER_NAMESPACE();
