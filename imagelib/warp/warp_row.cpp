#include "imagelib/warp/warp_row.h"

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

// Pixels sampled at a time: so few that the rounding of a step adds up to less than kMargin, in pixels.
constexpr int kBatch = 128;
constexpr double kMargin = 1.0 / 64;

constexpr int whole(int32_t place) { return place >> kPlaceBits; }
constexpr int weight(int32_t place) { return place >> (kPlaceBits - kWeightBits) & (kWeightOne - 1); }

int32_t fixed(double pixels) { return saturate<int32_t>(std::floor(pixels * (1 << kPlaceBits) + 0.5)); }

template <int kChannels>
class RowWarper {
 public:
  RowWarper(const ConstPlane& source, const AffineMap& map, uint8_t* row, int y)
      : source_(source), columns_(source.width / kChannels), map_(map), row_(row), y_(y) {
    // Within a batch, places and addresses are 32-bit and count from its first pixel.
    const bool isHuge = std::max(columns_, source.height) > INT16_MAX || source.pitch * source.height > INT32_MAX;
    batch_ = isHuge ? 1 : kBatch;
  }

  void fill(int first, int last) const {
    // What lies between two pixels inside the source is inside, too.
    while (first <= last && !isInside(first)) fillAtBorder(first++);
    while (first < last && !isInside(last)) fillAtBorder(last--);
    for (; first <= last; first += batch_)
      sample(map_.sourceX(first, y_), map_.sourceY(first, y_), pixel(first), std::min(batch_, last - first + 1));
  }

 private:
  // Three channels take the room of four on their way: those blend in vectors.
  static constexpr int kSlot = kChannels == 3 ? 4 : kChannels;

  uint8_t* pixel(int x) const { return row_ + int64_t{x} * kChannels; }

  // Whether all four neighbours are in the source.
  bool isInside(int x) const {
    const double sourceX = map_.sourceX(x, y_), sourceY = map_.sourceY(x, y_);
    return sourceX >= kMargin && sourceY >= kMargin && sourceX < columns_ - 1 - kMargin &&
           sourceY < source_.height - 1 - kMargin;
  }

  void fillAtBorder(int x) const {
    double sourceX = map_.sourceX(x, y_), sourceY = map_.sourceY(x, y_);
    if (!(sourceX > -1 && sourceY > -1 && sourceX < columns_ && sourceY < source_.height)) return;
    sourceX = std::max(sourceX, 0.0);
    sourceY = std::max(sourceY, 0.0);
    if (sourceX < columns_ - 1 - kMargin && sourceY < source_.height - 1 - kMargin) {
      sample(sourceX, sourceY, pixel(x), 1);
    } else {
      const int column = std::min(static_cast<int>(sourceX + kMargin), columns_ - 1);
      const int row = std::min(static_cast<int>(sourceY + kMargin), source_.height - 1);
      std::copy_n(source_.row(row) + int64_t{column} * kChannels, kChannels, pixel(x));
    }
  }

  void sample(double sourceX, double sourceY, uint8_t* out, int count) const {
    const int column = static_cast<int>(sourceX), row = static_cast<int>(sourceY);
    const uint8_t* const origin = source_.row(row) + int64_t{column} * kChannels;
    const int startX = fixed(sourceX - column) + kRounding, stepX = fixed(map_.xx);
    const int startY = fixed(sourceY - row) + kRounding, stepY = fixed(map_.yx);
    const int pitch = static_cast<int>(source_.pitch);

    int32_t offsets[kBatch];
    uint16_t weightsX[kBatch], weightsY[kBatch];
    for (int i = 0; i < count; ++i) {
      const int32_t x = startX + i * stepX, y = startY + i * stepY;
      offsets[i] = whole(y) * pitch + whole(x) * kChannels;
      weightsX[i] = static_cast<uint16_t>(weight(x));
      weightsY[i] = static_cast<uint16_t>(weight(y));
    }
    uint8_t top[kBatch * 2 * kSlot], bottom[kBatch * 2 * kSlot];
    for (int i = 0; i < count; ++i) {
      loadPair(origin + offsets[i], top + i * 2 * kSlot);
      loadPair(origin + offsets[i] + pitch, bottom + i * 2 * kSlot);
    }
    if constexpr (kSlot == kChannels) {
      blend(top, bottom, weightsX, weightsY, out, count);
    } else {
      uint8_t slots[kBatch * kSlot];
      blend(top, bottom, weightsX, weightsY, slots, count);
      for (int i = 0; i < count - 1; ++i) std::memcpy(out + i * kChannels, slots + i * kSlot, kSlot);
      std::memcpy(out + (count - 1) * kChannels, slots + (count - 1) * kSlot, kChannels);
    }
  }

  // A pixel and its right neighbour.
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
  int columns_;
  AffineMap map_;
  uint8_t* row_;
  int y_;
  int batch_;
};

}  // namespace

void warpRow(ConstPlane source, int channels, const AffineMap& map, uint8_t* row, int y, int first, int last) {
  switch (channels) {
    case 1:
      return RowWarper<1>(source, map, row, y).fill(first, last);
    case 2:
      return RowWarper<2>(source, map, row, y).fill(first, last);
    case 3:
      return RowWarper<3>(source, map, row, y).fill(first, last);
    default:
      return RowWarper<4>(source, map, row, y).fill(first, last);
  }
}

}  // namespace kelo
