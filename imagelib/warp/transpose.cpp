/*
 * Transposes a plane of elements, with Highway vectors where it can. transpose() picks a block
 * type by the size of an element, and transposeInBlocks() moves all whole square blocks with it.
 * The strips left at the right and at the bottom go through transposeElements(), as do whole
 * planes with elements of other sizes. Source and destination must not overlap, because blocks are
 * written while later ones are still unread.
 */
#include "imagelib/warp/transpose.h"

#include <algorithm>

#include "imagelib/base/interleave.h"

// Highway's pair of macros compiles what lies between them for the vector target. It stands
// outside any namespace and needs HWY_AFTER_NAMESPACE() at the end.
HWY_BEFORE_NAMESPACE();
namespace kelo {
namespace {

// A square block fills as many vectors of 16 bytes as one holds elements.
template <class Lane>
using Row = hn::FixedTag<Lane, 16 / sizeof(Lane)>;

// Taking the rows of the upper and the lower half in turns, lane by lane, as often as halves can be halved.
template <class Lane, size_t kRows>
void transposeBlock(hn::Vec<Row<Lane>> (&rows)[kRows]) {
  static_assert(kRows == hn::MaxLanes(Row<Lane>()));
  // 16 rows take four rounds, 8 rows three. With four rows a, b, c, d the first round gives a0 c0
  // a1 c1, a2 c2 a3 c3, b0 d0 b1 d1 and b2 d2 b3 d3, the second a0 b0 c0 d0, a1 b1 c1 d1 and so
  // on.
  for (size_t size = 1; size < kRows; size *= 2) {
    // A round reads rows of both halves to the end, so its results can't go straight back into
    // `rows`.
    hn::Vec<Row<Lane>> next[kRows];
    for (size_t i = 0; i < kRows / 2; ++i) {
      next[2 * i] = hn::InterleaveLower(Row<Lane>(), rows[i], rows[i + kRows / 2]);
      next[2 * i + 1] = hn::InterleaveUpper(Row<Lane>(), rows[i], rows[i + kRows / 2]);
    }
    std::copy_n(next, kRows, rows);
  }
}

constexpr Row<uint8_t> kBytes;
using Bytes = hn::Vec<Row<uint8_t>>;

// 16 x 16 single bytes. Pitches are signed, since a plane that stands on its head steps backwards.
struct ByteBlock {
  static constexpr int kElementBytes = 1, kSize = 16;
  static void move(const uint8_t* source, ptrdiff_t sourcePitch, uint8_t* destination, ptrdiff_t destinationPitch) {
    Bytes rows[kSize];
    for (int i = 0; i < kSize; ++i) rows[i] = hn::LoadU(kBytes, source + i * sourcePitch);
    transposeBlock<uint8_t>(rows);
    for (int i = 0; i < kSize; ++i) hn::StoreU(rows[i], kBytes, destination + i * destinationPitch);
  }
};

// 8 x 8 pairs. As lanes of 16 bits the two bytes stay together and in order. Loads and stores go
// by bytes, and the casts change no bits, so any address will do.
struct PairBlock {
  static constexpr int kElementBytes = 2, kSize = 8;
  static void move(const uint8_t* source, ptrdiff_t sourcePitch, uint8_t* destination, ptrdiff_t destinationPitch) {
    hn::Vec<Row<uint16_t>> rows[kSize];
    for (int i = 0; i < kSize; ++i) rows[i] = hn::BitCast(Row<uint16_t>(), hn::LoadU(kBytes, source + i * sourcePitch));
    transposeBlock<uint16_t>(rows);
    for (int i = 0; i < kSize; ++i)
      hn::StoreU(hn::BitCast(kBytes, rows[i]), kBytes, destination + i * destinationPitch);
  }
};

// 16 x 16 pixels, 48 bytes to a row. The three bytes of the pixels are split into vectors of their
// own, each set is transposed like plain bytes, and storing weaves them together again.
struct PixelBlock {
  static constexpr int kElementBytes = 3, kSize = 16;
  static void move(const uint8_t* source, ptrdiff_t sourcePitch, uint8_t* destination, ptrdiff_t destinationPitch) {
    Bytes first[kSize], second[kSize], third[kSize];
    for (int i = 0; i < kSize; ++i)
      hn::LoadInterleaved3(kBytes, source + i * sourcePitch, first[i], second[i], third[i]);
    transposeBlock<uint8_t>(first);
    transposeBlock<uint8_t>(second);
    transposeBlock<uint8_t>(third);
    for (int i = 0; i < kSize; ++i)
      hn::StoreInterleaved3(first[i], second[i], third[i], kBytes, destination + i * destinationPitch);
  }
};

// The element in column x of row y goes to column y of row x. This works for any size and needs no
// whole block.
void transposeElements(const ConstPlane& source, const Plane& destination, int elementBytes) {
  for (int y = 0; y < source.height; ++y)
    for (int x = 0; x < source.width / elementBytes; ++x)
      std::copy_n(source.row(y) + ptrdiff_t{x} * elementBytes, elementBytes,
                  destination.row(x) + ptrdiff_t{y} * elementBytes);
}

template <class Block>
void transposeInBlocks(const ConstPlane& source, const Plane& destination) {
  constexpr int kElement = Block::kElementBytes, kSize = Block::kSize;
  const int width = source.width / kElement;
  // With 40 x 20 single bytes and blocks of 16, whole blocks cover 32 x 16. The rest is columns 32
  // to 39 over all 20 rows and rows 16 to 19 of the first 32 columns.
  const int wholeWidth = width / kSize * kSize, wholeHeight = source.height / kSize * kSize;
  for (int x = 0; x < wholeWidth; x += kSize)
    for (int y = 0; y < wholeHeight; y += kSize)
      Block::move(source.row(y) + kElement * x, source.pitch, destination.row(x) + kElement * y, destination.pitch);

  // Bounds are in elements of the source, with right and bottom excluded. For the destination the
  // axes change places: `top` becomes the column and `left` the row.
  const auto rest = [&](int left, int top, int right, int bottom) {
    transposeElements(source.part(kElement * left, top, kElement * (right - left), bottom - top),
                      destination.part(kElement * top, left, kElement * (bottom - top), right - left), kElement);
  };
  // This strip takes the corner as well, so the next one ends at wholeWidth and no element moves
  // twice. A strip without width or height does nothing.
  rest(wholeWidth, 0, width, source.height);
  rest(0, wholeHeight, wholeWidth, source.height);
}

}  // namespace

void transpose(const ConstPlane& source, const Plane& destination, int elementBytes) {
  if (elementBytes == 1) return transposeInBlocks<ByteBlock>(source, destination);
  if (elementBytes == 2) return transposeInBlocks<PairBlock>(source, destination);
  if (elementBytes == 3) return transposeInBlocks<PixelBlock>(source, destination);
  transposeElements(source, destination, elementBytes);
}

}  // namespace kelo
HWY_AFTER_NAMESPACE();
